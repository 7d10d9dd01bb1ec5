#include "Platform/Gpu/DisplayClock.h"

#include <cmath>
#include <utility>

#include "Platform/Dispatch/Threads.h"

namespace gpu {

using Clock = std::chrono::steady_clock;

struct DisplayClock::State {
  std::mutex mutex;
  std::condition_variable changed;
  Clock::duration period{};
  std::vector<std::weak_ptr<PictureQueue>> queues;
  std::unique_ptr<Painter> painter;  // used by the thread alone
  bool news = false, lost = false, over = false;
};

DisplayClock::DisplayClock(double refreshHz, std::unique_ptr<Painter> painter) : state_(std::make_shared<State>()) {
  state_->painter = std::move(painter);
  setRefresh(refreshHz);
  thread_ = std::thread([state = state_] {
    dispatch::setThreadName("gpu.display");
    run(*state);
  });
}

DisplayClock::~DisplayClock() {
  {
    std::lock_guard lock(state_->mutex);
    state_->over = true;
  }
  state_->changed.notify_one();
  if (thread_.get_id() == std::this_thread::get_id()) {
    thread_.detach();
  } else {
    thread_.join();
  }
}

void DisplayClock::setRefresh(double hz) {
  const double seconds = 1 / (std::isfinite(hz) && hz >= 1 ? hz : 60);
  std::lock_guard lock(state_->mutex);
  state_->period = std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
}

void DisplayClock::add(std::weak_ptr<PictureQueue> queue) {
  std::lock_guard lock(state_->mutex);
  std::erase_if(state_->queues, [](const auto& each) { return each.expired(); });
  state_->queues.push_back(std::move(queue));
}

void DisplayClock::wake() {
  {
    std::lock_guard lock(state_->mutex);
    state_->news = true;
  }
  state_->changed.notify_one();
}

void DisplayClock::repaint() {
  {
    std::lock_guard lock(state_->mutex);
    state_->news = state_->lost = true;
  }
  state_->changed.notify_one();
}

void DisplayClock::run(State& state) {
  const auto seconds = [](Clock::duration time) { return std::chrono::duration<double>(time).count(); };
  Clock::time_point tick = Clock::now();
  std::unique_lock lock(state.mutex);
  for (;;) {
    state.changed.wait(lock, [&] { return state.over || state.news; });
    state.news = false;
    for (bool waiting = true; waiting;) {
      const Clock::duration period = state.period;
      tick += ((Clock::now() - tick) / period + 1) * period;
      if (state.changed.wait_until(lock, tick, [&] { return state.over; })) return;

      // Unlocked, because handlers run here, and may be the last to know a layer.
      const auto queues = state.queues;
      const bool again = std::exchange(state.lost, false);
      lock.unlock();
      waiting = false;
      for (const auto& each : queues) {
        const auto queue = each.lock();
        if (!queue) continue;
        const bool fresh = queue->tick(seconds(tick.time_since_epoch()), seconds(period));
        if ((fresh || again) && state.painter)
          if (const auto picture = queue->onShow()) state.painter->paint(picture->texture());
        waiting = waiting || queue->waiting();
      }
      lock.lock();
    }
  }
}

}  // namespace gpu
