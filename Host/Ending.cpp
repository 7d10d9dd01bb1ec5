#include "Ending.h"

#include <semaphore.h>
#include <unistd.h>

#include <chrono>

namespace host {
namespace {

constexpr std::chrono::milliseconds kGrace{1500}, kLook{5};

sem_t news;  // the one way to wake a thread that a signal handler may take

}  // namespace

Ending::Ending(int status, std::function<void()> wake) {
  sem_init(&news, 0, 0);
  watcher_ = std::thread([this, status, wake = std::move(wake)] { watch(status, wake); });
  struct sigaction action {};
  action.sa_handler = [](int) { sem_post(&news); };
  action.sa_flags = SA_RESTART;
  sigaction(SIGINT, &action, &interruptBefore_);
  sigaction(SIGTERM, &action, &terminateBefore_);
}

Ending::~Ending() {
  sigaction(SIGINT, &interruptBefore_, nullptr);
  sigaction(SIGTERM, &terminateBefore_, nullptr);
  ended_ = true;
  sem_post(&news);
  watcher_.join();
}

void Ending::ask() { sem_post(&news); }

void Ending::watch(int status, const std::function<void()>& wake) {
  while (sem_wait(&news) != 0) {
  }
  if (ended_) return;
  asked_ = true;
  wake();
  const auto deadline = std::chrono::steady_clock::now() + kGrace;
  while (!ended_) {
    if (std::chrono::steady_clock::now() > deadline) _exit(status);
    std::this_thread::sleep_for(kLook);
  }
}

}  // namespace host
