#include "Scene/Parse/PostProcessing/CameraFade.h"

#include <nlohmann/json.hpp>
#include <string>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/BuildBloomPass.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {

void BuildCameraFade(ParseContext& ctx, bool enabled) {
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!runtime) return;
  RuntimeCamera& camera = *runtime->runtimeCamera;
  camera.SetCameraFadeEnabled(enabled);
  if (!enabled || !camera.GlobalCameraPathsActive() || camera.HasCameraFadeNode()) return;

  const Vector3f colour{0.315f, 0.135f, 0.1125f};
  std::shared_ptr<SceneMaterial> material;
  const auto pass =
      BuildBloomPass(ctx, "fade", {}, std::string(kOutputTarget), 0, {{"g_Alpha", 0.0f}, {"color", colour}}, &material,
                     {{"LINEAR", ctx.scene->hdrOutput}});
  if (!pass) return;
  pass->node->name = "__camera_fade";
  camera.RegisterCameraFadeNode(pass->node);
  const nlohmann::json followsScheme{{"user", "schemecolor"}, {"value", {colour.x(), colour.y(), colour.z()}}};
  runtime->materials->RegisterMaterialConstant(material, "color", ResolveVec3Setting(*runtime, followsScheme, {}),
                                               nullptr);
  ctx.scene->postProcess.push_back(std::make_shared<ScenePostProcess>(ScenePostProcess{"__camera_fade", {*pass}}));
}

}  // namespace zadaradud
