// For tests that run real scripts, whose deadlines a sanitizer overruns. Link engine_scripts.
#pragma once

#include <utility>

#include "Scripting/Engine/ScriptEngine.h"
#include "Utils/Testing.h"

namespace zadaradud::testing {

// The scenes that are loaded while it lives have these limits; by default, each call has the time that a test waits.
class PatientScripts {
 public:
  static ScriptLimits Limits() {
    ScriptLimits limits;
    limits.callBudgetMs = limits.startBudgetMs = std::chrono::milliseconds(Patience()).count();
    return limits;
  }

  explicit PatientScripts(ScriptLimits limits = Limits())
      : before_(ScriptEngine::SetDefaultLimitsForTests(std::move(limits))) {}
  ~PatientScripts() { ScriptEngine::SetDefaultLimitsForTests(before_); }

 private:
  const ScriptLimits before_;
};

}  // namespace zadaradud::testing
