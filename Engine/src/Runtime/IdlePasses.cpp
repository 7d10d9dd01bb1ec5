// The steps of a frame for what a scene can't have yet. Each has its place in the order already, and goes to the file
// of its class together with the first thing that it acts on.
#include "Runtime/CursorEvents.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/PuppetLayers.h"
#include "Runtime/RuntimeCamera.h"
#include "Runtime/SoundLayers.h"
#include "Runtime/TextLayers.h"
#include "Runtime/VideoTextures.h"

namespace zadaradud {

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
