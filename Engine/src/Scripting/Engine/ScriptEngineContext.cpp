#include "Scripting/Engine/ScriptEngineContext.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/SceneScriptStorage.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Scripting/Engine/Natives/Natives.h"
#include "Scripting/Engine/RewriteModule.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

// Adds the time that the work takes to one of the start-up metrics.
template <class Work>
auto Timed(double& milliseconds, Work work) {
  const auto start = std::chrono::steady_clock::now();
  auto result = work();
  milliseconds += std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  return result;
}

// The bits by which the library's "hostUpdate" knows what changed.
std::int32_t ChangedGroups(const ScriptHostContext& a, const ScriptHostContext& b) {
  return (a.canvasSize != b.canvasSize) << 0 | (a.screenResolution != b.screenResolution) << 1 |
         (a.frameTime != b.frameTime || a.runTime != b.runTime) << 2 | (a.cursorPosition != b.cursorPosition) << 3 |
         (a.cursorWorldPosition != b.cursorWorldPosition) << 4 |
         (a.buttonsDown != b.buttonsDown || a.buttonsPressed != b.buttonsPressed ||
          a.buttonsReleased != b.buttonsReleased)
             << 5 |
         (a.inWindow != b.inWindow) << 6 | (a.language != b.language) << 7;
}
constexpr std::int32_t kAllGroups = 0xFF, kLanguageGroup = 1 << 7;

bool MemoryIsFull(JSRuntime* runtime) {
  void* const block = js_malloc_rt(runtime, 16 << 10);
  js_free_rt(runtime, block);
  return !block;
}

}  // namespace

ScriptEngineContext::CallScope::CallScope(ScriptEngineContext& context, SceneRuntimeContext* scene, double budgetMs)
    : context_(context), outerScene_(context.currentScene), deadline_(context.watchdog, budgetMs) {
  if (scene) context.currentScene = scene;
}

ScriptEngineContext::CallScope::~CallScope() {
  if (outerScene_) context_.currentScene = outerScene_;
}

ScriptEngineContext::ScriptEngineContext(ScriptLimits limits) : limits_(std::move(limits)) {}
ScriptEngineContext::~ScriptEngineContext() = default;

void ScriptEngineContext::ApplyLimits(ScriptLimits limits) {
  limits_ = std::move(limits);
  watchdog.ApplyLimits();
}

bool ScriptEngineContext::EnsureReady() {
  if (state_ != State::Unborn) return ready();
  state_ = Timed(g_startup_metrics.libraryMs, [this] { return StartLibrary(); }) ? State::Ready : State::Failed;
  g_startup_metrics.librariesReady += ready();
  return ready();
}

bool ScriptEngineContext::StartLibrary() {
  runtime_.reset(watchdog.NewRuntime());
  if (runtime_) js_.reset(JS_NewContext(runtime_.get()));
  if (!js_) {
    ZLOG_ERROR("the script runtime cannot be made");
    return false;
  }
  JS_SetContextOpaque(js(), this);

  const auto failed = [this](const ScriptValue& result, const char* stage) {
    if (result.IsException()) ZLOG_ERROR("script library %s failed: %s", stage, TakeException().message.c_str());
    return result.IsException();
  };
  if (failed(Evaluate(kVectorBootstrap, "<vectors>"), "vector classes")) return false;
  bridge_.emplace(js());

  const ScriptValue library = Evaluate(kScriptLibrary, "<library>");
  if (failed(library, "script load")) return false;
  const ScriptValue natives = NewNatives(js()), runJobs = NewJobRunner(js());
  if (failed(natives, "start") || failed(runJobs, "start")) return false;
  JSValueConst arguments[] = {natives.get(), runJobs.get()};
  const ScriptValue entryPoints(js(), JS_Call(js(), library.get(), JS_UNDEFINED, 2, arguments));
  if (failed(entryPoints, "start")) return false;

  for (std::size_t i = 0; i < kLibFnNames.size(); ++i) {
    libFns_[i] = entryPoints.Member(kLibFnNames[i]);
    if (JS_IsFunction(js(), libFns_[i].get())) continue;
    ZLOG_ERROR("script library lacks the entry point %s", kLibFnNames[i]);
    return false;
  }
  return true;
}

