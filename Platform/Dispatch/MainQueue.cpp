#include "Platform/Dispatch/MainQueue.h"

#include <algorithm>

#include "Platform/Dispatch/Threads.h"

namespace dispatch {

void MainQueue::post(Task task) {
  {
    std::lock_guard lock(mutex_);
    tasks_.push_back(std::move(task));
    if (wake_) wake_();
  }
  arrived_.notify_one();
}

void MainQueue::setWaker(std::function<void()> wake) {
  std::lock_guard lock(mutex_);
  wake_ = std::move(wake);
}

void MainQueue::runOrPost(Task task) {
  if (onMainThread()) {
    task();
  } else {
    post(std::move(task));
  }
}

std::size_t MainQueue::pump() {
  std::size_t left;
  {
    std::lock_guard lock(mutex_);
    left = tasks_.size();
  }
  std::size_t ran = 0;
  // One at a time: a task may itself pump, and then takes the next ones in their order.
  for (; left > 0; --left, ++ran) {
    Task task;
    {
      std::lock_guard lock(mutex_);
      if (tasks_.empty()) break;
      task = std::move(tasks_.front());
      tasks_.pop_front();
    }
    task();
  }
  return ran;
}

bool MainQueue::pumpUntil(const std::function<bool()>& holds, std::chrono::nanoseconds timeout) {
  const auto deadline = std::chrono::steady_clock::now() + timeout;
  for (;;) {
    pump();
    if (holds()) return true;
    const auto now = std::chrono::steady_clock::now();
    if (now >= deadline) return false;
    std::unique_lock lock(mutex_);
    arrived_.wait_until(lock, std::min(deadline, now + std::chrono::milliseconds(5)), [&] { return !tasks_.empty(); });
  }
}

MainQueue& mainQueue() {
  static MainQueue& queue = *new MainQueue;
  return queue;
}

}  // namespace dispatch
