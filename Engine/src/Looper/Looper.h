// A named thread with a queue of messages. Each message goes to the handler that it was made for, on that thread, one
// at a time, in the order of posting. A wallpaper has two: "main" and "render".
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "Looper/Handler.h"
#include "Looper/Message.h"

namespace zadaradud::looper {

// Always owned by a shared pointer. Every operation may be called on any thread, also from within a handler.
class Looper : public std::enable_shared_from_this<Looper> {
 public:
  static constexpr int kCannotStart = -78;

  Looper();
  ~Looper();
  Looper(const Looper&) = delete;
  Looper& operator=(const Looper&) = delete;

  void setName(std::string_view name);
  std::string name() const;
  // What the thread's log lines carry; counts from the next start.
  void setLogScope(std::uint64_t scope);

  // 0, or kCannotStart when it runs already or gets no thread. A stopped looper may start again.
  int start();
  // Waits for the handler that is running, except from within that handler. Messages not yet delivered wait for the
  // next start.
  void stop();

  // Messages posted to a looper that isn't running wait for its start.
  void post(std::shared_ptr<Message> message);

  // The handler's new id, or 0 when it is null or has one already.
  int registerHandler(const std::shared_ptr<Handler>& handler);
  // Messages made for the handler before this are dropped.
  void unregisterHandler(int id);

 private:
  struct Shared;
  static void Run(std::shared_ptr<Shared> shared, std::weak_ptr<Looper> self, std::string name, std::uint64_t scope,
                  std::uint64_t generation);
  void deliver(const std::shared_ptr<Message>& message);

  // The thread holds this too: it may outlive the looper when a handler lets go of it.
  const std::shared_ptr<Shared> shared_;
};

}  // namespace zadaradud::looper
