#include "Scene/Parse/wpscene/ParticleRender.h"

#include <algorithm>
#include <cmath>

#include "Scene/Parse/wpscene/SettingView.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Json.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

float Whole(float number, float least, float most) {
  return std::isfinite(number) ? std::clamp(std::trunc(number), least, most) : least;
}

void Normalise(std::array<float, 3>& axis) {
  const float length = std::hypot(axis[0], axis[1], axis[2]);
  if (length == 0) {
    axis = {0, 1, 0};
  } else {
    for (float& component : axis) component /= length;
  }
}

void ReadRope(const json& object, ParticleRender& rope) {
  GetJsonValue(object, "subdivision", rope.subdivision);
  rope.subdivision = Whole(rope.subdivision, 0, 32);
  if (!rope.IsTrail()) return;
  GetJsonValue(object, "fadealpha", rope.fadealpha);
  GetJsonValue(object, "fadesize", rope.fadesize);
  GetJsonValue(object, "segments", rope.segments);
  rope.segments = Whole(rope.segments, 2, 32);
  rope.length = std::isfinite(rope.length) ? std::max(rope.length, 0.001f) : 0.001f;
}

}  // namespace

void ParticleRender::FromJson(const json& object) {
  *this = {};
  GetJsonValue(object, "name", name);
  if (Member(object, "orientation") == "upright") orientation = 2;
  if (Member(object, "orientation") == "fixed") orientation = 3;
  GetJsonValue(object, "axis", axis);
  Normalise(axis);
  unsigned allFlags = 0;
  GetJsonValue(object, "flags", allFlags);
  flags = static_cast<std::uint8_t>(allFlags);

  if (IsRope() && IsTrail()) {
    length = 1;
    subdivision = 1;
  } else if (IsRope()) {
    uvsmoothing = true;
  }
  GetJsonValue(object, "length", length);
  GetJsonValue(object, "maxlength", maxlength);
  GetJsonValue(object, "minlength", minlength);
  if (IsRope()) ReadRope(object, *this);

  KeepSetting(object, "uvscale", uvscaleSetting);
  KeepSetting(object, "uvscrolling", uvscrollingSetting);
  KeepSetting(object, "uvsmoothing", uvsmoothingSetting);
  GetJsonValue(object, "uvscale", uvscale);
  if (!std::isfinite(uvscale) || uvscale <= 0) uvscale = 1;
  SettingView(uvscrollingSetting).ReadFlag(uvscrolling);
  SettingView(uvsmoothingSetting).ReadFlag(uvsmoothing);
  if (IsTrail() || uvscrolling) uvsmoothing = false;
}

}  // namespace zadaradud::wpscene
