#include "Scene/Timer/ThreadTimer.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <optional>
#include <system_error>
#include <thread>
#include <utility>

#include "Platform/Dispatch/Threads.h"
#include "Utils/Log.h"

namespace zadaradud {

using std::chrono::nanoseconds;

struct ThreadTimer::State {
  using Time = Clock::time_point;

  explicit State(std::function<void()> function) : tick(std::move(function)) {}

  const std::function<void()> tick;
  std::atomic<bool> running{false};  // changes under the mutex

  std::mutex control;  // one Start or Stop at a time, except by the tick
  std::thread thread;

  std::mutex mutex;
  std::thread::id ticking;
  bool joined = false;  // somebody waits for the thread to end: its tick can't start the timer anew
  std::condition_variable changed;
  nanoseconds interval{33333334};
  nanoseconds min_interval{0};
  bool idle = false;
  bool fire_now = false;
  std::optional<Time> wake_once;  // when it was asked for
  std::optional<Time> wake_at;
  Time anchor;     // the regular ticks count from here
  Time last_tick;  // the minimum interval counts from here

  // Changes something and lets the thread look again.
  template <class Change>
  void Update(Change change) {
    {
      const std::lock_guard lock(mutex);
      change();
    }
    changed.notify_all();
  }

  bool HeedsWakeOnce() const { return idle || min_interval < interval; }

  // Whether the caller is the tick itself, which must never wait for those who wait for it.
  bool WithinTick() {
    const std::lock_guard lock(mutex);
    return ticking == std::this_thread::get_id();
  }

  // With the mutex held.
  void StartCadence() {
    anchor = Clock::now();
    last_tick = anchor - min_interval;
    fire_now = false;
    running = true;
  }

  void Run() {
    dispatch::setThreadName("wp-frame-timer");
    std::unique_lock lock(mutex);
    ticking = std::this_thread::get_id();
    while (running) {
      const Time now = Clock::now();
      if (std::exchange(fire_now, false)) {
        anchor = last_tick = now;
        Tick(lock);
        continue;
      }
      const Time allowed = last_tick + min_interval;
      const Time regular = idle ? Time::max() : std::max(anchor + interval, allowed);
      Time due = regular;
      if (wake_once && HeedsWakeOnce()) due = std::min(due, std::max(*wake_once, allowed));
      if (wake_at) due = std::min(due, std::max(*wake_at, allowed));

      if (due == Time::max()) {
        changed.wait(lock);
      } else if (due > now) {
        changed.wait_until(lock, due);
      } else {
        last_tick = now - due <= interval ? due : now;
        if (regular <= now) anchor = now - regular <= interval ? anchor + interval : now;
        if (wake_at && *wake_at <= now) wake_at.reset();
        Tick(lock);
      }
    }
    ticking = {};
  }

  void Tick(std::unique_lock<std::mutex>& lock) {
    wake_once.reset();
    if (!tick) return;
    lock.unlock();
    try {
      tick();
    } catch (const std::exception& error) {
      ZLOG_ERROR("ThreadTimer: tick failed: %s", error.what());
    } catch (...) {
      ZLOG_ERROR("ThreadTimer: tick failed");
    }
    lock.lock();
  }
};

ThreadTimer::ThreadTimer(std::function<void()> tick) : state_(std::make_shared<State>(std::move(tick))) {}

ThreadTimer::~ThreadTimer() {
  Stop();
  if (state_->thread.joinable()) state_->thread.detach();
}

void ThreadTimer::Start() {
  const std::shared_ptr<State> state = state_;
  if (state->WithinTick()) {
    const std::lock_guard lock(state->mutex);
    if (!state->running && !state->joined) state->StartCadence();
    return;
  }
  const std::lock_guard control(state->control);
  {
    const std::lock_guard lock(state->mutex);
    if (state->running) return;
    state->joined = true;
  }
  if (state->thread.joinable()) state->thread.join();

  const std::lock_guard lock(state->mutex);  // until the thread is in its place: only then may it tick
  state->joined = false;
  state->StartCadence();
  try {
    state->thread = std::thread([state] { state->Run(); });
  } catch (const std::system_error& error) {
    state->running = false;
    ZLOG_ERROR("ThreadTimer: can't start the thread: %s", error.code().message().c_str());
  }
}

void ThreadTimer::Stop() {
  if (state_->WithinTick()) {
    state_->Update([&] { state_->running = false; });
    return;
  }
  const std::lock_guard control(state_->control);
  state_->Update([&] {
    state_->running = false;
    state_->joined = true;
  });
  if (state_->thread.joinable()) state_->thread.join();
}

bool ThreadTimer::Running() const { return state_->running; }

void ThreadTimer::SetInterval(nanoseconds interval) {
  state_->Update([&] { state_->interval = std::max(interval, nanoseconds(1)); });
}

void ThreadTimer::SetMinInterval(nanoseconds interval) {
  state_->Update([&] { state_->min_interval = std::max(interval, nanoseconds(0)); });
}

void ThreadTimer::SetIdle(bool idle) {
  {
    const std::lock_guard lock(state_->mutex);
    if (state_->idle == idle) return;
    state_->idle = idle;
    if (!idle) {
      state_->anchor = Clock::now();
      state_->wake_at.reset();
    }
  }
  state_->changed.notify_all();
}

bool ThreadTimer::Idle() const {
  const std::lock_guard lock(state_->mutex);
  return state_->idle;
}

void ThreadTimer::WakeOnce() {
  {
    const std::lock_guard lock(state_->mutex);
    if (!state_->wake_once) state_->wake_once = Clock::now();
    if (!state_->HeedsWakeOnce()) return;
  }
  state_->changed.notify_all();
}

void ThreadTimer::WakeAt(Clock::time_point time) {
  state_->Update([&] { state_->wake_at = time; });
}

void ThreadTimer::FireNow() {
  state_->Update([&] { state_->fire_now = true; });
}

}  // namespace zadaradud
