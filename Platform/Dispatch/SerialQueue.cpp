#include "Platform/Dispatch/SerialQueue.h"

#include <future>

#include "Platform/Dispatch/Threads.h"

namespace dispatch {

SerialQueue::SerialQueue(std::string name, Priority priority)
    : name_(std::move(name)), priority_(priority), thread_([this] { run(); }) {}

void SerialQueue::stop() {
  {
    std::lock_guard lock(mutex_);
    stopping_ = true;
  }
  changed_.notify_one();
  if (thread_.joinable()) thread_.join();
}

void SerialQueue::postAfter(std::chrono::nanoseconds delay, Task task) {
  {
    std::lock_guard lock(mutex_);
    tasks_.emplace(std::pair(std::chrono::steady_clock::now() + delay, posted_++), std::move(task));
  }
  changed_.notify_one();
}

void SerialQueue::drain() {
  std::promise<void> reached;
  post([&] { reached.set_value(); });
  reached.get_future().wait();
}

void SerialQueue::run() {
  setThreadName(name_);
  if (priority_ == Priority::Low) lowerThreadPriority();
  std::unique_lock lock(mutex_);
  for (;;) {
    const Time now = std::chrono::steady_clock::now();
    if (!tasks_.empty() && tasks_.begin()->first.first <= now) {
      {
        const auto next = tasks_.extract(tasks_.begin());
        lock.unlock();
        next.mapped()();
      }
      lock.lock();
    } else if (stopping_) {
      // What is dropped may own things whose destructors post again; let them go outside the lock.
      const auto dropped = std::move(tasks_);
      tasks_.clear();
      lock.unlock();
      return;
    } else if (tasks_.empty()) {
      changed_.wait(lock);
    } else {
      changed_.wait_until(lock, Time(tasks_.begin()->first.first));
    }
  }
}

}  // namespace dispatch
