#include "Runtime/SceneRuntimeContext.h"

#include <exception>

#include "Runtime/AudioResponse.h"
#include "Runtime/CameraBindings.h"
#include "Runtime/CursorEvents.h"
#include "Runtime/EffectCards.h"
#include "Runtime/EffectObjects.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/HostInput.h"
#include "Runtime/LayerFlags.h"
#include "Runtime/LayerNames.h"
#include "Runtime/LayerOrder.h"
#include "Runtime/LayerParents.h"
#include "Runtime/LayerRegistration.h"
#include "Runtime/LayerTransforms.h"
#include "Runtime/LightLayers.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/LiveValues.h"
#include "Runtime/MaterialBindings.h"
#include "Runtime/MediaEvents.h"
#include "Runtime/ModelData.h"
#include "Runtime/NodeBindings.h"
#include "Runtime/NodeRegistry.h"
#include "Runtime/ParticleLayers.h"
#include "Runtime/PuppetLayers.h"
#include "Runtime/RuntimeCamera.h"
#include "Runtime/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneUniforms.h"
#include "Runtime/ScriptSchedule.h"
#include "Runtime/SettingClocks.h"
#include "Runtime/SoundLayers.h"
#include "Runtime/TextCards.h"
#include "Runtime/TextLayers.h"
#include "Runtime/TextStyles.h"
#include "Runtime/TextureAnimations.h"
#include "Runtime/VideoTextures.h"
#include "Utils/Log.h"

namespace zadaradud {

SceneRuntimeContext::SceneRuntimeContext(SceneRuntimeBootstrap bootstrap)
    : scriptEngine_(std::move(bootstrap.scriptEngine)),
      scriptStorage_(std::move(bootstrap.scriptStorage)),
      changes(std::make_unique<SceneChanges>(*this)),
      input(std::make_unique<HostInput>(*this, bootstrap.width, bootstrap.height)),
      values(std::make_unique<LiveValues>()),
      properties(std::make_unique<LiveProperties>(*this, bootstrap.projectProperties,
                                                  bootstrap.defaultProperties.value_or(bootstrap.projectProperties))),
      clocks(std::make_unique<SettingClocks>(*this)),
      nodes(std::make_unique<NodeRegistry>(*this)),
      names(std::make_unique<LayerNames>(*this)),
      order(std::make_unique<LayerOrder>(*this)),
      registration(std::make_unique<LayerRegistration>(*this)),
      runtimeLayers(std::make_unique<RuntimeLayers>(*this)),
      parents(std::make_unique<LayerParents>(*this)),
      nodeBindings(std::make_unique<NodeBindings>(*this)),
      materials(std::make_unique<MaterialBindings>(*this)),
      uniforms(std::make_unique<SceneUniforms>(*this)),
      cameras(std::make_unique<CameraBindings>(*this)),
      runtimeCamera(std::make_unique<RuntimeCamera>(*this)),
      cards(std::make_unique<EffectCards>(*this)),
      general(std::make_unique<GeneralSettings>(*this)),
      layers(std::make_unique<LayerTransforms>(*this)),
      flags(std::make_unique<LayerFlags>(*this)),
      lights(std::make_unique<LightLayers>(*this)),
      effects(std::make_unique<EffectObjects>(*this)),
      puppets(std::make_unique<PuppetLayers>(*this)),
      particles(std::make_unique<ParticleLayers>(*this)),
      modelData(std::make_unique<ModelData>(*this)),
      sprites(std::make_unique<TextureAnimations>(*this)),
      videos(std::make_unique<VideoTextures>(*this)),
      sounds(std::make_unique<SoundLayers>(*this)),
      textCards(std::make_unique<TextCards>(*this)),
      textStyles(std::make_unique<TextStyles>(*this)),
      media(std::make_unique<MediaEvents>(*this)),
      audio(std::make_unique<AudioResponse>(*this)),
      cursor(std::make_unique<CursorEvents>(*this)),
      scripts(std::make_unique<ScriptSchedule>(*this)),
      texts(std::make_unique<TextLayers>(*this)),
      livenessToken_(std::make_shared<char>()) {}

SceneRuntimeContext::~SceneRuntimeContext() {
  TearDownScripts();
  livenessToken_.reset();  // values that go from here on no longer unregister themselves
}

void SceneRuntimeContext::TearDownScripts() noexcept {
  tearingDown_ = true;
  try {
    scripts->DestroyScripts();
    if (scriptStorage_) scriptStorage_->FlushNow();
  } catch (const std::exception& e) {
    ZLOG_ERROR("ending the scene's scripts failed: %s", e.what());
  } catch (...) {
    ZLOG_ERROR("ending the scene's scripts failed");
  }
}

}  // namespace zadaradud
