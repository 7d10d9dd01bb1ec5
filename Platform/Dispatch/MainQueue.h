// Work for the main thread, first in, first out. Any thread may hand it in; the program runs it by pumping.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>

namespace dispatch {

class MainQueue {
 public:
  using Task = std::function<void()>;

  // Queues the task. Any thread.
  void post(Task task);

  // Runs the task at once when already on the main thread, else queues it.
  void runOrPost(Task task);

  // For a main thread that sleeps elsewhere than in pumpUntil: `wake` is called with every task that is queued, on the
  // thread that does it. It must be quick and leave this queue alone. An empty one ends that, at once.
  void setWaker(std::function<void()> wake);

  // Main thread: runs what is queued by now, not what those tasks add. Returns how many ran.
  std::size_t pump();

  // Main thread: pumps until `holds` answers true; false when the time is over first. Waits between tasks, so
  // `holds` should change through a task; it is asked again every few milliseconds all the same.
  bool pumpUntil(const std::function<bool()>& holds, std::chrono::nanoseconds timeout);

 private:
  std::mutex mutex_;
  std::condition_variable arrived_;
  std::deque<Task> tasks_;
  std::function<void()> wake_;
};

// The one main queue of the process. It is never destroyed, so that late threads may still post.
MainQueue& mainQueue();

}  // namespace dispatch
