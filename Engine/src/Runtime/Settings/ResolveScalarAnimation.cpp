#include <algorithm>
#include <nlohmann/json.hpp>

#include "Runtime/Settings/ScalarAnimation.h"
#include "Runtime/Settings/SettingReaders.h"

namespace zadaradud {

using nlohmann::json;

namespace {

// Null when the object has no such member, or one of another kind.
const json* Member(const json& object, const char* key, json::value_t kind) {
  const auto member = object.find(key);
  return member != object.end() && member->type() == kind ? &*member : nullptr;
}

bool ReadFlag(const json& object, const char* key) {
  const auto flag = object.find(key);
  return flag != object.end() && parse_bool(*flag);
}

ScalarAnimationKeyframe::Handle ReadHandle(const json& keyframe, const char* key) {
  const json* handle = Member(keyframe, key, json::value_t::object);
  if (!handle) return {};
  return {LenientDouble(*handle, "x"), LenientDouble(*handle, "y"), ReadFlag(*handle, "enabled")};
}

std::vector<ScalarAnimationKeyframe> ReadKeyframes(const json& lane) {
  std::vector<ScalarAnimationKeyframe> keyframes;
  for (const json& item : lane) {
    if (!item.is_object() || !item.contains("frame") || !item.contains("value")) continue;
    keyframes.push_back({.frame = LenientDouble(item, "frame"),
                         .value = NumberOf(item["value"]),
                         .back = ReadHandle(item, "back"),
                         .front = ReadHandle(item, "front")});
  }
  std::ranges::stable_sort(keyframes, {}, &ScalarAnimationKeyframe::frame);
  return keyframes;
}

std::vector<ScalarAnimationEvent> ReadEvents(const json& options) {
  std::vector<ScalarAnimationEvent> events;
  const json* list = Member(options, "events", json::value_t::array);
  if (!list) return events;
  for (const json& item : *list) {
    if (const json* name = Member(item, "name", json::value_t::string))
      events.push_back({LenientDouble(item, "frame"), name->get<std::string>()});
  }
  std::ranges::stable_sort(events, {}, &ScalarAnimationEvent::frame);
  return events;
}

ScalarAnimationMode ReadMode(const json& options) {
  const auto mode = options.find("mode");
  if (mode == options.end()) return ScalarAnimationMode::Single;
  if (*mode == "loop") return ScalarAnimationMode::Loop;
  if (*mode == "mirror") return ScalarAnimationMode::Mirror;
  return ScalarAnimationMode::Single;
}

// Makes a curve end as it begins, in value and in direction.
void CloseCurveAtLoopLength(ScalarAnimation& curve) {
  std::vector<ScalarAnimationKeyframe>& keyframes = curve.keyframes;
  if (!(curve.length > 0) || keyframes.size() < 2) return;
  while (keyframes.back().frame > curve.length) {
    keyframes.pop_back();
    if (keyframes.size() < 2) return;
  }
  if (keyframes.back().frame != curve.length) keyframes.push_back({.frame = curve.length});

  const ScalarAnimationKeyframe& first = keyframes.front();
  keyframes.back().value = first.value;
  keyframes.back().back = {-first.front.x, -first.front.y, first.front.enabled};
}

}  // namespace

std::optional<ScalarAnimation> ResolveScalarAnimation(const json& setting, std::size_t lane) {
  constexpr const char* lanes[] = {"c0", "c1", "c2", "c3"};
  if (lane >= std::size(lanes)) return std::nullopt;
  const json* animation = Member(setting, "animation", json::value_t::object);
  const json* options = animation ? Member(*animation, "options", json::value_t::object) : nullptr;
  const json* items = options ? Member(*animation, lanes[lane], json::value_t::array) : nullptr;
  if (!items) return std::nullopt;

  ScalarAnimation curve;
  curve.keyframes = ReadKeyframes(*items);
  if (curve.keyframes.empty()) return std::nullopt;
  curve.baseValue = read_lane(setting, lane);
  curve.fps = LenientDouble(*options, "fps");
  curve.length = LenientDouble(*options, "length");
  curve.mode = ReadMode(*options);
  if (const json* name = Member(*options, "name", json::value_t::string)) curve.name = name->get<std::string>();
  curve.startPaused = ReadFlag(*options, "startpaused");
  curve.events = ReadEvents(*options);
  if (ReadFlag(*options, "wraploop")) CloseCurveAtLoopLength(curve);
  return curve;
}

}  // namespace zadaradud
