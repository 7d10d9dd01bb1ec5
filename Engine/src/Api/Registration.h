// A callback that the host registered: its function, what is handed to it, and who is told when it is over.
//
// Shared by the wallpaper's handle and by the callable that the engine holds. It ends when the handle is deleted or
// when both have let it go; whichever comes first calls the release function.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "zorvane.h"

namespace zadaradud::api {

inline bool ForPlainC(bool value) { return value; }
inline std::string ForPlainC(std::string_view text) { return std::string(text); }
inline bool AsArgument(bool value) { return value; }
inline const char* AsArgument(const std::string& text) { return text.c_str(); }

class AnyRegistration {
 public:
  AnyRegistration(void* userData, tev_release release) : userData_(userData), release_(release) {}
  virtual ~AnyRegistration() { end(); }
  AnyRegistration(const AnyRegistration&) = delete;
  AnyRegistration& operator=(const AnyRegistration&) = delete;

  // From now on the release function is owed. Before, the user data stays the host's.
  void activate() { active_.store(true, std::memory_order_release); }
  void close() {
    closed_.store(true, std::memory_order_release);
    end();
  }

 protected:
  bool closed() const { return closed_.load(std::memory_order_acquire); }
  void* userData() const { return userData_; }

 private:
  void end() noexcept {
    if (!active_.exchange(false) || !release_) return;
    try {
      release_(userData_);
    } catch (...) {  // the host's own affair
    }
  }

  void* const userData_;
  const tev_release release_;
  std::atomic<bool> active_ = false;
  std::atomic<bool> closed_ = false;
};

template <class Function>
class Registration final : public AnyRegistration {
 public:
  Registration(Function function, void* userData, tev_release release)
      : AnyRegistration(userData, release), function_(function) {}

  // On the engine's thread.
  template <class... Arguments>
  void call(Arguments... arguments) const noexcept {
    if (closed() || !function_) return;
    try {
      function_(userData(), AsArgument(ForPlainC(arguments))...);
    } catch (...) {  // must not end the wallpaper, nor keep later calls away
    }
  }

 private:
  const Function function_;
};

}  // namespace zadaradud::api
