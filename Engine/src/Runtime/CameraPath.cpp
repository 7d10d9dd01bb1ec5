#include "Runtime/CameraPath.h"

#include <cmath>
#include <nlohmann/json.hpp>
#include <utility>

#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Utils/Log.h"
#include "Utils/Random.h"

namespace zadaradud {

using nlohmann::json;

namespace {

double PositiveNumber(const json& options, const char* key) {
  const auto number = options.find(key);
  if (number == options.end() || !number->is_number()) return 0;
  const double value = number->get<double>();
  return std::isfinite(value) && value > 0 ? value : 0;
}

// The lanes as an animated setting has them. They have no options of their own: they run once over the whole path.
json AsSetting(json lanes, const json& path) {
  lanes["options"] = path["options"];
  lanes["options"]["mode"] = "single";
  return {{"animation", std::move(lanes)}};
}

bool ReadCurves(const json& path, const char* key, std::array<ScalarAnimation, 3>& curves) {
  const auto lanes = path.find(key);
  if (lanes == path.end() || !lanes->is_object()) return false;
  const json setting = AsSetting(*lanes, path);
  for (std::size_t lane = 0; lane < curves.size(); ++lane) {
    std::optional<ScalarAnimation> curve = ResolveScalarAnimation(setting, lane);
    if (!curve) return false;
    curves[lane] = std::move(*curve);
  }
  return true;
}

std::optional<CameraPath> ReadPath(const json& item) {
  if (!item.is_object() || item.value("visible", json(true)) != json(true)) return std::nullopt;
  const auto options = item.find("options");
  if (options == item.end() || !options->is_object()) return std::nullopt;
  CameraPath path;
  const double fps = PositiveNumber(*options, "fps");
  path.duration = fps > 0 ? PositiveNumber(*options, "length") / fps : 0;
  if (!std::isfinite(path.duration) || !(path.duration > 0)) return std::nullopt;
  path.loop = options->value("mode", json()) == "loop";

  if (!ReadCurves(item, "eye", path.eye) || !ReadCurves(item, "center", path.center) ||
      !ReadCurves(item, "up", path.up)) {
    ZLOG_ERROR("incomplete camera path");
    return std::nullopt;
  }
  const auto fov = item.find("fov");
  if (fov != item.end() && fov->is_array()) path.fov = ResolveScalarAnimation(AsSetting({{"c0", *fov}}, item), 0);
  return path;
}

Vector3d At(const std::array<ScalarAnimation, 3>& curves, double time) {
  return {curves[0].Evaluate(time), curves[1].Evaluate(time), curves[2].Evaluate(time)};
}

}  // namespace

std::vector<CameraPath> ParseCameraPaths(const json& document) {
  std::vector<CameraPath> paths;
  const auto list = document.is_object() ? document.find("paths") : document.end();
  if (list == document.end() || !list->is_array()) return paths;
  for (const json& item : *list)
    if (std::optional<CameraPath> path = ReadPath(item)) paths.push_back(std::move(*path));
  return paths;
}

CameraPathPlayback::CameraPathPlayback(std::vector<CameraPath> paths, std::string_view mode)
    : paths_(std::move(paths)), random_(mode == "random") {
  if (random_ && !paths_.empty())
    index_ = static_cast<std::size_t>(Random::pick(0, static_cast<int>(paths_.size()) - 1));
}

void CameraPathPlayback::Advance(double dt) {
  if (paths_.empty() || !std::isfinite(dt) || dt <= 0) return;
  constexpr int mostChanges = 64;  // paths may be shorter than any frame
  time_ += dt;
  for (int changes = 0; time_ >= paths_[index_].duration; ++changes) {
    const CameraPath& path = paths_[index_];
    if (path.loop || paths_.size() == 1 || changes == mostChanges) {
      time_ = std::fmod(time_, path.duration);
      return;
    }
    time_ -= path.duration;
    const int step = random_ ? Random::pick(1, static_cast<int>(paths_.size()) - 1) : 1;
    index_ = (index_ + static_cast<std::size_t>(step)) % paths_.size();
  }
}

void CameraPathPlayback::Apply(SceneNode& node, SceneCamera& camera) const {
  if (paths_.empty()) return;
  const CameraPath& path = paths_[index_];
  const Vector3d eye = At(path.eye, time_), center = At(path.center, time_), up = At(path.up, time_);
  if (!linalg::AllFinite(eye) || !linalg::AllFinite(center) || !linalg::AllFinite(up)) return;

  constexpr double nothing = 1e-12;
  if (linalg::SquaredNorm(eye - center) < nothing) return;
  const Vector3d back = linalg::Normalized(eye - center);
  const Vector3d side = linalg::Cross(up, back);
  if (linalg::SquaredNorm(side) < nothing) return;
  Matrix3d axes;
  axes.SetColumn(0, linalg::Normalized(side));
  axes.SetColumn(1, linalg::Cross(back, axes.Column(0)));
  axes.SetColumn(2, back);
  const Vector3d angles = linalg::EulerAngles(axes, 2, 1, 0);

  node.SetTranslate(eye.Cast<float>());
  node.SetRotation(Vector3d{angles[2], angles[1], angles[0]}.Cast<float>());
  const float fov = path.fov ? path.fov->Evaluate(time_) : 0;
  if (fov > 0 && fov < 180) camera.projection.fov = fov;
}

}  // namespace zadaradud
