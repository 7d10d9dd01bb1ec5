#include "Scene/SpriteAnimation.h"

#include <cmath>

namespace zadaradud {
namespace {

bool IsTime(double seconds) { return seconds > 0 && std::isfinite(seconds); }

void Advance(SpriteAnimation::Playhead& head, const SpriteAnimation& sheet, double step) {
  if (!IsTime(step)) return;
  if (step <= head.timeLeft) {
    head.timeLeft -= step;
    return;
  }
  const auto count = static_cast<std::int64_t>(sheet.frames.size());
  double beyond = step - head.timeLeft;
  if (!(sheet.totalDuration > 0)) {
    head = {(head.frame + 1) % count, 0};
    return;
  }
  if (sheet.totalDuration < beyond) beyond = std::fmod(beyond, sheet.totalDuration);
  for (std::int64_t i = 0; i < count && beyond > 0; ++i) {
    head.frame = (head.frame + 1) % count;
    const double duration = sheet.frames[static_cast<std::size_t>(head.frame)].frameTime;
    if (IsTime(duration)) beyond -= duration;
  }
  head.timeLeft = -beyond;
}

}  // namespace

SpriteFrame SpriteAnimation::Present(double sceneStep, bool scriptControlled, double ownStep) {
  if (frames.empty()) return {.aspect = 0};
  Advance(sceneClock, *this, sceneStep);
  if (scriptControlled)
    Advance(ownClock, *this, ownStep);
  else
    ownClock = sceneClock;
  return frames[static_cast<std::size_t>(ownClock.frame)];
}

}  // namespace zadaradud
