// A named worker thread that runs tasks one after another, each not before its time.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>

namespace dispatch {

enum class Priority { Normal, Low };

class SerialQueue {
 public:
  using Task = std::function<void()>;

  explicit SerialQueue(std::string name, Priority priority = Priority::Normal);
  ~SerialQueue() { stop(); }
  SerialQueue(const SerialQueue&) = delete;
  SerialQueue& operator=(const SerialQueue&) = delete;

  // Any thread. Tasks that fall due together run in the order in which they were posted.
  void post(Task task) { postAfter(std::chrono::nanoseconds(0), std::move(task)); }
  void postAfter(std::chrono::nanoseconds delay, Task task);

  // Runs what is due, drops what is not, and waits for the thread. What is posted later never runs. Not from one of its
  // own tasks.
  void stop();

  // Waits until everything posted so far without a delay has run. Not from one of its own tasks.
  void drain();

 private:
  using Time = std::chrono::steady_clock::time_point;
  void run();

  std::string name_;
  Priority priority_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::map<std::pair<Time, std::uint64_t>, Task> tasks_;
  std::uint64_t posted_ = 0;
  bool stopping_ = false;
  std::thread thread_;
};

}  // namespace dispatch
