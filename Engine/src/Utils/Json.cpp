#include "Utils/Json.h"

#include <cmath>
#include <cstring>
#include <exception>
#include <limits>
#include <utility>

#include "Platform/Dispatch/Numbers.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using nlohmann::json;

std::string Printed(const json& value) {
  try {
    return value.dump(-1, ' ', false, json::error_handler_t::replace);
  } catch (...) {
    return "<unprintable>";
  }
}

// One lookup, as its log lines name it.
struct Asked {
  const CallSite& site;
  std::string_view key;

  void LogMismatch(const json& value) const {
    ZadaradudLog(0, site.FileName(), site.line, "%s: \"%.*s\" has an unexpected type: %s", site.function,
                 static_cast<int>(key.size()), key.data(), Printed(value).c_str());
  }
  void LogBadText(const char* what, const std::string& text) const {
    ZadaradudLog(1, site.FileName(), site.line, "%s: \"%.*s\" %s: %s", site.function, static_cast<int>(key.size()),
                 key.data(), what, text.c_str());
  }
  void LogMissing() const {
    ZadaradudLog(0, site.FileName(), site.line, "%s: no \"%.*s\" in the document", site.function,
                 static_cast<int>(key.size()), key.data());
  }
};

template <std::floating_point To, class From>
To Clamped(From value) {
  return static_cast<To>(value);
}

template <std::integral To, std::integral From>
To Clamped(From value) {
  using Limits = std::numeric_limits<To>;
  if (std::cmp_less(value, Limits::min())) return Limits::min();
  if (std::cmp_greater(value, Limits::max())) return Limits::max();
  return static_cast<To>(value);
}

template <std::integral To>
To Clamped(double value) {
  using Limits = std::numeric_limits<To>;
  if (std::isnan(value)) return 0;
  if (value <= Limits::min()) return Limits::min();
  if (value >= Limits::max()) return Limits::max();
  return static_cast<To>(value);
}

// For numbers and booleans.
template <class T>
T NumberFrom(const json& value) {
  if (value.is_number_float()) return Clamped<T>(value.get_ref<const json::number_float_t&>());
  if (value.is_number_unsigned()) return Clamped<T>(value.get_ref<const json::number_unsigned_t&>());
  if (value.is_number()) return Clamped<T>(value.get_ref<const json::number_integer_t&>());
  return value.get_ref<const json::boolean_t&>() ? 1 : 0;
}

// Hands each number of a list to `take`; a list is a number, an array, or numbers in a text with one blank between.
template <class T, class Take>
bool EachNumber(const Asked& asked, const json& value, Take take) {
  if (value.is_number()) {
    take(NumberFrom<T>(value));
    return true;
  }
  if (value.is_array()) {
    for (const json& element : value) {
      if (!element.is_number() && !element.is_boolean()) {
        asked.LogMismatch(value);
        return false;
      }
      take(NumberFrom<T>(element));
    }
    return true;
  }
  if (value.is_string()) {
    const std::string& text = value.get_ref<const std::string&>();
    for (std::size_t begin = 0; begin <= text.size();) {
      const std::size_t end = std::min(text.find(' ', begin), text.size());
      std::string_view piece(text.data() + begin, end - begin);
      const bool begins = !piece.empty() && std::strchr("0123456789+-.", piece.front()) && piece.front() != '\0';
      const auto number = begins ? dispatch::takeNumber<double>(piece) : std::nullopt;
      if (!number || !std::isfinite(*number)) {
        asked.LogBadText("has a field that is not a number", text);
        return false;
      }
      take(Clamped<T>(*number));
      begin = end + 1;
    }
    return true;
  }
  asked.LogMismatch(value);
  return false;
}

bool Read(const Asked& asked, const json& value, bool& out) {
  if (!value.is_boolean()) {
    asked.LogMismatch(value);
    return false;
  }
  out = value.get_ref<const json::boolean_t&>();
  return true;
}

template <class T>
requires std::is_arithmetic_v<T>
bool Read(const Asked& asked, const json& value, T& out) {
  if (!value.is_number() && !value.is_boolean()) {
    asked.LogMismatch(value);
    return false;
  }
  out = NumberFrom<T>(value);
  return true;
}

bool Read(const Asked& asked, const json& value, std::string& out) {
  if (!value.is_string()) {
    asked.LogMismatch(value);
    return false;
  }
  out = value.get_ref<const std::string&>();
  return true;
}

bool Read(const Asked& asked, const json& value, std::vector<float>& out) {
  std::vector<float> numbers;
  if (!EachNumber<float>(asked, value, [&](float number) { numbers.push_back(number); })) return false;
  out = std::move(numbers);
  return true;
}

template <class T, std::size_t N>
bool Read(const Asked& asked, const json& value, std::array<T, N>& out) {
  std::array<T, N> numbers{};
  std::size_t count = 0;
  const auto take = [&](T number) {
    if (count < N) numbers[count] = number;
    ++count;
  };
  if (!EachNumber<T>(asked, value, take)) return false;
  if (count != N && !value.is_number()) {
    asked.LogBadText("has the wrong number of elements", Printed(value));
    return false;
  }
  out = numbers;
  return true;
}

}  // namespace

template <JsonReadable T>
bool GetJsonValue(const json& node, std::string_view key, T& out, JsonLookup lookup, CallSite site) {
  const Asked asked{site, key};
  try {
    const json* datum = &node;
    if (lookup.lookupKey) {
      const auto member = node.is_object() ? node.find(key) : node.end();
      if (member == node.end() || member->is_null()) {
        if (lookup.logMissing) asked.LogMissing();
        return false;
      }
      datum = &*member;
    }
    if (datum->is_object()) {
      if (const auto inner = datum->find("value"); inner != datum->end()) datum = &*inner;
    }
    return Read(asked, *datum, out);
  } catch (const std::exception& error) {
    asked.LogBadText("could not be read", error.what());
  }
  return false;
}

template bool GetJsonValue(const json&, std::string_view, bool&, JsonLookup, CallSite);
template bool GetJsonValue(const json&, std::string_view, int&, JsonLookup, CallSite);
template bool GetJsonValue(const json&, std::string_view, unsigned&, JsonLookup, CallSite);
template bool GetJsonValue(const json&, std::string_view, float&, JsonLookup, CallSite);
template bool GetJsonValue(const json&, std::string_view, double&, JsonLookup, CallSite);
template bool GetJsonValue(const json&, std::string_view, std::string&, JsonLookup, CallSite);
template bool GetJsonValue(const json&, std::string_view, std::vector<float>&, JsonLookup, CallSite);
template bool GetJsonValue(const json&, std::string_view, std::array<int, 3>&, JsonLookup, CallSite);
template bool GetJsonValue(const json&, std::string_view, std::array<float, 2>&, JsonLookup, CallSite);
template bool GetJsonValue(const json&, std::string_view, std::array<float, 3>&, JsonLookup, CallSite);

}  // namespace zadaradud
