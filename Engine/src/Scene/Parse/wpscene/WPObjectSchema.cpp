#include "Scene/Parse/wpscene/WPObjectSchema.h"

#include <locale.h>
#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "Scripting/ExportsFunction.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

const json kNull;
const json::array_t kNoElements;

const json& PlainMember(const json& object, std::string_view key) { return UnwrapSetting(Member(object, key)); }

template <class T>
bool ReadNumber(const json& value, T& out) {
  if (!value.is_number()) return false;
  out = value.get<T>();
  return true;
}

bool ReadString(const json& value, std::string& out) {
  if (!value.is_string()) return false;
  out = value.get_ref<const std::string&>();
  return true;
}

// Takes what stands before the next blank, and the blank.
std::string_view TakePiece(std::string_view& text) {
  const std::size_t end = std::min(text.find(' '), text.size());
  const std::string_view piece = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return piece;
}

bool ReadTolerantText(const std::string& text, std::array<float, 3>& out) {
  std::string_view rest = text;
  std::array<float, 3> read = out;
  std::size_t count = 0;
  for (std::string_view token = TakeToken(rest); !token.empty() && count < read.size(); token = TakeToken(rest)) {
    if (!ParseNumberToken(token, read[count]) || !std::isfinite(read[count])) {
      ZLOG_INFO("vector text '%s' holds a token that is not a finite number, keeping its default", text.c_str());
      return false;
    }
    ++count;
  }
  out = read;
  return count > 0;
}

}  // namespace

const json& Member(const json& object, std::string_view key) {
  if (!object.is_object()) return kNull;
  const auto member = object.find(key);
  return member == object.end() ? kNull : *member;
}

const json::array_t& ListMember(const json& object, std::string_view key) {
  const json& list = Member(object, key);
  return list.is_array() ? list.get_ref<const json::array_t&>() : kNoElements;
}

const json& UnwrapSetting(const json& value) { return value.is_object() ? Member(value, "value") : value; }

bool SettingIsDriven(const json& setting) {
  if (HasAnyOf(setting, {"user"})) return true;
  std::string script;
  if (!ReadText(setting, "script", script)) return false;
  // Without "update", a script may still give a value at the start, and change the layer when something happens. Beside
  // keyframes it gives none.
  return ExportsFunction(script, "update") || !setting.contains("animation");
}

bool HasAnyOf(const json& value, std::initializer_list<std::string_view> members) {
  return value.is_object() &&
         std::any_of(members.begin(), members.end(), [&](std::string_view key) { return value.contains(key); });
}

std::string_view TakeToken(std::string_view& text, std::string_view blanks) {
  text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
  const std::string_view token = text.substr(0, text.find_first_of(blanks));
  text.remove_prefix(token.size());
  return token;
}

bool ParseNumberToken(std::string_view text, float& out) {
  static const locale_t cLocale = newlocale(LC_ALL_MASK, "C", nullptr);
  const std::string terminated(text);
  char* end = nullptr;
  const float number = strtof_l(terminated.c_str(), &end, cLocale);
  if (end == terminated.c_str()) return false;
  out = number;
  return true;
}

template <std::size_t N>
bool ReadStrictVec(const json& value, std::array<float, N>& out) {
  const json& plain = UnwrapSetting(value);
  std::array<float, N> read{};
  if (plain.is_number()) {
    read[0] = plain.get<float>();
  } else if (plain.is_string()) {
    std::string_view text = plain.get_ref<const std::string&>();
    if (std::count(text.begin(), text.end(), ' ') != N - 1) return false;
    for (float& number : read)
      if (!ParseNumberToken(TakePiece(text), number)) return false;
  } else if (plain.is_array() && plain.size() == N) {
    for (std::size_t i = 0; i < N; ++i)
      if (!ReadNumber(plain[i], read[i])) return false;
  } else {
    return false;
  }
  out = read;
  return true;
}

template bool ReadStrictVec(const json&, std::array<float, 2>&);
template bool ReadStrictVec(const json&, std::array<float, 3>&);

