#include "Platform/Gpu/PictureQueue.h"

#include <utility>

namespace gpu {
namespace {

constexpr int kLong = 30;  // pictures; a shorter wait only evens out frames that take longer than others

}  // namespace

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
  Ref<ShownPicture> next, last, late;
  {
    std::lock_guard lock(mutex_);
    if (waiting_.empty()) return false;
    // A tenth of a tick makes up for times that were rounded.
    const bool early = onShow_ && now - shownAt_ < waiting_.front().minimumSeconds - period / 10;
    if (early && (shownAfterHold_ < kLong || waiting_.size() > 1)) {
      waiting_.front().held = true;
      return false;
    }
    shownAfterHold_ = waiting_.front().held && !early ? shownAfterHold_ + 1 : 0;
    late = takeLateOne();
    next = std::move(waiting_.front().picture);
    waiting_.pop_front();
    last = std::exchange(onShow_, next);
    shownAt_ = now;
  }
  if (late) late->neverShown();
  next->shown(now);
  return true;
}

Ref<ShownPicture> PictureQueue::takeLateOne() {
  if (waiting_.size() < 2) shownWithOneBehind_ = 0;
  if (waiting_.size() < 2 || ++shownWithOneBehind_ <= kLong) return nullptr;
  shownWithOneBehind_ = shownAfterHold_ = 0;
  Ref<ShownPicture> late = std::move(waiting_.front().picture);
  waiting_.pop_front();
  return late;
}

Ref<ShownPicture> PictureQueue::onShow() const {
  std::lock_guard lock(mutex_);
  return onShow_;
}

}  // namespace gpu
