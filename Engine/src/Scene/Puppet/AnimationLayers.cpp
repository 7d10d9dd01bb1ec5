// The animation layers of a WPPuppetLayer: their clocks, weights and ends, and what scripts do to them.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

#include "Scene/Puppet/PuppetLayerState.h"

namespace zadaradud {
namespace {

using Layer = WPPuppetLayer::Layer;
using enum WPPuppet::AnimationMode;

constexpr double kShortestFade = 0x1p-23;

bool Fades(const Layer& layer) { return std::min(layer.blendTime, layer.played->length) > kShortestFade; }
double FadeTime(const Layer& layer) { return std::min(layer.blendTime, layer.played->length / 2); }
double FadedIn(const Layer& layer) { return Fades(layer) ? std::min(layer.EffectiveTime() / FadeTime(layer), 1.0) : 1; }

double WeightOf(const Layer& layer) {
  if (!layer.Shown()) return 0;
  const double weight = layer.blendIn ? layer.blend * FadedIn(layer) : layer.blend;
  if (!layer.blendOut || !Fades(layer)) return weight;
  return weight * std::min((layer.played->length - layer.EffectiveTime()) / FadeTime(layer), 1.0);
}

// A loop ends where it wraps, whichever way it plays; a mirror at both of its turns.
bool HasJustFinished(const Layer& layer) {
  if (!layer.played || layer.ended || !layer.playing) return false;
  const double length = layer.played->length;
  if (layer.played->mode == Single) return length > 0 && layer.time >= length;
  if (layer.played->mode == Mirror) return (length < layer.previousTime) != (length < layer.time);
  return layer.rate < 0 ? layer.time > layer.previousTime : layer.time < layer.previousTime;
}

void NoteEnds(PuppetLayerState& state) {
  constexpr std::size_t kMostUnheard = 96;
  for (Layer& layer : state.layers) {
    if (!HasJustFinished(layer)) continue;
    layer.ended = layer.removeWhenFinished;
    if (layer.ended || layer.played->mode == Single) layer.playing = false;
    if (state.finishedSerials.size() < kMostUnheard) state.finishedSerials.push_back(layer.serial);
  }
}

std::size_t PlaceAmong(const std::vector<Layer>& layers, const WPPuppetLayer::LayerPlacement& placement) {
  std::size_t place = layers.size();
  if (placement.autosort) {
    while (place > 0 && layers[place - 1].additive) --place;
    return place;
  }
  if (!placement.index || layers.empty()) return place;
  // An index never puts it above the top layer.
  const double index = *placement.index;
  return index >= 0 && index < static_cast<double>(place - 1) ? static_cast<std::size_t>(index) : place - 1;
}

std::optional<std::uint32_t> NumberOf(std::string_view digits) {
  std::uint32_t number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  return error == std::errc() && end == digits.data() + digits.size() ? std::optional(number) : std::nullopt;
}

template <class Value>
Value Get(const Layer* layer, Value WPPuppetLayer::AnimationLayer::*member) {
  return layer ? layer->*member : Value{};
}

template <class Value>
bool Set(WPPuppetLayer& puppet, int index, Value WPPuppetLayer::AnimationLayer::*member, Value value) {
  Layer* const layer = puppet.layerAt(index);
  if (layer && std::exchange(layer->*member, value) != value) puppet.invalidatePose();
  return layer != nullptr;
}

bool Seek(WPPuppetLayer& puppet, Layer& layer, double time) {
  layer.time = time;
  layer.FindFrames();
  puppet.invalidatePose();
  return true;
}

}  // namespace

double Layer::EffectiveTime() const {
  return played->mode == Mirror && time > played->length ? 2 * played->length - time : time;
}

void Layer::FindFrames() {
  if (!std::isfinite(time)) time = 0;
  if (played) std::tie(frame0, frame1, fraction) = played->getInterpolationInfo(&time);
}

Layer WPPuppetLayer::makeLayer(const AnimationLayer& wanted) {
  Layer layer{wanted};
  layer.serial = state_->nextSerial++;
  const auto found = std::ranges::find(puppet_->animations, wanted.animation, &WPPuppet::Animation::id);
  if (found != puppet_->animations.end()) layer.played = &*found;
  if (layer.played && layer.played->mode != Single) layer.blendOut = false;
  layer.FindFrames();
  return layer;
}

void WPPuppetLayer::updateInterpolation(double time) {
  State& state = *state_;
  double step = 0;
  if (std::isfinite(time) && (!state.clock || time > *state.clock)) {
    step = time - state.clock.value_or(time);
    state.clock = time;
  }
  for (Layer& layer : state.layers) {
    layer.previousWeight = WeightOf(layer);
    layer.previousTime = layer.time;
    if (layer.playing && step > 0) layer.time += step * layer.rate;
    layer.FindFrames();
  }
  updateWeights();
  NoteEnds(state);
}

void WPPuppetLayer::updateWeights() {
  for (Layer& layer : state_->layers) {
    layer.weight = WeightOf(layer);
    // What repeats fades in only the first time.
    if (layer.blendIn && layer.Shown() && layer.played->mode != Single && FadedIn(layer) >= 1) layer.blendIn = false;
  }
}

std::int32_t WPPuppetLayer::createLayer(const AnimationLayer& wanted, const LayerPlacement& placement,
                                        bool removeWhenFinished) {
  if (!state_ || std::ranges::count(puppet_->animations, wanted.animation, &WPPuppet::Animation::id) == 0) return -1;
  std::vector<Layer>& layers = state_->layers;
  const auto place = static_cast<std::int32_t>(PlaceAmong(layers, placement));
  layers.insert(layers.begin() + place, makeLayer(wanted))->removeWhenFinished = removeWhenFinished;
  updateWeights();
  invalidatePose();
  return place;
}

bool WPPuppetLayer::destroyLayer(int index) {
  const Layer* const layer = layerAt(index);
  if (!layer) return false;
  std::erase(state_->finishedSerials, layer->serial);
  state_->layers.erase(state_->layers.begin() + index);
  invalidatePose();
  return true;
}

bool WPPuppetLayer::destroyLayersNamed(std::string_view name) {
  bool any = false;
  for (int i = static_cast<int>(layerCount()) - 1; i >= 0; --i)
    if (state_->layers[i].name == name) any = destroyLayer(i);
  return any;
}

std::int32_t WPPuppetLayer::findLayer(std::string_view name, bool bySerial) const {
  constexpr std::uint32_t kLargestIndex = 4096;
  if (!state_) return -1;
  const std::vector<Layer>& layers = state_->layers;
  const auto serial = bySerial && name.starts_with('#') ? NumberOf(name.substr(1)) : std::nullopt;
  const auto found = std::ranges::find_if(layers, [&](const Layer& layer) {
    return bySerial ? serial == static_cast<std::uint32_t>(layer.serial) : layer.name == name;
  });
  if (found != layers.end()) return static_cast<std::int32_t>(found - layers.begin());
  const auto index = bySerial ? std::nullopt : NumberOf(name);
  return index && *index <= kLargestIndex && *index < layers.size() ? static_cast<std::int32_t>(*index) : -1;
}

std::size_t WPPuppetLayer::layerCount() const { return state_ ? state_->layers.size() : 0; }

Layer* WPPuppetLayer::layerAt(int index) const {
  return static_cast<std::size_t>(index) < layerCount() ? &state_->layers[index] : nullptr;
}

std::string WPPuppetLayer::layerName(int index) const { return Get(layerAt(index), &Layer::name); }
std::int32_t WPPuppetLayer::layerSerial(int index) const { return layerAt(index) ? layerAt(index)->serial : -1; }

std::optional<std::int32_t> WPPuppetLayer::animationIdNamed(std::string_view name) const {
  if (!puppet_) return std::nullopt;
  const auto found = std::ranges::find(puppet_->animations, name, &WPPuppet::Animation::name);
  return found != puppet_->animations.end() ? std::optional(found->id) : std::nullopt;
}

std::vector<WPPuppetLayer::FinishedLayer> WPPuppetLayer::takeFinishedLayers() {
  std::vector<FinishedLayer> finished;
  if (!state_) return finished;
  for (const std::int32_t serial : state_->finishedSerials) {
    const auto layer = std::ranges::find(state_->layers, serial, &Layer::serial);
    finished.push_back({serial, layer != state_->layers.end() && layer->ended});
  }
  state_->finishedSerials.clear();
  return finished;
}

void WPPuppetLayer::removeEndedLayers() {
  if (state_ && std::erase_if(state_->layers, [](const Layer& layer) { return layer.ended; }) != 0) invalidatePose();
}

bool WPPuppetLayer::play(int index) {
  Layer* const layer = layerAt(index);
  if (!layer) return false;
  const bool over =
      !layer->playing && layer->played && layer->played->mode == Single && layer->time >= layer->played->length;
  layer->playing = true;
  return Seek(*this, *layer, over ? 0 : layer->time);
}

bool WPPuppetLayer::pause(int index) { return Set(*this, index, &Layer::playing, false); }
bool WPPuppetLayer::stop(int index) { return pause(index) && Seek(*this, *layerAt(index), 0); }
bool WPPuppetLayer::isPlaying(int index) const { return Get(layerAt(index), &Layer::playing); }

double WPPuppetLayer::frame(int index) const {
  const Layer* const layer = layerAt(index);
  return layer && layer->played && layer->played->frameTime > 0 ? layer->time / layer->played->frameTime : 0;
}

bool WPPuppetLayer::setFrame(int index, double frame) {
  Layer* const layer = layerAt(index);
  if (!layer || !layer->played || !std::isfinite(frame)) return false;
  return Seek(*this, *layer, layer->played->frameTime * std::max(0.0, std::min(frame, frameCount(index))));
}

double WPPuppetLayer::frameCount(int index) const {
  const Layer* const layer = layerAt(index);
  return layer && layer->played ? layer->played->frameCount : 0;
}

double WPPuppetLayer::fps(int index) const {
  const Layer* const layer = layerAt(index);
  return layer && layer->played ? layer->played->fps : 0;
}

double WPPuppetLayer::rate(int index) const { return Get(layerAt(index), &Layer::rate); }
double WPPuppetLayer::blend(int index) const { return Get(layerAt(index), &Layer::blend); }
bool WPPuppetLayer::visible(int index) const { return Get(layerAt(index), &Layer::visible); }
bool WPPuppetLayer::additive(int index) const { return Get(layerAt(index), &Layer::additive); }
bool WPPuppetLayer::blendIn(int index) const { return Get(layerAt(index), &Layer::blendIn); }
bool WPPuppetLayer::blendOut(int index) const { return Get(layerAt(index), &Layer::blendOut); }
double WPPuppetLayer::blendTime(int index) const { return Get(layerAt(index), &Layer::blendTime); }

bool WPPuppetLayer::setRate(int index, double rate) {
  return std::isfinite(rate) && Set(*this, index, &Layer::rate, rate);
}
bool WPPuppetLayer::setBlend(int index, double blend) {
  return std::isfinite(blend) && Set(*this, index, &Layer::blend, blend);
}
bool WPPuppetLayer::setVisible(int index, bool visible) { return Set(*this, index, &Layer::visible, visible); }
bool WPPuppetLayer::setAdditive(int index, bool additive) { return Set(*this, index, &Layer::additive, additive); }
bool WPPuppetLayer::setBlendIn(int index, bool on) { return Set(*this, index, &Layer::blendIn, on); }
bool WPPuppetLayer::setBlendOut(int index, bool on) { return Set(*this, index, &Layer::blendOut, on); }
bool WPPuppetLayer::setBlendTime(int index, double seconds) {
  return seconds >= 0 && std::isfinite(seconds) && Set(*this, index, &Layer::blendTime, seconds);
}

}  // namespace zadaradud
