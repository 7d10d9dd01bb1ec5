#include "Runtime/Settings/SettingClocks.h"

#include <algorithm>
#include <utility>

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Settings/KeyframedValue.h"
#include "Runtime/Settings/LiveValues.h"

namespace zadaradud {
namespace {

constexpr char kSettingClock[] = "<lock:";  // and a number, in place of a layer's name

}  // namespace

SettingClocks::Playback SettingClocks::RegisterScalarAnimation(std::string_view name, ScalarAnimation curve) {
  if (!curve.name.empty()) {
    for (const NamedPlayback& named : scalarAnimations_)
      if (named.name == name && named.playback->animation.name == curve.name) return named.playback;
  }
  auto playback = std::make_shared<ScalarAnimationPlayback>(std::move(curve));
  scalarAnimations_.push_back({std::string(name), playback, context_.values->owner()});
  return playback;
}

SettingClocks::Playback SettingClocks::RegisterSettingClock(ScalarAnimation curve) {
  if (!context_.scriptEngine()) return nullptr;
  return RegisterScalarAnimation(kSettingClock + std::to_string(NextKeyNumber()), std::move(curve));
}

std::string SettingClocks::RegisterSettingAnimation(Playback playback) {
  if (!playback) return {};
  std::string key = "setting:" + std::to_string(NextKeyNumber());
  settingAnimations_.emplace(key, NamedPlayback{key, std::move(playback), context_.values->owner()});
  return key;
}

ScalarAnimationPlayback* SettingClocks::FindSettingAnimation(std::string_view key) const {
  const NamedPlayback* named = Find(settingAnimations_, key);
  return named ? named->playback.get() : nullptr;
}

ScalarAnimationPlayback* SettingClocks::FindScalarAnimation(std::string_view layer, std::string_view name) const {
  for (const NamedPlayback& named : scalarAnimations_)
    if (named.name == layer && named.playback->animation.name == name) return named.playback.get();
  return nullptr;
}

ScalarAnimationPlayback* SettingClocks::FindAnimationByName(std::string_view name) const {
  if (name.empty()) return nullptr;
  for (const NamedPlayback& named : scalarAnimations_)
    if (named.playback->animation.name == name) return named.playback.get();
  return nullptr;
}

void SettingClocks::AdvanceClocks(double dt) {
  for (const NamedPlayback& named : scalarAnimations_) named.playback->Advance(dt);
}

void SettingClocks::ApplyKeyframes() {
  for (KeyframedValue* const value : keyframedValues_) value->FollowClock();
}

bool SettingClocks::AnyRuns() const {
  // Only a script reads the clock of a setting, and one that runs keeps the frames coming by itself.
  return std::ranges::any_of(scalarAnimations_, [](const NamedPlayback& named) {
    return Runs(*named.playback) && !named.name.starts_with(kSettingClock);
  });
}

bool SettingClocks::Runs(const ScalarAnimationPlayback& playback) {
  return playback.playing && playback.rate != 0 && playback.animation.fps > 0;
}

void SettingClocks::DispatchPendingAnimationEvents() {
  struct Event {
    std::string layer;
    ScalarAnimationEvent passed;
  };
  std::vector<Event> events;  // scripts may register further animations meanwhile
  for (const NamedPlayback& named : scalarAnimations_) {
    for (ScalarAnimationEvent& event : named.playback->pendingEvents) events.push_back({named.name, std::move(event)});
    named.playback->pendingEvents.clear();
  }

  for (const Event& event : events)
    context_.scripts->TellOfAnimation(event.layer, event.passed.name, event.passed.frame);
}

void SettingClocks::ForgetAnimations(std::string_view layer, std::uint64_t owner) {
  const auto goes = [&](const NamedPlayback& named) {
    return named.name == layer || (owner != LiveValues::kScene && named.owner == owner);
  };
  std::erase_if(scalarAnimations_, goes);
  std::erase_if(settingAnimations_, [&](const auto& setting) { return goes(setting.second); });
}

void SettingClocks::TrimAnimations(std::size_t count) {
  if (scalarAnimations_.size() > count)
    scalarAnimations_.erase(scalarAnimations_.begin() + count, scalarAnimations_.end());
}

}  // namespace zadaradud