ScriptValue ScriptEngineContext::Evaluate(std::string_view text, const char* file) {
  return {js(), JS_Eval(js(), text.data(), text.size(), file, JS_EVAL_TYPE_GLOBAL)};
}

const ScriptEngineContext::Compiled* ScriptEngineContext::Factory(std::string_view source) {
  if (const Compiled* known = Find(compiled_, source)) return known;

  ScriptStartupMetrics& metrics = g_startup_metrics;
  ++metrics.compiles;
  const std::string rewritten = Timed(metrics.rewriteMs, [&] { return RewriteModule(source); });
  const std::string text = Timed(metrics.wrapMs, [&] { return WrapScript(rewritten); });
  Compiled compiled{Timed(metrics.compileMs, [&] { return Evaluate(text, "<script>"); }), std::nullopt};
  if (compiled.wrapper.IsException()) {
    compiled.error = TakeException();
    if (compiled.error->message.empty()) compiled.error->message = "script does not compile";
  }
  if (watchdog.interrupted()) return nullptr;
  return &compiled_.try_emplace(std::string(source), std::move(compiled)).first->second;
}

std::optional<ScriptValue> ScriptEngineContext::Call(ScriptGuard* guard, std::string_view name, LibFn entry,
                                                     std::initializer_list<JSValue> arguments, double budgetMs) {
  ScriptValue result;
  bool late;
  {
    const Watchdog::Scope scope(watchdog, budgetMs);
    const LibFn outerEntry = std::exchange(currentEntry, entry);
    ++libraryCalls_;
    ++g_call_counts.calls;

    const bool complete = std::ranges::none_of(arguments, [](JSValue value) { return JS_IsException(value); });
    result = {js(), complete ? JS_Call(js(), libFns_[static_cast<std::size_t>(entry)].get(), JS_UNDEFINED,
                                       static_cast<int>(arguments.size()), const_cast<JSValue*>(arguments.begin()))
                             : JS_EXCEPTION};
    for (const JSValue argument : arguments) JS_FreeValue(js(), argument);
    if (result.IsException()) {
      const ScriptError error = TakeException();
      if (!watchdog.interrupted()) ReportError(name, error.message, error.stack);
    }
    if (!InNestedCall()) PumpJobs();

    late = watchdog.interrupted();
    --libraryCalls_;
    currentEntry = outerEntry;
  }
  if (late) RecordInterrupt(guard, name, budgetMs);
  if (late || result.IsException()) return std::nullopt;
  if (guard) guard->consecutiveInterrupts = 0;
  return result;
}

bool ScriptEngineContext::Overran(ScriptGuard* guard, std::string_view name, double budgetMs) {
  if (libraryCalls_ == 0 && JobsPending()) {
    ++libraryCalls_;
    PumpJobs();
    --libraryCalls_;
  }
  if (!watchdog.interrupted()) return false;
  watchdog.ClearInterrupt();
  DiscardException(js());
  RecordInterrupt(guard, name, budgetMs);
  return true;
}

// A job that was left would run on the time of the next script. In a late call each fails for want of stack.
void ScriptEngineContext::PumpJobs() {
  while (JobsPending()) {
    JSContext* owner = nullptr;
    if (JS_ExecutePendingJob(runtime_.get(), &owner) >= 0) continue;
    const ScriptError error = TakeException();
    if (!watchdog.interrupted()) ReportError("job", error.message, error.stack);
  }
}

ScriptError ScriptEngineContext::TakeException() {
  const ScriptValue exception(js(), JS_GetException(js()));
  ScriptError error;
  if (watchdog.interrupted()) return error;

  const auto text = [this](const ScriptValue& value) { return ToText(js(), value.get(), limits_.errorTextBytes); };
  if (JS_IsObject(exception.get())) {
    if (const ScriptValue message = exception.Member("message"); !JS_IsUndefined(message.get()))
      error.message = text(message).value_or("");
    if (const ScriptValue stack = exception.Member("stack"); JS_IsString(stack.get()) || stack.IsException())
      error.stack = text(stack).value_or("");
  }
  if (error.message.empty()) error.message = text(exception).value_or("unprintable error");
  return error;
}

