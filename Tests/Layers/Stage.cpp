#include "Tests/Layers/Stage.h"

#include <stdexcept>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/Host/SceneLoading.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Particle/ParticleSystem.h"
#include "Scene/RenderCommon/SceneToRenderGraph.h"

namespace wallpapers {

using namespace zadaradud;

constexpr double kStep = 1.0 / 30;

Stage::Stage(const std::string& project, const std::string& cache, const SceneQuality& quality) {
  SceneLoadSettings settings;
  settings.source = project;
  settings.assetsPath = ZORVANE_FIXTURES "/../../Assets";
  settings.cachePath = cache;
  settings.quality = quality;
  std::string error;
  scene_ = LoadScene(settings, sounds_, error);
  if (!scene_) throw std::runtime_error(error);
  scene_->resolution = SceneResolution::Screen;
  resize(160, 90);
}

Stage::~Stage() { renderer_.destroy(); }

void Stage::resize(std::uint16_t width, std::uint16_t height) {
  layer_ = gpu::makeLayer(nullptr, width, height, 1);
  const metal::MetalRenderInitInfo surface{.layer = layer_.get(), .width = width, .height = height};
  check(renderer_.inited() ? renderer_.resetSurface(surface) : renderer_.init(surface));
  rebuild();
}

void Stage::frames(int count) {
  for (int i = 0; i < count; ++i) {
    feedPointer();
    if (scene_->particles) scene_->particles->Emitt();
    runtime().Tick(kStep);
    runtime().texts->PumpTextLayerCache();
    const bool mutated = runtime().changes->ConsumeSceneGraphMutationFlag();
    const bool resized = runtime().changes->ConsumeRenderTargetResizeFlag();
    if (mutated || (resized && !renderer_.ResizeRenderTargets(*scene_))) rebuild();
    if (scene_->particles) scene_->particles->RebuildVisibleMeshes();
    check(renderer_.drawFrame(*scene_, nullptr));
    scene_->frameTime = kStep;
    scene_->runTime += kStep;
  }
}

std::string Stage::told() const { return runtime().names->LayerAuthoredName(runtime().names->LayerNameForId(99)); }

void Stage::feedPointer() {
  scene_->shaderValueUpdater->MouseInput(pointer.x, pointer.y);
  scene_->shaderValueUpdater->FrameBegin();
  HostInput& input = *runtime().input;
  input.SetCursorInput(pointer.x, pointer.y);
  input.SetCursorEnter(pointer.inside);
  input.SetCursorButtons(pointer.buttons, pointer.buttons & ~buttons_, buttons_ & ~pointer.buttons);
  buttons_ = pointer.buttons;
  wasInside_ = runtime().cursor->DispatchCursorFrameEvents(wasInside_);
}

void Stage::rebuild() {
  renderer_.clearLastRenderGraphForRebuild();
  graph_ = sceneToRenderGraph(*scene_);
  check(graph_ && renderer_.compileRenderGraph(*scene_, *graph_));
  runtime().changes->ConsumeSceneGraphMutationFlag();
}

void Stage::check(bool done) const {
  if (!done) throw std::runtime_error("the scene is not drawn: " + renderer_.lastError());
}

}  // namespace wallpapers
