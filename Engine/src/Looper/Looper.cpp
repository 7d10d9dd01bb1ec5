#include "Looper/Looper.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <exception>
#include <map>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>

#include "Platform/Dispatch/Threads.h"
#include "Utils/Log.h"

namespace zadaradud::looper {
namespace {

int NextHandlerId() {
  static std::atomic<std::uint32_t> registrations{0};
  return static_cast<int>(registrations.fetch_add(1) % 2147483647u) + 1;
}

}  // namespace

struct Looper::Shared {
  std::mutex mutex;
  std::condition_variable changed;
  std::string name = "unknown";
  std::uint64_t log_scope = 0;
  std::deque<std::shared_ptr<Message>> queue;
  std::map<int, std::weak_ptr<Handler>> handlers;
  bool running = false;
  std::uint64_t generation = 0;  // counts the starts: a thread of an earlier one takes no more messages
  std::thread thread;
  std::thread::id delivering;

  // The next message for the thread of that generation, which is through with its last one; null when it is to end.
  std::shared_ptr<Message> Next(std::uint64_t own_generation) {
    std::unique_lock lock(mutex);
    const auto ending = [&] { return !running || generation != own_generation; };
    if (delivering == std::this_thread::get_id()) {
      delivering = {};
      // A handler stopped its looper, and the next thread waits for that handler to return.
      if (ending()) changed.notify_all();
    }
    changed.wait(lock, [&] { return ending() || (!queue.empty() && delivering == std::thread::id()); });
    if (ending()) return nullptr;
    delivering = std::this_thread::get_id();
    std::shared_ptr<Message> message = std::move(queue.front());
    queue.pop_front();
    return message;
  }
};

Looper::Looper() : shared_(std::make_shared<Shared>()) {}

Looper::~Looper() { stop(); }

void Looper::setName(std::string_view name) {
  const std::lock_guard lock(shared_->mutex);
  shared_->name = name;
}

std::string Looper::name() const {
  const std::lock_guard lock(shared_->mutex);
  return shared_->name;
}

void Looper::setLogScope(std::uint64_t scope) {
  const std::lock_guard lock(shared_->mutex);
  shared_->log_scope = scope;
}

int Looper::start() {
  const std::lock_guard lock(shared_->mutex);
  if (shared_->running) return kCannotStart;
  shared_->running = true;
  ++shared_->generation;
  try {
    shared_->thread =
        std::thread(Run, shared_, weak_from_this(), shared_->name, shared_->log_scope, shared_->generation);
  } catch (const std::system_error& error) {
    shared_->running = false;
    ZLOG_ERROR("looper \"%s\" can't start its thread: %s", shared_->name.c_str(), error.code().message().c_str());
    return kCannotStart;
  }
  return 0;
}

void Looper::Run(std::shared_ptr<Shared> shared, std::weak_ptr<Looper> self, std::string name, std::uint64_t scope,
                 std::uint64_t generation) {
  SetZadaradudLogScope(scope);
  dispatch::setThreadName(name);
  if (self.expired()) {
    ZLOG_ERROR("looper \"%s\" lost its owner before its thread began", name.c_str());
    return;
  }
  ZLOG_INFO("looper \"%s\" started", name.c_str());
  while (const std::shared_ptr<Message> message = shared->Next(generation)) {
    const std::shared_ptr<Looper> looper = self.lock();
    if (!looper) break;
    looper->deliver(message);
  }
  ZLOG_INFO("looper \"%s\" stopped", name.c_str());
}

void Looper::stop() {
  std::thread thread;
  std::string name;
  {
    const std::lock_guard lock(shared_->mutex);
    if (!shared_->running) return;
    shared_->running = false;
    thread = std::move(shared_->thread);
    name = shared_->name;
  }
  shared_->changed.notify_all();
  if (!thread.joinable()) return;
  if (thread.get_id() == std::this_thread::get_id()) {
    ZLOG_INFO("looper \"%s\" stopped from its own thread, detaching it", name.c_str());
    thread.detach();
  } else {
    thread.join();
  }
}

void Looper::post(std::shared_ptr<Message> message) {
  if (!message) return;
  {
    const std::lock_guard lock(shared_->mutex);
    shared_->queue.push_back(std::move(message));
  }
  shared_->changed.notify_one();
}

void Looper::deliver(const std::shared_ptr<Message>& message) {
  const std::shared_ptr<Handler> handler = message->target_.lock();
  if (!handler || !handler->isBoundTo(this, message->target_id_)) return;
  try {
    handler->onMessageReceived(message);
  } catch (const std::exception& error) {
    ZLOG_ERROR("looper \"%s\": a handler failed: %s", name().c_str(), error.what());
  } catch (...) {
    ZLOG_ERROR("looper \"%s\": a handler failed", name().c_str());
  }
}

int Looper::registerHandler(const std::shared_ptr<Handler>& handler) {
  if (!handler) return 0;
  const std::weak_ptr<Looper> self = weak_from_this();
  if (self.expired()) {
    ZLOG_ERROR("a looper that nobody owns can't register handlers");
    return 0;
  }
  const int id = NextHandlerId();
  const std::lock_guard lock(shared_->mutex);
  if (!handler->setID(id, self)) return 0;
  shared_->handlers[id] = handler;
  return id;
}

void Looper::unregisterHandler(int id) {
  std::shared_ptr<Handler> handler;
  {
    const std::lock_guard lock(shared_->mutex);
    const auto entry = shared_->handlers.find(id);
    if (entry == shared_->handlers.end()) return;
    handler = entry->second.lock();
    shared_->handlers.erase(entry);
  }
  if (handler) handler->clearID(id);
}

}  // namespace zadaradud::looper
