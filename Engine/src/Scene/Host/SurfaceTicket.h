#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <utility>

namespace zadaradud {

// What a caller waits on while the render thread gives its surface away or takes a new one.
class SurfaceTicket {
 public:
  // The first call counts.
  void complete(bool ok) {
    {
      const std::lock_guard lock(mutex_);
      if (done_) return;
      done_ = true;
      ok_ = ok;
    }
    completed_.notify_all();
  }

  bool wait() {
    std::unique_lock lock(mutex_);
    completed_.wait(lock, [this] { return done_; });
    return ok_;
  }

 private:
  std::mutex mutex_;
  std::condition_variable completed_;
  bool done_ = false;
  bool ok_ = false;
};

// Completes a ticket on every way out of the function that holds it.
class TicketGuard {
 public:
  explicit TicketGuard(std::shared_ptr<SurfaceTicket> ticket) : ticket_(std::move(ticket)) {}
  ~TicketGuard() {
    if (ticket_) ticket_->complete(result);
  }
  TicketGuard(const TicketGuard&) = delete;
  TicketGuard& operator=(const TicketGuard&) = delete;

  bool result = false;

 private:
  std::shared_ptr<SurfaceTicket> ticket_;
};

}  // namespace zadaradud
