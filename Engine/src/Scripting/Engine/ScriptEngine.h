// Runs the scripts of one scene, each call within limits of time and memory, and with no way to files, network or
// processes. The runtime context owns it; programs may outlive it. One thread at a time.
//
//   RewriteModule          a script's text becomes a function
//   PropertyScriptProgram  which is started for a setting
//   ScriptEngineContext    by a call of the library, under the Watchdog
//   Library/               gives it "engine", "thisLayer" and the rest
//   Natives/               and turns what it does with them into calls of the runtime context
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "Scripting/Engine/ScriptLimits.h"
#include "Scripting/IScriptEngine.h"

namespace zadaradud {

class ScriptEngineContext;

class ScriptEngine final : public IScriptEngine {
 public:
  ScriptEngine();
  ~ScriptEngine() override;

  void SetLimits(ScriptLimits limits);
  ScriptLimits Limits() const;

  std::unique_ptr<IScriptProgram> CreatePropertyScriptProgram(SceneRuntimeContext* scene,
                                                              const PropertyScriptRequest& request,
                                                              const ScriptHostContext& host) override;

  // Starts a script without a scene, and gives what its "update" makes of the value; else a copy of that.
  std::unique_ptr<DynamicValue> Evaluate(std::string_view source, std::map<std::string, DynamicValue*> parameters,
                                         const DynamicValue& current, const ScriptHostContext& host);

  void NotifyAnimationLayerEnded(const ScriptHostContext& host, std::string_view layer, std::int32_t serial,
                                 bool removed) override;
  void NotifyVideoEnded(const ScriptHostContext& host, std::string_view layer) override;

  // Of the calling thread, for all engines.
  static void ResetStartupMetrics() { g_startup_metrics = {}; }
  static ScriptStartupMetrics GetStartupMetrics() { return g_startup_metrics; }
  static void ResetCallCounts() { g_call_counts = {}; }
  static ScriptCallCounts GetCallCounts() { return g_call_counts; }

  // For the engines that are made from now on, in the whole process. Gives what held before.
  static ScriptLimits SetDefaultLimitsForTests(ScriptLimits limits);
  // In place of ZORVANE_SCRIPT_TICK_SKIP, for the whole process. Gives what held before.
  static bool SetIdleEvaluationSkipForTests(bool on);

 private:
  const std::shared_ptr<ScriptEngineContext> context_;
};

}  // namespace zadaradud
