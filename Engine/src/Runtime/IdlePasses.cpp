// The steps of a frame for what a scene can't have yet. Each has its place in the order already, and goes to the file
// of its class together with the first thing that it acts on.
#include "Runtime/CameraBindings.h"
#include "Runtime/CursorEvents.h"
#include "Runtime/EffectCards.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/MaterialBindings.h"
#include "Runtime/PuppetLayers.h"
#include "Runtime/RuntimeCamera.h"
#include "Runtime/SceneUniforms.h"
#include "Runtime/SoundLayers.h"
#include "Runtime/TextLayers.h"
#include "Runtime/VideoTextures.h"

namespace zadaradud {

void MaterialBindings::AdvanceClocks(double) {}
bool MaterialBindings::AlphaAnimationRuns() const { return false; }
bool MaterialBindings::ConstantsChangeByThemselves() const { return false; }
void MaterialBindings::ForgetMaterials(const std::unordered_set<const SceneMaterial*>&) {}
void MaterialBindings::ApplyMaterialConstantBindings() {}
void MaterialBindings::ApplyMaterialAlphaBindings() {}
void MaterialBindings::ApplyMaterialColorBindings() {}

void CameraBindings::AdvanceClocks(double) {}
bool CameraBindings::AnimationRuns() const { return false; }
void CameraBindings::ApplySceneZoomAnimation() {}
void CameraBindings::ApplyCameraShots() {}
void CameraBindings::ApplyPerspectiveCameraShots(double) {}
void CameraBindings::ApplyCameraShake() {}

void SceneUniforms::ApplySceneUniformBindings() {}
void EffectCards::ApplyEffectFinalBindings() {}
void EffectCards::ApplyPassthroughCards(bool) {}

void PuppetLayers::DispatchPuppetLayerEvents() {}
void PuppetLayers::EvaluatePuppetPoses() {}
bool PuppetLayers::HasPuppets() const { return false; }

void VideoTextures::AdvanceClocks(double) {}
void VideoTextures::DispatchVideoEndedEvents() {}
bool VideoTextures::AnyPlays() const { return false; }

void TextLayers::ApplyTextValueBindings() {}
bool TextLayers::HasScriptedText() const { return false; }
bool TextLayers::TextLayoutInFlight() const { return false; }

void RuntimeCamera::StartStaticCamera() {}
void RuntimeCamera::ApplyGlobalCameraPaths(double) {}
bool RuntimeCamera::GlobalCameraPathsActive() const { return false; }

void CursorEvents::DispatchDeferredCursorFrame() {}
void GeneralSettings::CommitSceneGeneralChanges() {}
bool SoundLayers::HasStream() const { return false; }

}  // namespace zadaradud
