#include "Runtime/SceneRuntimeContext.h"

#include <exception>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Events/MediaEvents.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/EffectObjects.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerParents.h"
#include "Runtime/Layers/LayerRegistration.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/LightLayers.h"
#include "Runtime/Layers/ModelData.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/ParticleLayers.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/Layers/SoundLayers.h"
#include "Runtime/Layers/TextureAnimations.h"
#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayers.h"
#include "Runtime/Texts/TextStyles.h"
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
  texts->StopTextWorker();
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
