#include "Runtime/Layers/PuppetLayers.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "Runtime/Events/HostInput.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Puppet/SceneForceState.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

void Walk(LayerTransforms& layers, const std::string& layer, const WPPuppetLayer::RootMotionStep& step) {
  if (step.translation != Vector3d{}) {
    // In the parent's space, like the layer's place.
    const Matrix4d own = SceneNode::LocalTransOf({}, layers.NodeScale(layer), layers.NodeRotation(layer));
    const Vector3d way = Linear(own) * step.translation;
    if (const Vector3f place = layers.NodeTranslate(layer) + way.Cast<float>(); AllFinite(place))
      layers.SetNodeTranslate(layer, place);
  }
  if (step.yaw == 0) return;
  const auto yaw = static_cast<float>(step.yaw);
  Vector3f angles = layers.NodeRotation(layer);
  const bool upright = std::abs(angles.x()) + std::abs(angles.z()) < 0.0001f;
  angles[1] = std::fmod(angles.y() + yaw, 2 * std::numbers::pi_v<float>);
  if (!upright)
    layers.RotateNodeObjectSpace(layer, {0, yaw, 0});
  else if (AllFinite(angles))
    layers.SetNodeRotation(layer, angles);
}

}  // namespace

void PuppetLayers::RegisterPuppetLayer(std::string layer, WPPuppetLayer puppet) {
  if (layer.empty() || !puppet) return;
  context_.general->BindPuppetSceneForces(puppet);
  puppetLayers_.insert_or_assign(std::move(layer), std::move(puppet));
}

WPPuppetLayer* PuppetLayers::FindPuppetLayer(std::string_view layer) { return Find(puppetLayers_, layer); }

WPPuppetLayer PuppetLayers::PuppetOf(std::string_view layer) const {
  const WPPuppetLayer* const puppet = Find(puppetLayers_, layer);
  return puppet ? *puppet : WPPuppetLayer();
}

void PuppetLayers::SetPuppetRootMotion(std::string_view layer, bool on) { PuppetOf(layer).setRootMotion(on); }

void PuppetLayers::EvaluatePuppetPoses() {
  Scene* const scene = context_.scene;
  if (!scene || puppetLayers_.empty()) return;
  if (SceneForceState* const forces = context_.general->sceneForces())
    forces->windSpan = scene->usesPerspectiveCamera ? 0 : static_cast<float>(scene->sceneSize[0]);
  for (auto& [layer, puppet] : puppetLayers_) {
    if (puppet.simulates()) puppet.setLayerWorld(context_.layers->NodeTransformMatrix(layer));
    puppet.genFrame(scene->runTime);
    if (!puppet.rootMotion()) continue;
    puppet.takeRootMotion(steps_);
    for (const WPPuppetLayer::RootMotionStep& step : steps_) Walk(*context_.layers, layer, step);
  }
  if (scene->shaderValueUpdater) scene->shaderValueUpdater->UpdateAttachmentsAfterPose();
}

void PuppetLayers::DispatchPuppetLayerEvents() {
  // Gathered first: a script that hears of one may make or destroy puppets.
  std::vector<std::pair<std::string, WPPuppetLayer::FinishedLayer>> ended;
  for (auto& [layer, puppet] : puppetLayers_)
    for (const WPPuppetLayer::FinishedLayer& finished : puppet.takeFinishedLayers())
      ended.emplace_back(layer, finished);
  if (ended.empty()) return;

  if (IScriptEngine* const engine = context_.scriptEngine(); engine && context_.scripts->HasScripts())
    for (const auto& [layer, finished] : ended)
      engine->NotifyAnimationLayerEnded(context_.input->hostContext(), layer, finished.serial, finished.removed);
  for (auto& [layer, puppet] : puppetLayers_) puppet.removeEndedLayers();
}

void PuppetLayers::ForgetLayer(std::string_view layer) { puppetLayers_.erase(std::string(layer)); }

void PuppetLayers::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  SaveRecord(puppetLayers_, layer, restorers);
}

}  // namespace zadaradud
