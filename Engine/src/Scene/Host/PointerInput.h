#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

namespace zadaradud {

// Where the host puts the pointer, and where the render thread picks it up once per frame. Any thread.
class PointerInput {
 public:
  struct Buttons {
    std::uint32_t held = 0, pressed = 0, released = 0;  // the last two since they were taken last
  };

  struct Position {
    float x = 0.5f, y = 0.5f;  // in the unit square, from the top left
  };

  // A coordinate that is no number stays as it was.
  void move(double x, double y);
  // True when the button changed. There are 32 of them; others are ignored.
  bool press(std::int32_t button, bool down);
  void setHeld(std::uint32_t mask);
  void enter(bool inside) { inside_ = inside; }

  Position position() const { return position_; }
  bool inside() const { return inside_; }
  Buttons takeButtons();
  void forgetEdges();

 private:
  std::atomic<Position> position_{Position()};
  std::atomic<bool> inside_ = false;
  std::mutex mutex_;
  Buttons buttons_;
};

}  // namespace zadaradud
