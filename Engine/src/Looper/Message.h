// A command for a handler, with a few named values. By custom `what` stays 0 and the int field "cmd" says what to do.
//
//   auto message = Message::create(0, handler);
//   message->setInt32("cmd", kPause);
//   message->post();
//
// Filled by one thread, then posted and no longer changed.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "Looper/Handler.h"

namespace zadaradud::looper {

class Message : public std::enable_shared_from_this<Message> {
 public:
  static constexpr int kNotPosted = -2;

  Message() = default;
  Message(std::uint32_t what, const std::shared_ptr<Handler>& target);
  static std::shared_ptr<Message> create();
  static std::shared_ptr<Message> create(std::uint32_t what, const std::shared_ptr<Handler>& target);

  std::uint32_t what() const { return what_; }
  void setWhat(std::uint32_t what) { what_ = what; }

  // Only a handler that is registered at this moment, and still is then, gets the message.
  void setTarget(const std::shared_ptr<Handler>& target);

  // 0, or kNotPosted when the target had no looper or that is gone.
  int post();

  // Each replaces the field of that name, whatever it held.
  void setBool(std::string_view key, bool value) { Field(key) = value; }
  void setInt32(std::string_view key, std::int32_t value) { Field(key) = value; }
  void setFloat(std::string_view key, float value) { Field(key) = value; }
  void setString(std::string_view key, std::string value) { Field(key) = std::move(value); }
  void setObject(std::string_view key, std::shared_ptr<void> value) { Field(key) = std::move(value); }

  // False, and `out` untouched, unless the field holds just this kind.
  bool findBool(std::string_view key, bool* out) const { return Find(key, out); }
  bool findInt32(std::string_view key, std::int32_t* out) const { return Find(key, out); }
  bool findFloat(std::string_view key, float* out) const { return Find(key, out); }
  bool findString(std::string_view key, std::string* out) const { return Find(key, out); }

  // T must be the type that was stored.
  template <class T>
  bool findObject(std::string_view key, std::shared_ptr<T>* out) const {
    const std::shared_ptr<void>* stored = findStoredObject(key);
    if (!stored || !out) return false;
    *out = std::static_pointer_cast<T>(*stored);
    return true;
  }
  const std::shared_ptr<void>* findStoredObject(std::string_view key) const {
    return Stored<std::shared_ptr<void>>(key);
  }

 private:
  friend class Looper;
  using Value = std::variant<bool, std::int32_t, float, std::string, std::shared_ptr<void>>;

  Value& Field(std::string_view key);

  template <class T>
  const T* Stored(std::string_view key) const {
    for (const auto& [name, value] : fields_)
      if (name == key) return std::get_if<T>(&value);
    return nullptr;
  }

  template <class T>
  bool Find(std::string_view key, T* out) const {
    const T* value = Stored<T>(key);
    if (value && out) *out = *value;
    return value && out;
  }

  std::uint32_t what_ = 0;
  std::weak_ptr<Handler> target_;
  int target_id_ = 0;
  std::weak_ptr<Looper> looper_;
  std::vector<std::pair<std::string, Value>> fields_;
};

}  // namespace zadaradud::looper
