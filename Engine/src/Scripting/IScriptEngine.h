// What the runtime context knows of the script engine: the programs that stand behind its settings, and the storage
// that scripts write to. All of it runs on the thread that has the scene. Engine/ holds the engine itself.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Project/RuntimeScalarValue.h"
#include "Scripting/ExportsFunction.h"
#include "Scripting/ScriptHostContext.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class DynamicValue;
class SceneRuntimeContext;

// Which cursor events a script wants to hear of.
enum ScriptCursorEvent : std::uint8_t {
  kScriptCursorClick = 1,
  kScriptCursorDown = 2,
  kScriptCursorEnter = 4,
  kScriptCursorLeave = 8,
  kScriptCursorMove = 16,
  kScriptCursorUp = 32,
};

// The script of a setting. It computes the setting's value, hears what happens, or both. Handlers are the functions
// that it exports, and listeners those that it gave to `engine.on` or `thisScene.on`; what it has none of is passed
// over.
class IScriptProgram {
 public:
  virtual ~IScriptProgram() = default;

  virtual bool Valid() const = 0;  // compiled, started and not switched off
  virtual bool Initialised() const = 0;
  // Whether it listens and computes nothing: its init belongs to the loading of the scene.
  virtual bool OnlyListens() const = 0;
  virtual std::uint8_t CursorHandlerMask() const = 0;  // of handlers and listeners
  virtual bool ListensToUpdates() const = 0;

  // The results are null when the script has no value to give.
  virtual std::unique_ptr<DynamicValue> RunInit(const ScriptHostContext& host, const DynamicValue& current) = 0;
  virtual std::unique_ptr<DynamicValue> Evaluate(const ScriptHostContext& host, const DynamicValue& current) = 0;
  virtual void RunUserNotices(const ScriptHostContext& host) = 0;      // and that the scene is loaded
  virtual void RunUpdateListeners(const ScriptHostContext& host) = 0;  // after the updates of all scripts

  // All values, and those of them that changed.
  virtual void ApplyProjectProperties(const PropertyMap& all, const PropertyMap& changed) = 0;
  virtual void DispatchCursorClick(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorDown(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorEnter(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorLeave(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorMove(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorUp(const ScriptHostContext& host) = 0;
  // Listeners hear of the animations of all layers, the handler of those of its own.
  virtual void DispatchAnimationEvent(const ScriptHostContext& host, std::string_view name, double frame,
                                      bool ownLayer) = 0;
  virtual void DispatchMediaThumbnailChanged(const Vector3f& primaryColour, const Vector3f& textColour) = 0;
  virtual void DispatchMediaEventJson(std::string_view json) = 0;
  virtual void DispatchResizeScreen(const ScriptHostContext& host) = 0;
  virtual void DispatchGeneralSettings(const ScriptHostContext& host) = 0;

  // Ends the script; its destroy handler runs once, however often this is called.
  virtual void Destroy() = 0;
};

// Angles are radians in a live value and degrees in a script.
enum class PropertyScriptValueSemantic : std::int32_t { Plain = 0, Angles = 1 };

struct PropertyScriptRequest {
  std::string_view script;
  std::string_view name;                            // of the layer
  std::map<std::string, DynamicValue*> properties;  // the script's own, not owned
  PropertyScriptValueSemantic semantic = PropertyScriptValueSemantic::Plain;
  std::int32_t animationLayerIndex = -1;
  std::string effectReference;
  std::string settingAnimationReference;
};

class IScriptEngine {
 public:
  virtual ~IScriptEngine() = default;

  // Runs the script's top level. Null when the engine can't be made ready, or the script doesn't compile or start.
  virtual std::unique_ptr<IScriptProgram> CreatePropertyScriptProgram(SceneRuntimeContext* context,
                                                                      const PropertyScriptRequest& request,
                                                                      const ScriptHostContext& host) = 0;

  // For the listeners of single animations and clips.
  virtual void NotifyAnimationLayerEnded(const ScriptHostContext& host, std::string_view layer, std::int32_t serial,
                                         bool removed) = 0;
  virtual void NotifyVideoEnded(const ScriptHostContext& host, std::string_view layer) = 0;
};

// Where scripts keep what outlives the scene: in the global scope, or in that of the screen.
class ISceneScriptStorage {
 public:
  virtual ~ISceneScriptStorage() = default;

  virtual void Configure(const std::filesystem::path& folder, std::string screenKey, bool readOnly) = 0;

  // Takes what others have written since. Own changes stay.
  virtual void Refresh() = 0;

  virtual std::optional<std::string_view> Get(bool global, std::string_view key) const = 0;  // until the next change
  virtual bool Set(bool global, std::string_view key, std::string_view value) = 0;           // false without room
  virtual bool Delete(bool global, std::string_view key) = 0;                                // false without the key
  virtual void Clear(bool global) = 0;

  virtual void FlushIfDue(double runTime) = 0;  // seconds
  virtual void FlushNow() = 0;
};

}  // namespace zadaradud
