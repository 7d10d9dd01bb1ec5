#include "Scene/Parse/wpscene/WPTextObject.h"

#include <algorithm>
#include <optional>

#include "Platform/Dispatch/Numbers.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Text/TextStyleFields.h"

namespace zadaradud::wpscene {

using nlohmann::json;

namespace {

void ReadLayout(const json& object, WPTextObject& text) {
  KeepSetting(object, "text", text.text);
  KeepSetting(object, "font", text.font);
  ReadPlainNumber(object, "pointsize", text.pointSize);
  ReadMiscPairSetting(object, "padding", text.padding);
  ReadMiscPairSetting(object, "spacing", text.spacing);
  ReadMiscEnumWord(object, "horizontalalign", "left", text.horizontalAlign);
  ReadMiscEnumWord(object, "verticalalign", "center", text.verticalAlign);
  ReadMiscEnumWord(object, "anchor", "none", text.anchor);
  ReadUnsigned(object, "maxrows", text.maxRows);
  ReadPlainNumber(object, "maxwidth", text.maxWidth);
  ReadPlainFlag(object, "limitrows", text.limitRows);
  ReadPlainFlag(object, "limitwidth", text.limitWidth);
  ReadPlainFlag(object, "limituseellipsis", text.limitUseEllipsis);
  ReadPlainFlag(object, "blockalign", text.blockAlign);
}

void ReadDrawing(const json& object, WPTextObject& text) {
  ReadPlainVec(object, "color", text.color);
  ReadPlainNumber(object, "alpha", text.alpha);
  ReadPlainNumber(object, "brightness", text.brightness);
  ReadNumberSetting(object, "colorBlendMode", text.colorBlendMode);
  ReadPlainVec(object, "size", text.size);
  ReadPlainFlag(object, "clampuvs", text.clampUvs);
  ReadPlainFlag(object, "perspective", text.perspective);
  ReadPlainFlag(object, "copybackground", text.copyBackground);
  ReadPlainFlag(object, "solid", text.solid);
  ReadPlainFlag(object, "disablepropagation", text.disablePropagation);
  ReadPlainFlag(object, "opaquebackground", text.opaqueBackground);
  ReadPlainFlag(object, "ledsource", text.ledSource);
  ReadPlainVec(object, "backgroundcolor", text.backgroundColor);
  ReadPlainNumber(object, "backgroundbrightness", text.backgroundBrightness);
  ReadPlainFlag(object, "msdf", text.msdf);
  ReadMiscEnumWord(object, "depthtest", "enabled", text.depthTest);
}

void Read(const json& object, std::string_view word, bool& flag) { ReadPlainFlag(object, word, flag); }
void Read(const json& object, std::string_view word, float& number) { ReadPlainNumber(object, word, number); }

template <int N>
void Read(const json& object, std::string_view word, linalg::Matrix<float, N, 1>& vector) {
  std::array<float, N> numbers = std::to_array(vector.data);
  if constexpr (N == 2)
    ReadMiscPairSetting(object, word, numbers);
  else
    ReadPlainVec(object, word, numbers);
  std::ranges::copy(numbers, vector.data);
}

void ReadStyle(const json& object, TextStyle& style) {
  ForEachTextStyleField([&](std::string_view word, auto field) { Read(object, word, style.*field); });
}

}  // namespace

bool WPTextObject::FromJson(const json& object, const fs::VFS& vfs) {
  if (!object.is_object()) return false;
  FromCommonJson(object);
  ReadLayout(object, *this);
  ReadDrawing(object, *this);
  ReadStyle(object, style);
  ReadMiscEffects(object, vfs, effects);
  return true;
}

void ReadMiscPairSetting(const json& object, std::string_view key, std::array<float, 2>& pair) {
  const json& value = UnwrapSetting(Member(object, key));
  if (value.is_number()) pair.fill(value.get<float>());
  if (!value.is_string()) return;
  std::string_view text = value.get_ref<const std::string&>();
  if (const std::optional<float> first = dispatch::takeNumber<float>(text))
    pair = {*first, dispatch::takeNumber<float>(text).value_or(0)};
}

void ReadMiscEnumWord(const json& object, std::string_view key, std::string_view fallback, std::string& word) {
  const auto read = HasAnyOf(Member(object, key), {"user"}) ? ReadPlainString : ReadText;
  if (HasAnyOf(object, {key}) && !read(object, key, word)) word = fallback;
}

std::string SettingText(const json& setting) {
  if (setting.is_string()) return setting.get<std::string>();
  std::string text;
  if (!ReadText(setting, "value", text)) ReadText(setting, "text", text);
  return text;
}

}  // namespace zadaradud::wpscene
