#include "Scene/MetalRender/Surface/MetalDisplayOutput.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <optional>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Dispatch/NotificationCentre.h"

namespace zadaradud::metal {
namespace {

constexpr gpu::LayerOutput kStandardRange{gpu::Format::BGRA8_sRGB, gpu::ColorSpace::sRGB, false};
constexpr gpu::LayerOutput kExtendedRange{gpu::Format::RGBA16F, gpu::ColorSpace::ExtendedLinearSRGB, true};

std::atomic<std::uint64_t> gDisplayOwnerGeneration{1};

// Hangs on a layer, and tells who may change it.
struct ZVSceneDisplayLease {
  gpu::LayerOutput original;
  std::uint64_t generation = 0;
  bool ownsSurface = true;  // the layer was not put back yet
};

struct alignas(8) OutputState {
  float headroom = 1;
  std::uint32_t extended = 0;
  bool operator==(const OutputState&) const = default;
};

}  // namespace

struct MetalDisplayOutput::State : std::enable_shared_from_this<State> {
  // These run on the main thread.
  void Apply() {
    const auto layer = weakLayer.lock();
    if (!active || !layer || !takeLease(*layer)) return;
    OutputState now;
    if (requestedExtended == 1) {
      Observe();
      now = whatTheDisplayOffers();
    } else {
      screenObserver.reset();
    }
    const gpu::LayerOutput& wanted = now.extended ? kExtendedRange : kStandardRange;
    const bool layerChanges = layer->output() != wanted;
    if (layerChanges) layer->setOutput(wanted);
    if ((outputState.exchange(now) != now || layerChanges) && displayChanged) displayChanged();
  }

  void Restore() {
    screenObserver.reset();
    const auto layer = weakLayer.lock();
    if (layer && lease && layer->lease == lease) {
      layer->setOutput(lease->original);
      lease->ownsSurface = false;
    }
    lease = nullptr;
  }

  bool takeLease(gpu::Layer& layer) {
    if (lease) return layer.lease == lease;
    const auto other = std::static_pointer_cast<ZVSceneDisplayLease>(layer.lease);
    if (other && other->generation > generation) return false;
    const gpu::LayerOutput original = other && other->ownsSurface ? other->original : layer.output();
    layer.lease = lease = std::make_shared<ZVSceneDisplayLease>(ZVSceneDisplayLease{original, generation});
    return true;
  }

  void Observe() {
    if (screenObserver) return;
    screenObserver = dispatch::notificationCentre().observe(std::string(gpu::kScreenParametersChanged), nullptr,
                                                            [weak = weak_from_this()](const dispatch::Notification&) {
                                                              if (const auto state = weak.lock()) state->Apply();
                                                            });
  }

  OutputState whatTheDisplayOffers() const {
    MetalDisplayCharacteristics display;
    const std::uint32_t id = displayId;
    if (characteristics) {
      display = characteristics(id);
    } else if (const auto screen = id ? gpu::screen(id) : nullptr) {
      const gpu::DisplayInfo info = screen->info();
      display = {info.headroom, info.potentialHeadroom};
    }
    if (!std::isfinite(display.potentialHeadroom) || display.potentialHeadroom <= 1) return {};
    return {std::isfinite(display.headroom) ? std::clamp(display.headroom, 1.0f, display.potentialHeadroom) : 1, 1};
  }

  std::weak_ptr<gpu::Layer> weakLayer;
  Characteristics characteristics;
  std::function<void()> displayChanged;
  const std::uint64_t generation = gDisplayOwnerGeneration++;

  std::atomic<std::uint32_t> displayId{0};
  std::atomic<int> requestedExtended{-1};  // until the first request
  std::atomic<bool> active{true};
  std::atomic<OutputState> outputState;

  // The main thread's own.
  std::shared_ptr<ZVSceneDisplayLease> lease;
  std::optional<dispatch::NotificationCentre::Observation> screenObserver;
};

MetalDisplayOutput::MetalDisplayOutput(const gpu::Ref<gpu::Layer>& layer, Characteristics characteristics,
                                       std::function<void()> displayChanged, std::uint32_t displayId)
    : state_(std::make_shared<State>()) {
  state_->weakLayer = layer;
  state_->characteristics = std::move(characteristics);
  state_->displayChanged = std::move(displayChanged);
  state_->displayId = displayId;
}

MetalDisplayOutput::~MetalDisplayOutput() {
  state_->active = false;
  dispatch::mainQueue().runOrPost([state = state_] { state->Restore(); });
}

void MetalDisplayOutput::Request(bool extended) {
  if (state_->requestedExtended.exchange(extended) != int{extended}) applyOnMain();
}

void MetalDisplayOutput::SetDisplayId(std::uint32_t displayId) {
  if (state_->displayId.exchange(displayId) != displayId) applyOnMain();
}

void MetalDisplayOutput::applyOnMain() {
  dispatch::mainQueue().runOrPost([state = state_] { state->Apply(); });
}

float MetalDisplayOutput::Headroom() const { return state_->outputState.load().headroom; }
bool MetalDisplayOutput::Extended() const { return state_->outputState.load().extended != 0; }

}  // namespace zadaradud::metal
