#include "Scene/Host/PointerInput.h"

#include <algorithm>
#include <cmath>

namespace zadaradud {

void PointerInput::move(double x, double y) {
  const std::lock_guard lock(mutex_);
  if (std::isfinite(x)) state_.x = static_cast<float>(std::clamp(x, 0.0, 1.0));
  if (std::isfinite(y)) state_.y = static_cast<float>(std::clamp(y, 0.0, 1.0));
}

bool PointerInput::press(std::int32_t button, bool down) {
  if (button < 0 || button >= 32) return false;
  const std::uint32_t bit = 1u << button;
  const std::lock_guard lock(mutex_);
  if (((state_.held & bit) != 0) == down) return false;
  state_.held ^= bit;
  (down ? state_.pressed : state_.released) |= bit;
  return true;
}

void PointerInput::setHeld(std::uint32_t mask) {
  const std::lock_guard lock(mutex_);
  state_.held = mask;
}

void PointerInput::enter(bool inside) {
  const std::lock_guard lock(mutex_);
  state_.inside = inside;
}

PointerInput::State PointerInput::take() {
  const std::lock_guard lock(mutex_);
  const State state = state_;
  state_.pressed = state_.released = 0;
  return state;
}

}  // namespace zadaradud
