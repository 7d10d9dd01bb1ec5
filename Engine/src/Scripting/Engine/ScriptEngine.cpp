#include "Scripting/Engine/ScriptEngine.h"

#include <mutex>
#include <utility>

#include "Scripting/Engine/PropertyScriptProgram.h"
#include "Scripting/Engine/ScriptEngineContext.h"

namespace zadaradud {
namespace {

std::mutex defaultsMutex;

ScriptLimits& DefaultLimits() {
  static ScriptLimits limits;
  return limits;
}

ScriptLimits CopyOfDefaultLimits() {
  const std::lock_guard lock(defaultsMutex);
  return DefaultLimits();
}

// For the events that concern no single program. The arguments are taken over.
void TellListeners(ScriptEngineContext& context, const ScriptHostContext& host, std::string_view name, LibFn entry,
                   std::initializer_list<JSValue> arguments) {
  const double budgetMs = context.limits().callBudgetMs;
  const ScriptEngineContext::CallScope scope(context, nullptr, budgetMs);
  context.RefreshHost(host);
  context.Call(nullptr, name, entry, arguments, budgetMs);
}

}  // namespace

ScriptEngine::ScriptEngine() : context_(std::make_shared<ScriptEngineContext>(CopyOfDefaultLimits())) {}
ScriptEngine::~ScriptEngine() { context_->currentScene = nullptr; }

void ScriptEngine::SetLimits(ScriptLimits limits) { context_->ApplyLimits(std::move(limits)); }
ScriptLimits ScriptEngine::Limits() const { return context_->limits(); }

ScriptLimits ScriptEngine::SetDefaultLimitsForTests(ScriptLimits limits) {
  const std::lock_guard lock(defaultsMutex);
  return std::exchange(DefaultLimits(), std::move(limits));
}

bool ScriptEngine::SetIdleEvaluationSkipForTests(bool on) {
  return PropertyScriptProgram::IdleEvaluationSkip().exchange(on);
}

std::unique_ptr<IScriptProgram> ScriptEngine::CreatePropertyScriptProgram(SceneRuntimeContext* scene,
                                                                          const PropertyScriptRequest& request,
                                                                          const ScriptHostContext& host) {
  if (!context_->EnsureReady()) return nullptr;
  auto program = std::make_unique<PropertyScriptProgram>(context_, scene);
  return program->Start(request, host) ? std::move(program) : nullptr;
}

std::unique_ptr<DynamicValue> ScriptEngine::Evaluate(std::string_view source,
                                                     std::map<std::string, DynamicValue*> parameters,
                                                     const DynamicValue& current, const ScriptHostContext& host) {
  PropertyScriptRequest request;
  request.script = source;
  request.properties = std::move(parameters);
  const std::unique_ptr<IScriptProgram> program = CreatePropertyScriptProgram(nullptr, request, host);
  std::unique_ptr<DynamicValue> value = program ? program->Evaluate(host, current) : nullptr;
  return value ? std::move(value) : std::make_unique<DynamicValue>(current);
}

void ScriptEngine::NotifyAnimationLayerEnded(const ScriptHostContext& host, std::string_view layer, std::int32_t serial,
                                             bool removed) {
  if (!context_->ready()) return;
  JSContext* const js = context_->js();
  TellListeners(*context_, host, "layer-ended notice", LibFn::NotifyEnded,
                {NewText(js, layer), JS_NewInt32(js, serial), JS_NewBool(js, removed)});
}

void ScriptEngine::NotifyVideoEnded(const ScriptHostContext& host, std::string_view layer) {
  if (!context_->ready()) return;
  TellListeners(*context_, host, "video-ended notice", LibFn::NotifyVideoEnded, {NewText(context_->js(), layer)});
}

}  // namespace zadaradud
