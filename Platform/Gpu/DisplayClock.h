// The pace of a display: a thread that wakes at every refresh while some layer has a new picture, and sleeps while none
// has.
#pragma once
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "Platform/Gpu/PictureQueue.h"

namespace gpu {

// Puts a picture on real glass.
class Painter {
 public:
  virtual ~Painter() = default;
  virtual void paint(const Ref<Texture>&) = 0;  // on the clock's thread
};

class DisplayClock {
 public:
  explicit DisplayClock(double refreshHz, std::unique_ptr<Painter> = nullptr);
  ~DisplayClock();  // also from a handler that the clock's own thread calls

  void setRefresh(double hz);
  void add(std::weak_ptr<PictureQueue>);
  void wake();     // a queue has a new picture
  void repaint();  // the glass has lost the pictures on show

 private:
  struct State;
  static void run(State&);

  const std::shared_ptr<State> state_;
  std::thread thread_;
};

}  // namespace gpu
