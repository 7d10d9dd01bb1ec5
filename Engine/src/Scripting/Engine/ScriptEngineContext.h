// The one place where the script code of a scene runs: the runtime, the library in it, and the way into the library.
// Shared by the engine and its programs, and used by one thread at a time. Nothing is made before the first script
// asks for it, so a scene without scripts pays nothing.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Project/RuntimeScalarValue.h"
#include "Scripting/Engine/ErrorReports.h"
#include "Scripting/Engine/MadeByScripts.h"
#include "Scripting/Engine/ScriptLibrary.h"
#include "Scripting/Engine/ScriptLimits.h"
#include "Scripting/Engine/ScriptValue.h"
#include "Scripting/Engine/ValueBridge.h"
#include "Scripting/Engine/Watchdog.h"
#include "Scripting/ScriptHostContext.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneRuntimeContext;

// One per program: who is late too often in a row is never called again.
struct ScriptGuard {
  std::string programName;
  std::int32_t consecutiveInterrupts = 0;
  bool switchedOff = false;
};

struct ScriptError {
  std::string message;
  std::string stack;
};

class ScriptEngineContext {
 public:
  // Stands around all that may run script code: it sets the deadline and, unless that is null, the current scene.
  class CallScope {
   public:
    CallScope(ScriptEngineContext& context, SceneRuntimeContext* scene, double budgetMs);
    ~CallScope();

   private:
    ScriptEngineContext& context_;
    SceneRuntimeContext* const outerScene_;
    const Watchdog::Scope deadline_;
  };

  struct Compiled {
    ScriptValue wrapper;
    std::optional<ScriptError> error;  // in its place
  };

  explicit ScriptEngineContext(ScriptLimits limits);
  ~ScriptEngineContext();

  void ApplyLimits(ScriptLimits limits);
  const ScriptLimits& limits() const { return limits_; }

  // Makes the runtime and starts the library, once. All that follows needs it to have answered true.
  bool EnsureReady();
  bool ready() const { return state_ == State::Ready; }
  JSContext* js() const { return js_.get(); }
  const ValueBridge& bridge() const { return *bridge_; }

  // The function that starts a script, compiled once per source. Null when the scope was interrupted.
  const Compiled* Factory(std::string_view source);

  // Calls an entry point, with arguments that it takes over, and runs the promise jobs that this leaves. Nothing when
  // it threw or was late, which is reported under the name. The guard may be null.
  std::optional<ScriptValue> Call(ScriptGuard* guard, std::string_view name, LibFn entry,
                                  std::initializer_list<JSValue> arguments, double budgetMs);
  // After work that may have run script code outside Call: whether that made the scope late, which is then reported.
  bool Overran(ScriptGuard* guard, std::string_view name, double budgetMs);
  void PumpJobs();  // leaves none: they are run or, in a late call, thrown away
  bool JobsPending() const { return JS_IsJobPending(runtime_.get()); }
  bool InNestedCall() const { return libraryCalls_ > 1; }

  // These send only what the library doesn't have yet.
  void RefreshHost(const ScriptHostContext& host);
  void PushProps(const PropertyMap& properties);

  void ReportError(std::string_view source, std::string_view text, std::string_view stack = {});

  // The scene that natives work on: the current one or, without one, an empty scene with a storage in memory.
  SceneRuntimeContext& SceneForNatives() { return currentScene ? *currentScene : EmptyScene(); }

 private:
  ScriptLimits limits_;

 public:
  Watchdog watchdog{limits_};
  MadeByScripts made{limits_};
  SceneRuntimeContext* currentScene = nullptr;  // stays after a call, for the events that concern no single program
  LibFn currentEntry = LibFn::None;
  std::uint32_t nativesUntilTheClock = 0;  // natives take their time unseen by the runtime
  int loadingErrorsLeft = 20;              // lines of the log, for files that scripts ask for in vain

  // What the library waits for: as long as there is nothing, a script without "update" is not called.
  double nextTimerDue = std::numeric_limits<double>::infinity();  // in seconds of run time
  bool audioRegistered = false;
  std::uint64_t listenersAdded = 0;  // by all scripts: what a program answers to may have grown

 private:
  enum class State { Unborn, Ready, Failed };
  struct Free {
    void operator()(JSRuntime* runtime) const { JS_FreeRuntime(runtime); }
    void operator()(JSContext* js) const { JS_FreeContext(js); }
  };

  bool StartLibrary();
  ScriptValue Evaluate(std::string_view text, const char* file);
  ScriptError TakeException();
  void RecordInterrupt(ScriptGuard* guard, std::string_view name, double budgetMs);
  bool BlameCallback(std::string_view name, const std::string& text, std::int32_t limit);
  SceneRuntimeContext& EmptyScene();

  State state_ = State::Unborn;
  ErrorReports reports_{limits_};
  std::int32_t libraryCalls_ = 0;  // that are open
  std::optional<ScriptHostContext> lastHost_;
  std::optional<PropertyMap> lastProps_;
  std::unique_ptr<SceneRuntimeContext> emptyScene_;

  // They go from the last to the first.
  std::unique_ptr<JSRuntime, Free> runtime_;
  std::unique_ptr<JSContext, Free> js_;
  std::optional<ValueBridge> bridge_;
  std::array<ScriptValue, kLibFnNames.size()> libFns_;
  StringMap<Compiled> compiled_;  // by source
};

}  // namespace zadaradud
