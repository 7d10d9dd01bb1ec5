#include "Tests/Renderer/SteppedPlayer.h"

#include <stdexcept>

#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/Host/SceneLoading.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Particle/ParticleSystem.h"
#include "Scene/RenderCommon/SceneToRenderGraph.h"
#include "Scene/Scene.h"
#include "Utils/Random.h"
#include "Utils/Testing.h"

namespace wallpapers {

using namespace zadaradud;

namespace {

constexpr float kStep = 1 / 30.0f;

}  // namespace

SteppedPlayer::SteppedPlayer(const SteppedShow& show) : looks_(show.looks), renderer_(show.switches) {
  Random::Engine().seed(1);
  static const testing::TemporaryFolder caches;  // most wallpapers are played several times
  std::string error;
  scene_ = LoadScene({.source = show.project,
                      .assetsPath = ZORVANE_ROOT "/Assets",
                      .cachePath = caches.path(),
                      .quality = show.quality},
                     sounds_, error);
  if (!scene_) throw std::runtime_error(error);
  require(renderer_.init(surface(show.width, show.height)));
  renderer_.SetZadaradudScalingMode(ZadaradudScalingMode::Stretch);
  rebuild();
}

SteppedPlayer::~SteppedPlayer() { renderer_.destroy(); }

// Every frame that is shown is asked for its poster, which comes without waiting for a display.
metal::MetalRenderInitInfo SteppedPlayer::surface(std::uint16_t width, std::uint16_t height) {
  layer_ = gpu::makeLayer(nullptr, width, height, 1);
  metal::MetalRenderInitInfo info{.layer = layer_.get(), .width = width, .height = height};
  if (!looks_) return info;
  info.posterRequested = [] { return true; };
  info.posterReady = [this](std::span<const std::byte> pixels, std::uint32_t, std::uint32_t, bool) {
    shown_.assign(pixels.begin(), pixels.end());
    arrived_.release();
  };
  return info;
}

void SteppedPlayer::require(bool done) const {
  if (!done) throw std::runtime_error(renderer_.lastError());
}

const SteppedPlayer::Pixels& SteppedPlayer::frame() {
  tick();
  require(draw());
  return shown_;
}

void SteppedPlayer::tick() {
  Scene& scene = *scene_;
  scene.requiredFps = 30;
  if (scene.shaderValueUpdater) scene.shaderValueUpdater->FrameBegin();
  if (scene.particles) scene.particles->Emitt();
  if (SceneRuntimeContext* const runtime = scene.runtime.get()) {
    runtime->Tick(kStep);
    runtime->texts->PumpTextLayerCache();
    while (runtime->texts->TextLayoutInFlight()) {
      runtime->texts->WaitForTextLayout();
      runtime->texts->PumpTextLayerCache();
    }
    const bool mutated = runtime->changes->ConsumeSceneGraphMutationFlag();
    const bool resized = runtime->changes->ConsumeRenderTargetResizeFlag();
    if (mutated || (resized && !renderer_.ResizeRenderTargets(scene))) rebuild();
  }
  if (scene.particles) scene.particles->RebuildVisibleMeshes();
}

bool SteppedPlayer::draw() {
  if (!renderer_.drawFrame(*scene_, &presented_)) return false;
  scene_->frameTime = kStep;
  scene_->runTime += kStep;
  if (presented_ && looks_ && !arrived_.try_acquire_for(zadaradud::testing::Patience()))
    throw std::runtime_error("no picture came");
  return true;
}

void SteppedPlayer::rebuild() {
  renderer_.clearLastRenderGraphForRebuild();
  const auto graph = sceneToRenderGraph(*scene_);
  require(graph && renderer_.compileRenderGraph(*scene_, *graph));
}

void SteppedPlayer::resize(std::uint16_t width, std::uint16_t height) {
  renderer_.releaseSurface();
  require(renderer_.resetSurface(surface(width, height)));
  if (!renderer_.ResizeRenderTargets(*scene_)) rebuild();
}

// A device works in the order in which its queues commit.
void SteppedPlayer::finish() {
  const auto last = layer_->device()->makeQueue()->commandBuffer();
  last->commit();
  last->wait();
}

}  // namespace wallpapers
