#include "Platform/Gpu/PictureQueue.h"

#include <utility>

namespace gpu {

PictureQueue::~PictureQueue() {
  for (const Waiting& each : waiting_) each.picture->neverShown();
}

void PictureQueue::add(Ref<ShownPicture> picture, double minimumSeconds) {
  std::lock_guard lock(mutex_);
  waiting_.push_back({std::move(picture), minimumSeconds});
}

bool PictureQueue::waiting() const {
  std::lock_guard lock(mutex_);
  return !waiting_.empty();
}

bool PictureQueue::tick(double now, double period) {
  Ref<ShownPicture> next, last;
  {
    std::lock_guard lock(mutex_);
    // A tenth of a tick makes up for times that were rounded.
    if (waiting_.empty() || (onShow_ && now - shownAt_ < waiting_.front().minimumSeconds - period / 10)) return false;
    next = std::move(waiting_.front().picture);
    waiting_.pop_front();
    last = std::exchange(onShow_, next);
    shownAt_ = now;
  }
  next->shown(now);
  return true;
}

Ref<ShownPicture> PictureQueue::onShow() const {
  std::lock_guard lock(mutex_);
  return onShow_;
}

}  // namespace gpu
