#include "Scene/Host/PointerInput.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zadaradud {

void PointerInput::move(double x, double y) {
  const auto moved = [](double to, float from) {
    return std::isfinite(to) ? static_cast<float>(std::clamp(to, 0.0, 1.0)) : from;
  };
  Position old = position_;
  while (!position_.compare_exchange_weak(old, {moved(x, old.x), moved(y, old.y)})) {
  }
}

bool PointerInput::press(std::int32_t button, bool down) {
  if (button < 0 || button >= 32) return false;
  const std::uint32_t bit = 1u << button;
  const std::lock_guard lock(mutex_);
  if (((buttons_.held & bit) != 0) == down) return false;
  buttons_.held ^= bit;
  (down ? buttons_.pressed : buttons_.released) |= bit;
  return true;
}

void PointerInput::setHeld(std::uint32_t mask) {
  const std::lock_guard lock(mutex_);
  buttons_.held = mask;
}

PointerInput::Buttons PointerInput::takeButtons() {
  const std::lock_guard lock(mutex_);
  return std::exchange(buttons_, {buttons_.held, 0, 0});
}

void PointerInput::forgetEdges() { takeButtons(); }

}  // namespace zadaradud