void ScriptEngineContext::ReportError(std::string_view source, std::string_view text, std::string_view stack) {
  // Without memory for an error, null is thrown in its place.
  if ((text.empty() || text == "null" || text == "unprintable error") && MemoryIsFull(runtime_.get()))
    text = "out of memory";
  std::optional<std::string> message = reports_.Report(source, text, stack);
  if (message && currentScene) currentScene->scripts->RecordScriptError(std::move(*message));
}

void ScriptEngineContext::RecordInterrupt(ScriptGuard* guard, std::string_view name, double budgetMs) {
  const auto budget = static_cast<std::int64_t>(std::min(budgetMs > 0 ? budgetMs : limits_.callBudgetMs, 1e9));
  const std::string text = "interrupted after " + std::to_string(budget) + " ms";
  nativesUntilTheClock = 0;  // a call around this one is likely to be late as well
  if (libraryCalls_ == 0 && BlameCallback(name, text, limits_.interruptsBeforeSwitchOff)) return;

  ReportError(name, text);
  if (!guard || ++guard->consecutiveInterrupts < limits_.interruptsBeforeSwitchOff || guard->switchedOff) return;
  guard->switchedOff = true;
  ReportError("disabled", "script " + guard->programName + " was interrupted on " +
                              std::to_string(guard->consecutiveInterrupts) + " consecutive calls and is switched off");
}

// Timers and listeners run inside the call of any program, which is not to blame for them.
bool ScriptEngineContext::BlameCallback(std::string_view name, const std::string& text, std::int32_t limit) {
  const Watchdog::Scope scope(watchdog, limits_.callBudgetMs, Watchdog::Scope::Afresh());
  JSValue argument = JS_NewInt32(js(), limit);
  const JSValueConst resetTransient = libFns_[static_cast<std::size_t>(LibFn::ResetTransient)].get();
  const ScriptValue answer(js(), JS_Call(js(), resetTransient, JS_UNDEFINED, 1, &argument));
  if (answer.IsException()) DiscardException(js());
  const bool namesAScript = JS_IsString(answer.get());
  if (!namesAScript && JS_VALUE_GET_TAG(answer.get()) != JS_TAG_INT) return false;

  ReportError(name, text + " in a timer or listener");
  if (namesAScript) {
    const std::string script = ToText(js(), answer.get(), limits_.errorTextBytes).value_or("");
    ReportError("disabled", "script " + script + " had " + std::to_string(limit) +
                                " timers or listeners interrupted in a row; all of its own are dropped");
  } else if (const std::int32_t interrupts = JS_VALUE_GET_INT(answer.get()); interrupts >= limit) {
    ReportError("disabled", "a timer or listener was interrupted on " + std::to_string(interrupts) +
                                " consecutive calls and is dropped");
  }
  return true;
}

void ScriptEngineContext::RefreshHost(const ScriptHostContext& host) {
  const std::int32_t groups = lastHost_ ? ChangedGroups(*lastHost_, host) : kAllGroups;
  if (groups == 0) return;
  lastHost_ = host;
  const auto number = [this](double value) { return JS_NewNumber(js(), value); };
  Call(nullptr, "hostUpdate", LibFn::HostUpdate,
       {number(groups), number(host.canvasSize.x()), number(host.canvasSize.y()), number(host.screenResolution.x()),
        number(host.screenResolution.y()), number(host.frameTime), number(host.runTime),
        number(host.cursorPosition.x()), number(host.cursorPosition.y()), number(host.cursorWorldPosition.x()),
        number(host.cursorWorldPosition.y()), number(host.cursorWorldPosition.z()), JS_NewBool(js(), host.inWindow),
        number(host.buttonsDown), number(host.buttonsPressed), number(host.buttonsReleased),
        groups & kLanguageGroup ? NewText(js(), host.language) : JS_UNDEFINED},
       0);
}

void ScriptEngineContext::PushProps(const PropertyMap& properties) {
  if (lastProps_ == properties) return;
  lastProps_ = properties;
  Call(nullptr, "setProps", LibFn::SetProps, {bridge_->PropsToJs(properties)}, 0);
}

SceneRuntimeContext& ScriptEngineContext::EmptyScene() {
  if (!emptyScene_) {
    SceneRuntimeBootstrap bootstrap;
    bootstrap.scriptStorage = std::make_unique<SceneScriptStorage>();
    emptyScene_ = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
  }
  return *emptyScene_;
}

}  // namespace zadaradud
