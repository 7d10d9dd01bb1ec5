// The finished pictures of one layer: one is on show, others wait for their turn.
#pragma once
#include <deque>
#include <mutex>

#include "Platform/Gpu/Presentable.h"

namespace gpu {

// A drawable as the screen sees it.
class ShownPicture : public Presentable {
 public:
  virtual void shown(double seconds) = 0;
};

// Any thread.
class PictureQueue {
 public:
  ~PictureQueue();

  void add(Ref<ShownPicture>, double minimumSeconds);
  bool waiting() const;

  // A tick of the display. Shows the next picture once the one on show has had its time; answers whether it did.
  // Whoever once drew ahead would stay ahead for good, and all that is seen would follow the pointer late. So where
  // pictures have been waiting in vain for long, one is left out, or shown a tick early if no other waits behind it.
  bool tick(double now, double period);
  Ref<ShownPicture> onShow() const;

 private:
  struct Waiting {
    Ref<ShownPicture> picture;
    double minimumSeconds = 0;
    bool held = false;  // at a tick that could have shown it
  };
  Ref<ShownPicture> takeLateOne();

  mutable std::mutex mutex_;
  std::deque<Waiting> waiting_;
  Ref<ShownPicture> onShow_;
  double shownAt_ = 0;
  // So many in a row, up to now:
  int shownWithOneBehind_ = 0, shownAfterHold_ = 0;
};

}  // namespace gpu
