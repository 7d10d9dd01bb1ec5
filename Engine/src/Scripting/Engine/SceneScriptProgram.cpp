#include "Scripting/Engine/SceneScriptProgram.h"

#include <utility>

namespace zadaradud {

SceneScriptProgram::SceneScriptProgram(std::shared_ptr<ScriptEngineContext> context, SceneRuntimeContext& scene,
                                       std::string layerName)
    : ScriptProgram(std::make_shared<ProgramCore>(std::move(context), &scene, ProgramCore::Kind::Scene)),
      layerName_(std::move(layerName)) {}

bool SceneScriptProgram::Start(std::string_view source, const PropertyMap& properties, const ScriptHostContext& host) {
  PropertyScriptRequest request;
  request.script = source;
  request.name = layerName_;
  if (!core_->CreateProgram(request, &properties, host)) return false;
  core_->initialised = true;
  ProgramCore::Operation(*core_, core_->context->limits().startBudgetMs)
      .Call("init", LibFn::StartScene, {core_->Program()});
  return Valid();
}

void SceneScriptProgram::ApplyProjectProperties(const PropertyMap& all, const PropertyMap& changed) {
  if (!core_->Runs()) return;
  const ProgramCore::Operation operation(*core_);
  core_->context->PushProps(all);
  if (changed.empty()) return;
  operation.Call("applyUserProperties", LibFn::ApplyProps,
                 {core_->Program(), core_->context->bridge().PropsToJs(changed)});
}

void SceneScriptProgram::Tick(const ScriptHostContext& host) {
  if (!core_->Runs()) return;
  const ProgramCore::Operation operation(*core_);
  core_->context->RefreshHost(host);
  operation.Call("update", LibFn::TickScene, {core_->Program()});
}

}  // namespace zadaradud
