// One call of a native: its arguments, read tolerantly, and its answer.
//
// Reading an argument may run script code ("toString", "valueOf", getters), which may change the scene. So a native
// reads all its arguments before it takes a pointer into the scene.
#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <forward_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/SceneRuntimeContext.h"
#include "Scripting/Engine/Natives/Natives.h"
#include "Scripting/Engine/ScriptEngineContext.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class NativeCall {
 public:
  struct Interrupted {};  // thrown by a reader when the script's time ran out in it: the native does nothing more

  NativeCall(ScriptEngineContext& engine, std::span<JSValueConst> arguments)
      : context(engine), js(engine.js()), scene(engine.SceneForNatives()), arguments_(arguments) {}
  ~NativeCall();
  NativeCall(const NativeCall&) = delete;
  NativeCall& operator=(const NativeCall&) = delete;

  ScriptEngineContext& context;
  JSContext* const js;
  SceneRuntimeContext& scene;  // an empty one while there is none
  bool HasScene() const { return &scene == context.currentScene; }

  // What is absent, or throws when it is converted, is the empty text, 0 or false. A text is valid UTF-8 and lasts as
  // long as the call.
  std::size_t count() const { return arguments_.size(); }
  JSValueConst operator[](std::size_t i) const { return i < count() ? arguments_[i] : JS_UNDEFINED; }
  bool Given(std::size_t i) const { return !JS_IsUndefined((*this)[i]); }
  std::string_view Text(std::size_t i, std::size_t longest = kLongestName);
  // The layer that a native is about. One that only stands in so far is built first; natives that ask for no more than
  // its name and place take Text(0) instead.
  std::string_view Key();
  double Number(std::size_t i) { return i < count() ? NumberOf(arguments_[i]).value_or(0) : 0; }
  float Float(std::size_t i) { return static_cast<float>(Number(i)); }
  bool Flag(std::size_t i) const { return JS_ToBool(js, (*this)[i]) > 0; }
  Vector2f Pair(std::size_t i) { return {Float(i), Float(i + 1)}; }
  Vector3f Triple(std::size_t i) { return {Float(i), Float(i + 1), Float(i + 2)}; }
  std::int32_t Index(std::size_t i);  // -1 for what is negative, too large or no number
  // Those from the i-th on, three at most.
  std::span<const double> Numbers(std::size_t i);

  // Of an argument that is an array; nothing for any other, and for what throws.
  std::optional<double> Element(std::size_t i, std::uint32_t element);
  std::optional<double> Length(std::size_t i);

  JSValue Answer(std::same_as<bool> auto truth) const { return JS_NewBool(js, truth); }
  JSValue Answer(double number) const { return JS_NewNumber(js, number); }
  JSValue Answer(std::string_view text) const { return NewText(js, text); }
  JSValue Answer(JSValue taken) const { return taken; }
  template <class T, int Rows, int Cols>
  JSValue Answer(const linalg::Matrix<T, Rows, Cols>& matrix) const {
    return ArrayOf(matrix.data);
  }
  template <class T>
  JSValue Answer(const std::vector<T>& values) const {
    return ArrayOf(values);
  }
  template <class T>
  JSValue Answer(const std::optional<T>& value, JSValue absent = JS_UNDEFINED) const {
    return value ? Answer(*value) : absent;
  }

  // These give the exception value when memory is full.
  JSValue ArrayOf(const auto& values) const {
    JSValue array = JS_NewArray(js);
    std::uint32_t length = 0;
    for (const auto& value : values) Append(array, length++, Answer(value));
    return array;
  }
  JSValue Tuple(const auto&... values) const { return ArrayOf(std::array{Answer(values)...}); }

  static constexpr std::size_t kLongestName = 4096;  // of keys, names, words and paths

 private:
  std::optional<double> NumberOf(JSValueConst value);
  void StopWhenLate() const;
  void Append(JSValue& array, std::uint32_t index, JSValue value) const;

  const std::span<JSValueConst> arguments_;
  std::array<const char*, 4> texts_;  // lent by the runtime
  std::size_t textCount_ = 0;
  std::forward_list<std::string> copies_;
  std::array<double, 3> numbers_;
};

// Towards zero, and into the range; 0 for NaN.
inline std::int32_t Truncated(double number) {
  return number == number ? static_cast<std::int32_t>(std::clamp(number, -2147483648.0, 2147483647.0)) : 0;
}

// For natives that only do something.
inline JSValue Nothing(bool /*done*/ = true) { return JS_UNDEFINED; }

}  // namespace zadaradud
