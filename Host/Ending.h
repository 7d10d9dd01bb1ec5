// Ends the program in time, whatever the wallpaper does. A load or a script that hangs cannot be stopped from outside,
// so whoever asks for the end gives the wallpaper a moment to end in order, and after that the process just goes.
#pragma once

#include <atomic>
#include <csignal>
#include <functional>
#include <thread>

namespace host {

// One at a time: while it lives, Ctrl-C and TERM ask for the end. Make it before the player, so that it outlives it.
class Ending {
 public:
  // `wake` is called on another thread once the end is asked for. The status is that of a process that had to go.
  Ending(int status, std::function<void()> wake);
  ~Ending();
  Ending(const Ending&) = delete;
  Ending& operator=(const Ending&) = delete;

  void ask();
  bool asked() const { return asked_; }

 private:
  void watch(int status, const std::function<void()>& wake);

  std::atomic<bool> asked_ = false, ended_ = false;
  struct sigaction interruptBefore_ {
  }, terminateBefore_{};
  std::thread watcher_;
};

}  // namespace host
