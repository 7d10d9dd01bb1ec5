#include "Scripting/Engine/PropertyScriptProgram.h"

#include <algorithm>
#include <array>
#include <utility>

#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Utils/EnvironmentSwitch.h"

// Script code may destroy the program that runs it, and the value that owns the program. After it, they are touched
// only if the core has not ended.

namespace zadaradud {
namespace {

using Operation = ProgramCore::Operation;

// What "init" or "update" gave. Reading it may run script code, and be late, which counts as if the call had been.
std::unique_ptr<DynamicValue> ReadAnswer(ProgramCore& core, const Operation& operation, std::string_view name,
                                         const ScriptValue& answer, DynamicValueType form, bool degrees,
                                         std::int32_t interruptsBefore) {
  std::unique_ptr<DynamicValue> value = core.context->bridge().FromJs(answer.get(), form, degrees);
  core.guard.consecutiveInterrupts = interruptsBefore;
  if (operation.Overran(name)) return nullptr;
  core.guard.consecutiveInterrupts = 0;
  return value;
}

// The text is read, comments and strings included: a script may register its listeners as late as in "init".
bool MentionsListeners(std::string_view script) {
  return std::ranges::any_of(std::array{"engine.on(", "scene.on(", "thisScene.on("},
                             [&](const char* call) { return script.find(call) != script.npos; });
}

// False when one was late, or ended the program.
bool RunTimers(ProgramCore& core, const Operation& operation) {
  const std::int32_t interrupts = core.guard.consecutiveInterrupts;
  if (!operation.Call("update", LibFn::RunTimers, {})) return false;
  core.guard.consecutiveInterrupts = interrupts;
  return !core.ended;
}

}  // namespace

PropertyScriptProgram::PropertyScriptProgram(std::shared_ptr<ScriptEngineContext> context, SceneRuntimeContext* scene)
    : core_(std::make_shared<ProgramCore>(std::move(context), scene)) {}

PropertyScriptProgram::~PropertyScriptProgram() {
  core_->ended = true;
  for (const Parameter& parameter : parameters_) JS_FreeAtom(core_->context->js(), parameter.name);
}

std::atomic<bool>& PropertyScriptProgram::IdleEvaluationSkip() {
  static std::atomic<bool> on = SwitchedOnByEnvironment("ZORVANE_SCRIPT_TICK_SKIP");
  return on;
}

bool PropertyScriptProgram::Start(const PropertyScriptRequest& request, Host host) {
  ProgramCore& core = *core_;
  JSContext* const js = core.context->js();
  core.guard.programName = request.name.empty() ? "scene" : request.name;
  degrees_ = request.semantic == PropertyScriptValueSemantic::Angles;
  for (const auto& [name, value] : request.properties) {
    const JSAtom atom = value ? JS_NewAtomLen(js, name.data(), name.size()) : JS_ATOM_NULL;
    if (atom != JS_ATOM_NULL) parameters_.push_back({atom, value, std::nullopt});
  }
  {
    const Operation operation(core, core.context->limits().startBudgetMs);
    SendSceneState(host);
    core.scriptProperties = {js, JS_NewObject(js)};
    if (!WriteParams(operation, "script parameters") || !core.CreateProgram(operation, request)) return false;
  }
  onlyListens_ = !core.Capabilities().hasUpdate && MentionsListeners(request.script);
  return WriteParams(Operation(core), "script parameters");
}

// False when a setter of the script was late, which is reported under the name, or ended the program.
bool PropertyScriptProgram::WriteParams(const Operation& operation, std::string_view name) {
  if (parameters_.empty()) return true;
  const ProgramCore& core = *core_;
  ScriptEngineContext& context = *core.context;
  for (Parameter& parameter : parameters_) {
    const DynamicValue& value = *parameter.value;
    if (IsVector(value.getType()) && std::exchange(parameter.writtenVersion, value.version()) == value.version())
      continue;
    const JSValue written = context.bridge().ToJs(value, false);
    if (JS_IsException(written) ||
        JS_SetProperty(context.js(), core.scriptProperties.get(), parameter.name, written) < 0)
      DiscardException(context.js());
    if (core.ended || context.watchdog.interrupted()) break;
  }
  return !operation.Overran(name) && !core.ended;
}

void PropertyScriptProgram::SendSceneState(const ScriptHostContext& host) {
  core_->context->RefreshHost(host);
  if (core_->scene) core_->context->PushProps(core_->scene->properties->projectProperties());
}

std::unique_ptr<DynamicValue> PropertyScriptProgram::RunInit(const ScriptHostContext& host,
                                                             const DynamicValue& current) {
  ProgramCore& core = *core_;
  if (!core.Runs() || core.initialised) return nullptr;
  const ScriptLimits& limits = core.context->limits();
  const Operation operation(core, onlyListens_ ? limits.startBudgetMs : limits.callBudgetMs);
  SendSceneState(host);
  if (!WriteParams(operation, "init")) return nullptr;

  core.initialised = true;
  const bool degrees = degrees_;
  const DynamicValueType form = current.getType();
  const std::int32_t interrupts = core.guard.consecutiveInterrupts;
  const std::optional<ScriptValue> answer =
      operation.Call("init", LibFn::RunInit, {core.Program(), core.context->bridge().ToJs(current, degrees)});
  return answer ? ReadAnswer(core, operation, "init", *answer, form, degrees, interrupts) : nullptr;
}

void PropertyScriptProgram::RunUserNotices(const ScriptHostContext& host) {
  if (!core_->Runs() || !core_->initialised || std::exchange(noticesSent_, true)) return;
  const Operation operation(*core_);
  SendSceneState(host);
  operation.Call("applyUserProperties", LibFn::UserNotices,
                 {core_->Program(), JS_NewBool(core_->context->js(), core_->scene != nullptr)});
}

bool PropertyScriptProgram::Idle(const ScriptHostContext& host) const {
  const ScriptEngineContext& context = *core_->context;
  return !core_->Capabilities().hasUpdate && IdleEvaluationSkip() && !context.audioRegistered &&
         host.runTime < context.nextTimerDue && !context.JobsPending();
}

std::unique_ptr<DynamicValue> PropertyScriptProgram::Evaluate(const ScriptHostContext& host,
                                                              const DynamicValue& current) {
  ProgramCore& core = *core_;
  if (!core.Runs()) return nullptr;
  if (!core.initialised) {
    const std::shared_ptr<ProgramCore> kept = core_;
    RunInit(host, current);
    if (core.Runs()) RunUserNotices(host);
    if (!core.Runs()) return nullptr;
  }

  const Operation operation(core);
  core.context->RefreshHost(host);
  std::unique_ptr<DynamicValue> value;
  // A timer may change the very value that "update" is about to be given.
  const bool timersFirst = core.Capabilities().hasUpdate && host.runTime >= core.context->nextTimerDue;
  if (WriteParams(operation, "update") && (!timersFirst || RunTimers(core, operation))) {
    if (Idle(host)) {
      core.guard.consecutiveInterrupts = 0;
      ++g_call_counts.skippedEvaluations;
      return nullptr;
    }
    const bool degrees = degrees_;
    const DynamicValueType form = current.getType();
    const std::int32_t interrupts = core.guard.consecutiveInterrupts;
    const std::optional<ScriptValue> answer = operation.Call(
        "update", LibFn::Evaluate,
        {core.Program(), core.context->bridge().ToJs(current, degrees), JS_NewBool(core.context->js(), timersFirst)});
    if (answer) value = ReadAnswer(core, operation, "update", *answer, form, degrees, interrupts);
  }

  return core.ended || !core.Capabilities().hasUpdate ? nullptr : std::move(value);
}

void PropertyScriptProgram::RunUpdateListeners(const ScriptHostContext& host) {
  if (!core_->Runs()) return;
  const Operation operation(*core_);
  core_->context->RefreshHost(host);
  operation.Call("update", LibFn::RunUpdateListeners, {core_->Program()});
}

void PropertyScriptProgram::ApplyProjectProperties(const PropertyMap& all, const PropertyMap& changed) {
  ProgramCore& core = *core_;
  if (!core.Runs()) return;
  const Operation operation(core);
  core.context->PushProps(all);
  if (!WriteParams(operation, "script parameters") || !core.initialised || changed.empty()) return;
  operation.Call("applyUserProperties", LibFn::ApplyProps, {core.Program(), core.context->bridge().PropsToJs(changed)});
}

}  // namespace zadaradud
