#include "Runtime/Camera/GlobalCameraPath.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <nlohmann/json.hpp>
#include <optional>
#include <utility>

#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud {

using nlohmann::json;

namespace {

bool IsDisabled(const json& object) { return object.value("disabled", json()) == json(true); }

std::optional<double> Number(const json& object, const char* key) {
  const auto number = object.find(key);
  return number != object.end() && number->is_number() ? std::optional(number->get<double>()) : std::nullopt;
}

// False for one that is there and is no vector.
bool ReadVector(const json& object, const char* key, Vector3d& out) {
  std::array<float, 3> read{};
  const auto value = object.find(key);
  if (value != object.end() && !wpscene::ReadStrictVec(*value, read)) return false;
  out = {read[0], read[1], read[2]};
  return linalg::AllFinite(out);
}

std::optional<GlobalCameraKey> ReadKey(const json& item, double evenTimestamp) {
  if (!item.is_object() || IsDisabled(item)) return std::nullopt;
  GlobalCameraKey key;
  GlobalCameraPose& pose = key.pose;
  if (!ReadVector(item, "eye", pose.eye) || !ReadVector(item, "center", pose.center) ||
      !ReadVector(item, "up", pose.up))
    return std::nullopt;
  key.timestamp = static_cast<float>(Number(item, "timestamp").value_or(evenTimestamp));
  pose.zoom = Number(item, "zoom").value_or(1);
  if (!std::isfinite(key.timestamp) || !std::isfinite(pose.zoom) || pose.zoom <= 0) return std::nullopt;
  return key;
}

std::optional<GlobalCameraPath> ReadPath(const json& item) {
  if (!item.is_object() || IsDisabled(item)) return std::nullopt;
  GlobalCameraPath path;
  path.duration = static_cast<float>(Number(item, "duration").value_or(0));
  const auto transforms = item.find("transforms");
  if (!std::isfinite(path.duration) || path.duration <= 0 || transforms == item.end() || !transforms->is_array())
    return std::nullopt;

  const std::size_t count = transforms->size();
  for (std::size_t i = 0; i < count; ++i) {
    const double even = count < 2 ? 0 : static_cast<double>(path.duration) * i / (count - 1);
    const std::optional<GlobalCameraKey> key = ReadKey((*transforms)[i], even);
    if (key && (path.keys.empty() || key->timestamp > path.keys.back().timestamp)) path.keys.push_back(*key);
  }
  return path.keys.empty() ? std::nullopt : std::optional(std::move(path));
}

}  // namespace

std::vector<GlobalCameraPath> ParseGlobalCameraPaths(const json& document) {
  std::vector<GlobalCameraPath> paths;
  const auto list = document.is_object() ? document.find("paths") : document.end();
  if (list == document.end() || !list->is_array()) return paths;
  for (const json& item : *list)
    if (std::optional<GlobalCameraPath> path = ReadPath(item)) paths.push_back(std::move(*path));
  return paths;
}

GlobalCameraPose GlobalCameraPlayback::Sample() const {
  if (paths_.empty()) return {};
  const std::vector<GlobalCameraKey>& keys = paths_[path_].keys;
  const GlobalCameraKey& from = keys[key_];
  if (time_ < from.timestamp || key_ + 1 == keys.size()) return from.pose;

  const GlobalCameraKey& to = keys[key_ + 1];
  const double u = std::clamp((time_ - from.timestamp) / (to.timestamp - from.timestamp), 0.0, 1.0);
  const double eased = 0.5 * u + 1.5 * u * u - u * u * u;
  const auto between = [eased](const auto& a, const auto& b) { return a + (b - a) * eased; };
  return {between(from.pose.eye, to.pose.eye), between(from.pose.center, to.pose.center),
          between(from.pose.up, to.pose.up), between(from.pose.zoom, to.pose.zoom)};
}

void GlobalCameraPlayback::Advance(double dt) {
  if (paths_.empty() || !std::isfinite(dt) || dt <= 0) return;
  const auto& [duration, keys] = paths_[path_];
  time_ += dt;
  // Keys may lie closer together than frames do.
  while (key_ + 1 < keys.size() && time_ > keys[key_ + 1].timestamp) {
    if (keys[key_ + 1].timestamp >= duration) return StartNextPath();
    ++key_;
  }
  if (key_ + 1 == keys.size() && time_ > duration) StartNextPath();
}

void GlobalCameraPlayback::StartNextPath() {
  path_ = (path_ + 1) % paths_.size();
  key_ = 0;
  time_ = 0;
}

double GlobalCameraPlayback::FadeAlpha() const {
  if (paths_.empty()) return 0;
  const double toNearestEnd = std::min(time_, paths_[path_].duration - time_);
  return std::clamp(1 - 2 * toNearestEnd, 0.0, 1.0);
}

}  // namespace zadaradud
