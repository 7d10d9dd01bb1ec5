// Receives the messages that are made for it, on the thread of the looper that it is registered with.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <utility>

namespace zadaradud::looper {

class Looper;
class Message;

// Owned by a shared pointer; loopers and messages only refer to it.
class Handler : public std::enable_shared_from_this<Handler> {
 public:
  Handler() = default;
  Handler(const Handler&) = delete;
  Handler& operator=(const Handler&) = delete;
  virtual ~Handler() = default;

  // An exception that gets out of here is logged, and the looper goes on.
  virtual void onMessageReceived(const std::shared_ptr<Message>& message) = 0;

  int id() const;  // 0 while not registered
  std::weak_ptr<Looper> getLooper() const;
  std::pair<int, std::weak_ptr<Looper>> binding() const;
  bool isBoundTo(const Looper* looper, int id) const;

 private:
  friend class Looper;
  bool setID(int id, std::weak_ptr<Looper> looper);
  void clearID(int id);

  mutable std::mutex mutex_;
  int id_ = 0;
  std::weak_ptr<Looper> looper_;
};

}  // namespace zadaradud::looper
