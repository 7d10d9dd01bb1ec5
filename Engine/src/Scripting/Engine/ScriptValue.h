// References to the values of scripts, and the conversions that never leave an exception behind.
#pragma once

#include <quickjs.h>

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace zadaradud {

// One reference, given up when this goes. The context must outlive it.
class ScriptValue {
 public:
  ScriptValue() = default;  // undefined
  ScriptValue(JSContext* js, JSValue taken) : js_(js), value_(taken) {}
  ScriptValue(ScriptValue&& other) noexcept : js_(std::exchange(other.js_, nullptr)), value_(other.value_) {}
  ScriptValue& operator=(ScriptValue other) noexcept {
    std::swap(js_, other.js_);
    std::swap(value_, other.value_);
    return *this;
  }
  ~ScriptValue() {
    if (js_ && JS_VALUE_HAS_REF_COUNT(value_)) JS_FreeValue(js_, value_);
  }

  JSValueConst get() const { return value_; }
  JSValue NewReference() const { return JS_DupValue(js_, value_); }
  JSValue Release() {
    js_ = nullptr;
    return value_;
  }

  bool IsException() const { return JS_IsException(value_); }
  ScriptValue Member(const char* name) const { return {js_, JS_GetPropertyStr(js_, value_, name)}; }  // may throw

 private:
  JSContext* js_ = nullptr;
  JSValue value_ = JS_UNDEFINED;
};

// The longest text that a script can put into the scene; the rest is cut off.
constexpr std::size_t kLongestScriptText = 64 << 10;

inline void DiscardException(JSContext* js) { JS_FreeValue(js, JS_GetException(js)); }
inline JSValue NewText(JSContext* js, std::string_view text) { return JS_NewStringLen(js, text.data(), text.size()); }

// By the language's own conversions, which may run script code. Nothing when that throws, or for the exception value.
std::optional<double> ToNumber(JSContext* js, JSValueConst value);
std::optional<std::string> ToText(JSContext* js, JSValueConst value, std::size_t longest);  // valid UTF-8

// At most so many bytes, and no half character.
std::string_view CutText(std::string_view text, std::size_t longest);
// A string of a script may hold half a surrogate pair, which is no UTF-8: each becomes the replacement character.
bool MayHoldLoneSurrogates(std::string_view text);
std::string WithoutLoneSurrogates(std::string_view text);

}  // namespace zadaradud
