// The scene's scripts. Each belongs to a setting, and they run in the order of their layers. A script may make and
// destroy others while it runs, so what is gone leaves a gap that loops pass over.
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
  std::size_t sceneScriptCount() const;
  bool HasScripts() const;  // that run, or will: a value whose script didn't start is like any other

  // Runs the top level of those that wait, in the order of registration, but those of the scene's own settings first:
  // layers read what these leave behind. Those that only listen start whole. Called when the scene stands.
  void StartWaitingScripts();
  bool Waits(std::string_view layer, std::string_view script) const;
  bool HasPendingScripts() const;  // that have not run their init

  // The steps of a frame. All values that start in it run their init before the first of them gets its notices.
  void StartPendingScripts();
  void RunPropertyScripts();
  void RunUpdateListeners();

  // Values of the same layer keep the order of registration; those without a layer come last.
  void RebuildScriptTickOrder();
  void LayerOrderChanged() { tickOrderDirty_ = true; }
  std::size_t ScriptRank(const ScriptedDynamicValue* value) const;  // the largest number for one without a layer

  void TellAll(const Call& call);  // in the order of registration
  // Tells all scripts that an animation of the layer has passed one of its marks.
  void TellOfAnimation(std::string_view layer, std::string_view event, double frame);
  // The started scripts that handle one of the cursor events, with those that the call adds.
  void VisitListeners(std::uint8_t events, const std::function<void(IScriptProgram&, CursorListener&)>& visit);

  void DestroyScripts();  // runs their destroy handlers; they stay registered

  // For LayerRegistration. A script may end itself this way: its program is freed in the next frame.
  std::size_t ScriptedValueSlots() const { return scriptedValues_.size(); }
  void ForgetLayerScripts(const std::string& layer);
  std::size_t TrimScriptsTo(std::size_t count);  // how many it ended

  void RecordScriptError(std::string text);
  std::size_t scriptErrorCount() const { return scriptErrors_.size(); }
  const std::vector<std::string>& scriptErrors() const { return scriptErrors_; }
  void ClearScriptErrors() { scriptErrors_.clear(); }

 private:
  // Places in scriptedValues_.
  std::vector<std::size_t> InLayerOrder(const std::function<bool(const ScriptedDynamicValue&)>& wanted) const;

  bool EndScriptedValue(std::size_t place);  // false for a gap

  SceneRuntimeContext& context_;
  std::vector<ScriptedDynamicValue*> scriptedValues_;  // in the order of registration
  std::vector<ScriptedDynamicValue*> scriptTickOrder_;
  bool tickOrderDirty_ = true;
  std::vector<std::string> scriptErrors_;
};

}  // namespace zadaradud
