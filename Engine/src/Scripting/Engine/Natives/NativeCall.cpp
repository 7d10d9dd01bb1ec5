#include "Scripting/Engine/Natives/NativeCall.h"

#include "Runtime/Layers/RuntimeLayers.h"
#include "Scripting/Engine/Natives/MakeLayer.h"

namespace zadaradud {

NativeCall::~NativeCall() {
  for (std::size_t i = 0; i < textCount_; ++i) JS_FreeCString(js, texts_[i]);
}

void NativeCall::StopWhenLate() const {
  if (context.watchdog.interrupted()) throw Interrupted();
}

std::string_view NativeCall::Text(std::size_t i, std::size_t longest) {
  if (i >= count()) return {};
  std::size_t length = 0;
  const char* const bytes = JS_ToCStringLen(js, &length, arguments_[i]);
  if (!bytes) {
    DiscardException(js);
    StopWhenLate();
    return {};
  }

  std::string_view text = CutText({bytes, length}, longest);
  if (textCount_ < texts_.size() && !MayHoldLoneSurrogates(text)) {
    texts_[textCount_++] = bytes;
  } else {
    text = copies_.emplace_front(WithoutLoneSurrogates(text));
    JS_FreeCString(js, bytes);
  }
  if (length > kLongestName) context.nativesUntilTheClock = 0;
  StopWhenLate();
  return text;
}

std::string_view NativeCall::Key() {
  const std::string_view layer = Text(0);
  HiddenLayers& hidden = scene.runtimeLayers->hidden;
  if (hidden.Waits(layer) && !scene.TearingDown()) WhileLoading(*this, [&] { hidden.Build(layer); });
  return layer;
}

std::optional<double> NativeCall::NumberOf(JSValueConst value) {
  if (JS_VALUE_GET_TAG(value) == JS_TAG_INT) return JS_VALUE_GET_INT(value);
  if (JS_IsNumber(value)) return JS_VALUE_GET_FLOAT64(value);
  const std::optional<double> number = ToNumber(js, value);
  StopWhenLate();
  return number;
}

std::int32_t NativeCall::Index(std::size_t i) {
  const double number = Number(i);
  return number >= 0 && number <= 2147483647 ? static_cast<std::int32_t>(number) : -1;
}

std::span<const double> NativeCall::Numbers(std::size_t i) {
  std::size_t taken = 0;
  for (; taken < numbers_.size() && i + taken < count(); ++taken) numbers_[taken] = Number(i + taken);
  return {numbers_.data(), taken};
}

std::optional<double> NativeCall::Element(std::size_t i, std::uint32_t element) {
  if (!JS_IsArray((*this)[i])) return std::nullopt;
  return NumberOf(ScriptValue(js, JS_GetPropertyUint32(js, arguments_[i], element)).get());
}

std::optional<double> NativeCall::Length(std::size_t i) {
  if (!JS_IsArray((*this)[i])) return std::nullopt;
  return NumberOf(ScriptValue(js, JS_GetPropertyStr(js, arguments_[i], "length")).get());
}

// Defined, not assigned: a script may have given arrays a setter.
void NativeCall::Append(JSValue& array, std::uint32_t index, JSValue value) const {
  if (JS_IsException(array)) return JS_FreeValue(js, value);
  if (!JS_IsException(value) && JS_DefinePropertyValueUint32(js, array, index, value, JS_PROP_C_W_E) >= 0) return;
  JS_FreeValue(js, array);
  array = JS_EXCEPTION;
}

}  // namespace zadaradud