bool ReadTolerantVec3(const json& value, std::array<float, 3>& out) {
  const json& plain = UnwrapSetting(value);
  if (plain.is_string()) return ReadTolerantText(plain.get_ref<const std::string&>(), out);
  if (plain.is_number()) {
    out.fill(plain.get<float>());
    return true;
  }
  if (!plain.is_array() || plain.size() < 3) return false;
  std::array<float, 3> read;
  for (std::size_t i = 0; i < 3; ++i) {
    if (!ReadNumber(plain[i], read[i])) {
      ZLOG_INFO("vector holds an element that is not a number, keeping its default");
      return false;
    }
  }
  out = read;
  return true;
}

std::optional<std::int32_t> ReadExactInteger(const json& value) {
  if (!value.is_number()) return std::nullopt;
  const double number = value.get<double>();
  using Limits = std::numeric_limits<std::int32_t>;
  if (!(number >= Limits::min() && number <= Limits::max()) || number != std::trunc(number)) return std::nullopt;
  return static_cast<std::int32_t>(number);
}

template <std::integral T>
std::optional<T> ReadWholeNumber(const json& value) {
  if (!value.is_number()) return std::nullopt;
  const double number = value.get<double>();
  if (!std::isfinite(number)) return std::nullopt;
  using Limits = std::numeric_limits<T>;
  if (number <= Limits::min()) return Limits::min();
  if (number >= Limits::max()) return Limits::max();
  return static_cast<T>(number);
}

template std::optional<std::int32_t> ReadWholeNumber(const json&);
template std::optional<std::uint32_t> ReadWholeNumber(const json&);

bool ReadText(const json& object, std::string_view key, std::string& out) {
  return ReadString(Member(object, key), out);
}

bool ReadPlainString(const json& object, std::string_view key, std::string& out) {
  return ReadString(PlainMember(object, key), out);
}

bool ReadPlainFlag(const json& object, std::string_view key, bool& out) {
  const json& value = PlainMember(object, key);
  if (!value.is_boolean()) return false;
  out = value.get<bool>();
  return true;
}

bool ReadPlainNumber(const json& object, std::string_view key, float& out) {
  return ReadNumber(PlainMember(object, key), out);
}

bool ReadPlainNumber(const json& object, std::string_view key, double& out) {
  return ReadNumber(PlainMember(object, key), out);
}

bool ReadNumberSetting(const json& object, std::string_view key, std::int32_t& out) {
  const auto number = ReadWholeNumber<std::int32_t>(PlainMember(object, key));
  if (number) out = *number;
  return number.has_value();
}

bool ReadUnsigned(const json& object, std::string_view key, std::uint32_t& out) {
  const json& value = PlainMember(object, key);
  if (value.is_number() && value.get<double>() < 0) return false;
  const auto number = ReadWholeNumber<std::uint32_t>(value);
  if (number) out = *number;
  return number.has_value();
}

template <std::size_t N>
bool ReadPlainVec(const json& object, std::string_view key, std::array<float, N>& out) {
  return ReadStrictVec(Member(object, key), out);
}

template bool ReadPlainVec(const json&, std::string_view, std::array<float, 2>&);
template bool ReadPlainVec(const json&, std::string_view, std::array<float, 3>&);

void KeepSetting(const json& object, std::string_view key, json& setting) {
  if (!object.is_object()) return;
  if (const auto member = object.find(key); member != object.end()) setting = *member;
}

bool ReadScalarSetting(const json& object, std::string_view key, float& out, json& setting) {
  KeepSetting(object, key, setting);
  return ReadPlainNumber(object, key, out);
}

bool ReadScalarSetting(const json& object, std::string_view key, bool& out, json& setting) {
  KeepSetting(object, key, setting);
  const json& value = PlainMember(object, key);
  if (value.is_number()) out = value.get<double>() != 0;
  return value.is_number() || ReadPlainFlag(object, key, out);
}

bool ReadVec3Setting(const json& object, std::string_view key, std::array<float, 3>& out, json& setting) {
  KeepSetting(object, key, setting);
  return ReadPlainVec(object, key, out);
}

bool ReadTolerantVec3Setting(const json& object, std::string_view key, std::array<float, 3>& out, json& setting) {
  KeepSetting(object, key, setting);
  return ReadTolerantVec3(Member(object, key), out);
}

}  // namespace zadaradud::wpscene
