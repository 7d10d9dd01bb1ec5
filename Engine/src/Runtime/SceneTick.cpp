#include <cmath>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/Layers/SoundLayers.h"
#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Texts/TextLayers.h"

namespace zadaradud {

// Wallpapers depend on this order. What an animation reaches in a frame, its scripts hear of in the same frame; what a
// puppet or a video ended with, they hear of in the next one.
void SceneRuntimeContext::Tick(double dt) {
  const double step = std::isfinite(dt) && dt > 0 ? dt : 0;
  input->AdvanceTime(step);
  runtimeLayers->ReleaseRetiredLayers();

  TellScriptsOfHost();
  puppets->DispatchPuppetLayerEvents();
  videos->DispatchVideoEndedEvents();

  AdvanceClocks(step);
  puppets->EvaluatePuppetPoses();

  scripts->StartPendingScripts();
  cursor->DispatchDeferredCursorFrame();
  runtimeCamera->StartStaticCamera();
  scripts->RunPropertyScripts();
  clocks->DispatchPendingAnimationEvents();

  ApplyLayerBindings();
  scripts->RunUpdateListeners();
  sounds->FollowVisibility();
  general->CommitSceneGeneralChanges();
  clocks->ApplyKeyframes();

  ApplyCameras(step);
  ApplyMaterials();
  cards->ApplyPassthroughCards(false);

  if (scriptStorage_) scriptStorage_->FlushIfDue(input->hostContext().runTime);
}

void SceneRuntimeContext::TellScriptsOfHost() {
  const ScriptHostContext& host = input->hostContext();
  if (input->TakeResize()) scripts->TellAll([&](IScriptProgram& script) { script.DispatchResizeScreen(host); });
  if (input->TakeLanguageChange())
    scripts->TellAll([&](IScriptProgram& script) { script.DispatchGeneralSettings(host); });
}

void SceneRuntimeContext::AdvanceClocks(double step) {
  videos->AdvanceClocks(step);
  clocks->AdvanceClocks(step);
}

void SceneRuntimeContext::ApplyLayerBindings() {
  nodeBindings->ApplyNodeVisibilityBindings();
  nodeBindings->ApplyNodeTransformBindings();
  texts->ApplyTextValueBindings();
  cards->ApplyEffectFinalBindings();
  materials->ApplyMaterialConstantBindings();
  uniforms->ApplySceneUniformBindings();
}

void SceneRuntimeContext::ApplyCameras(double step) {
  cameras->ApplyCameraShots();
  cameras->ApplyPerspectiveCameraShots(step);
  runtimeCamera->ApplyGlobalCameraPaths(step);
  cameras->ApplyCameraShake();
  cameras->ApplyLayerView();
}

void SceneRuntimeContext::ApplyMaterials() {
  materials->ApplyMaterialConstantBindings();  // again: listeners may have changed them since
  cards->FollowTints();
}

std::uint32_t SceneRuntimeContext::DescribeTimeAdvancingWork() const {
  std::uint32_t work = 0;
  if (scripts->HasScripts()) work |= kScriptsWork;
  if (clocks->AnyRuns() || cameras->AnimationRuns() ||
      (runtimeCamera->GlobalCameraPathsActive() && !cameras->ShotActive()))
    work |= kAnimationsWork;
  if (videos->AnyPlays()) work |= kVideosWork;
  if (puppets->HasPuppets()) work |= kPuppetsWork;
  if (texts->HasScriptedText()) work |= kScriptedTextWork;
  if (sounds->HasStream()) work |= kSoundsWork;
  if (nodeBindings->HasScriptedValue() || materials->ConstantsChangeByThemselves()) work |= kBindingsWork;
  if (texts->TextLayoutInFlight()) work |= kTextLayoutWork;
  return work;
}

}  // namespace zadaradud
