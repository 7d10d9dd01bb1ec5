#pragma once

#include <cstdint>
#include <mutex>

namespace zadaradud {

// Where the host puts the pointer, and where the render thread picks it up once per frame. Any thread.
class PointerInput {
 public:
  struct State {
    float x = 0.5f, y = 0.5f;  // in the unit square, from the top left
    bool inside = false;
    std::uint32_t held = 0, pressed = 0, released = 0;  // buttons; the last two since they were taken last
  };

  // A coordinate that is no number stays as it was.
  void move(double x, double y);
  // True when the button changed. There are 32 of them; others are ignored.
  bool press(std::int32_t button, bool down);
  void setHeld(std::uint32_t mask);
  void enter(bool inside);

  // All at once, so that nothing happens at a place that the pointer had left before.
  State take();
  void forgetEdges() { take(); }

 private:
  std::mutex mutex_;
  State state_;
};

}  // namespace zadaradud
