// What the runtime context knows of the script engine: programs that compute a value, programs that belong to a layer,
// and the storage that scripts write to. All of it runs on the thread that has the scene.
// Engine/ holds the engine itself.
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

// What both kinds of programs are told. A handler that the script lacks is passed over.
class IScriptProgram {
 public:
  virtual ~IScriptProgram() = default;

  virtual bool Valid() const = 0;  // compiled, started and not switched off
  virtual std::uint8_t CursorHandlerMask() const = 0;

  // All values, and those of them that changed.
  virtual void ApplyProjectProperties(const PropertyMap& all, const PropertyMap& changed) = 0;
  virtual void DispatchCursorClick(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorDown(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorEnter(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorLeave(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorMove(const ScriptHostContext& host) = 0;
  virtual void DispatchCursorUp(const ScriptHostContext& host) = 0;
  virtual void DispatchAnimationEvent(const ScriptHostContext& host, std::string_view name, double frame) = 0;
  virtual void DispatchMediaThumbnailChanged(const Vector3f& primaryColour, const Vector3f& textColour) = 0;
  virtual void DispatchMediaEventJson(std::string_view json) = 0;
  virtual void DispatchResizeScreen(const ScriptHostContext& host) = 0;
  virtual void DispatchGeneralSettings(const ScriptHostContext& host) = 0;

  // Ends the script; its destroy handler runs once, however often this is called.
  virtual void Destroy() = 0;
};

// Angles are radians in a live value and degrees in a script.
enum class PropertyScriptValueSemantic : std::int32_t { Plain = 0, Angles = 1 };

// Computes the value of a setting.
class IPropertyScriptProgram : public IScriptProgram {
 public:
  virtual bool Initialised() const = 0;

  // The results are null when the script has no value to give.
  virtual std::unique_ptr<DynamicValue> RunInit(const ScriptHostContext& host, const DynamicValue& current) = 0;
  virtual std::unique_ptr<DynamicValue> Evaluate(const ScriptHostContext& host, const DynamicValue& current) = 0;
  virtual void RunUserNotices(const ScriptHostContext& host) = 0;
};

// Runs with a layer, once per frame.
class ISceneScriptProgram : public IScriptProgram {
 public:
  virtual const std::string& LayerName() const = 0;
  virtual void Tick(const ScriptHostContext& host) = 0;
};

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

  // Both give null when the engine can't be made ready, or the script doesn't compile or start.
  virtual std::unique_ptr<IPropertyScriptProgram> CreatePropertyScriptProgram(SceneRuntimeContext* context,
                                                                              const PropertyScriptRequest& request,
                                                                              const ScriptHostContext& host) = 0;
  virtual std::unique_ptr<ISceneScriptProgram> CreateSceneScriptProgram(SceneRuntimeContext& context,
                                                                        std::string layerName, std::string source,
                                                                        PropertyMap properties,
                                                                        const ScriptHostContext& host) = 0;

  // For listeners that scripts registered by themselves.
  virtual void RunResizeScreenCallbacks(const ScriptHostContext& host) = 0;
  virtual void RunAnimationEventCallbacks(const ScriptHostContext& host, std::string_view name, double frame) = 0;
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
