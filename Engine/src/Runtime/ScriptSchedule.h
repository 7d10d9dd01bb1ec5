// The scene's scripts: those that compute values, started and run in the order of their layers, and those that belong
// to a layer.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Scripting/IScriptEngine.h"

namespace zadaradud {

class SceneRuntimeContext;
class ScriptedDynamicValue;

class ScriptSchedule {
 public:
  explicit ScriptSchedule(SceneRuntimeContext& context) : context_(context) {}

  // The value stays with its owner and unregisters itself when it goes.
  void RegisterScriptedValue(ScriptedDynamicValue* value);
  void UnregisterScriptedValue(ScriptedDynamicValue* value);
  void RegisterSceneScript(std::string layer, std::string source);
  std::size_t sceneScriptCount() const;

  void StartPendingScripts();
  void RebuildScriptTickOrder();
  std::size_t ScriptRank(const ScriptedDynamicValue* value) const;  // the largest number for one without a layer
  void DestroyScripts();                                            // runs their destroy handlers; they stay registered
  void ForgetLayerScripts(const std::string& layer);
  std::size_t TrimScriptsTo(std::size_t valueCount, std::size_t scriptCount);  // how many it ended

  void RecordScriptError(std::string text);
  std::size_t scriptErrorCount() const;
  const std::vector<std::string>& scriptErrors() const;
  void ClearScriptErrors();

 private:
  struct ScriptedValue {
    ScriptedDynamicValue* value = nullptr;      // null where one has gone
    IPropertyScriptProgram* program = nullptr;  // the value's; null without one
  };
  struct SceneScript {
    std::unique_ptr<ISceneScriptProgram> program;  // null once its layer is gone
    bool hovered = false;
  };

  SceneRuntimeContext& context_;
  std::vector<ScriptedValue> scriptedValues_;  // in the order of registration
  std::vector<SceneScript> sceneScripts_;
};

}  // namespace zadaradud
