// The scene's scripts: those that compute values, started and run in the order of their layers, and those that belong
// to a layer. A script may make and destroy others while it runs, so what is gone leaves a gap that loops pass over.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Scripts/CursorListener.h"
#include "Scripting/IScriptEngine.h"

namespace zadaradud {

class SceneRuntimeContext;
class ScriptedDynamicValue;

class ScriptSchedule {
 public:
  using Call = std::function<void(IScriptProgram& script)>;

  explicit ScriptSchedule(SceneRuntimeContext& context) : context_(context) {}

  // The value stays with its owner and unregisters itself when it goes.
  void RegisterScriptedValue(ScriptedDynamicValue* value);
  void UnregisterScriptedValue(ScriptedDynamicValue* value);
  void RegisterSceneScript(std::string layer, std::string source);
  std::size_t sceneScriptCount() const;  // of values and of layers
  bool HasScripts() const;               // that run: a value whose script didn't start is like any other

  bool HasPendingScripts() const;  // of values, that have not run their init

  // The steps of a frame. All values that start in it run their init before the first of them gets its notices.
  void StartPendingScripts();
  void RunPropertyScripts();
  void RunSceneScripts();

  // Values of the same layer keep the order of registration; those without a layer come last.
  void RebuildScriptTickOrder();
  void LayerOrderChanged() { tickOrderDirty_ = true; }
  std::size_t ScriptRank(const ScriptedDynamicValue* value) const;  // the largest number for one without a layer

  // The scripts of values first, then those of layers, each in the order of registration.
  void TellAll(const Call& call);
  void TellLayer(std::string_view layer, const Call& call);  // also those that the call adds
  // The same, with those that the call adds. Of values, only the started scripts that handle one of the cursor events.
  void VisitListeners(std::uint8_t events, const std::function<void(IScriptProgram&, CursorListener&)>& visit);

  void DestroyScripts();  // runs their destroy handlers; they stay registered

  // For LayerRegistration. A script may end itself this way: its program is freed in the next frame.
  std::size_t ScriptedValueSlots() const { return scriptedValues_.size(); }
  std::size_t SceneScriptSlots() const { return sceneScripts_.size(); }
  void ForgetLayerScripts(const std::string& layer);
  std::size_t TrimScriptsTo(std::size_t valueCount, std::size_t scriptCount);  // how many it ended

  void RecordScriptError(std::string text);
  std::size_t scriptErrorCount() const { return scriptErrors_.size(); }
  const std::vector<std::string>& scriptErrors() const { return scriptErrors_; }
  void ClearScriptErrors() { scriptErrors_.clear(); }

 private:
  struct SceneScript {
    std::unique_ptr<ISceneScriptProgram> program;
    CursorListener cursor;
  };

  // Places in scriptedValues_.
  std::vector<std::size_t> InLayerOrder(const std::function<bool(const ScriptedDynamicValue&)>& wanted) const;

  bool EndScriptedValue(std::size_t place);  // false for a gap
  bool EndSceneScript(std::size_t place);

  SceneRuntimeContext& context_;
  std::vector<ScriptedDynamicValue*> scriptedValues_;  // in the order of registration
  std::vector<ScriptedDynamicValue*> scriptTickOrder_;
  bool tickOrderDirty_ = true;
  std::vector<std::unique_ptr<SceneScript>> sceneScripts_;
  std::vector<std::unique_ptr<SceneScript>> endedScripts_;  // a call of theirs may still be open
  std::vector<std::string> scriptErrors_;
};

}  // namespace zadaradud
