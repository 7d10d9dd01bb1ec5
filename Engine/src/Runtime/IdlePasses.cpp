// Stands in for classes that are not built yet: what the builders of scenes and the frames call of them, doing nothing.
// A function moves to the file of its class when there is something for it to do.
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Events/MediaEvents.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/EffectObjects.h"
#include "Runtime/Layers/ModelData.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/Layers/SoundLayers.h"
#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayers.h"

namespace zadaradud {

void PuppetLayers::DispatchPuppetLayerEvents() {}
void PuppetLayers::EvaluatePuppetPoses() {}
bool PuppetLayers::HasPuppets() const { return false; }
void PuppetLayers::SetPuppetRootMotion(std::string_view, bool) {}

std::optional<Vector3f> ModelData::ModelDataLayerColor(std::string_view) const { return std::nullopt; }
bool ModelData::SetModelDataLayerColor(std::string_view, const Vector3f&) { return false; }
std::optional<Vector2f> ModelData::ModelDataLayerBoxCentre(std::string_view) const { return std::nullopt; }

std::string EffectObjects::RegisterEffectObject(std::string_view, std::shared_ptr<SceneImageEffect>, std::string_view,
                                                std::vector<EffectMaterialPass>, bool) {
  return {};
}

void VideoTextures::RegisterNodeVideoTexture(std::string, std::string) {}
void VideoTextures::AdvanceClocks(double) {}
void VideoTextures::DispatchVideoEndedEvents() {}
bool VideoTextures::AnyPlays() const { return false; }

void TextLayers::ApplyTextValueBindings() {}
TextLayer* TextLayers::FindTextLayer(std::string_view) { return nullptr; }
std::optional<Vector2f> TextLayers::TextLayerCentre(std::string_view) const { return std::nullopt; }
void TextCards::RefreshTextEffectGates(const SceneImageEffect&) {}
bool TextLayers::HasScriptedText() const { return false; }
bool TextLayers::TextLayoutInFlight() const { return false; }
void TextLayers::PumpTextLayerCache() {}
void TextLayers::SetContentWakeHandler(std::function<void()>) {}

void MediaEvents::SetMediaIntegrationEnabled(bool) {}
void MediaEvents::DispatchMediaEventJson(std::string_view) {}
std::vector<std::pair<std::string, std::string>> MediaEvents::TakeUserShortcutRequests() { return {}; }

void CursorEvents::DispatchDeferredCursorFrame() {}
bool CursorEvents::DispatchCursorFrameEvents(bool wasInside) { return wasInside; }
void CursorEvents::SetNodeCursorTarget(std::string, bool, bool, bool) {}
void GeneralSettings::RegisterSceneGeneral(const wpscene::WPSceneGeneral&) {}
void GeneralSettings::RegisterSceneForceSettings(const wpscene::WPSceneGeneral&) {}
void GeneralSettings::SeedSceneGeneralValue(std::string_view, std::span<const float>) {}
void GeneralSettings::CopySceneGeneralSettings(wpscene::WPSceneGeneral&) const {}
void GeneralSettings::SetSceneGeneralBloomWriter(BloomWriter) {}
void GeneralSettings::CommitSceneGeneralChanges() {}
void GeneralSettings::AliasSceneGeneralDriver(std::string_view, DynamicValue*) {}
void GeneralSettings::AddSceneGeneralUniformMaterial(std::shared_ptr<SceneMaterial>) {}
bool SoundLayers::HasStream() const { return false; }

}  // namespace zadaradud
