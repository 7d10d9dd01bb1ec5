#include "source/Annotation.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <string>

#include "source/Characters.h"

namespace xlat::annotation {
namespace {

using request::RequestError;

constexpr std::string_view kSpace = "\t\n\f\r ";
constexpr std::string_view kSpaceAndCommas = "\t\n\f\r ,";
constexpr std::string_view kNumberCharacters = "0123456789+-.eE";

RequestError bad_number() { return RequestError::invalid("metadata number is invalid"); }

void skip(std::string_view& text, std::string_view characters) {
  text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
}

std::string_view number_prefix(std::string_view text) {
  return text.substr(0, text.find_first_not_of(kNumberCharacters));
}

// Where the string that begins at `at` ends: its closing quote, or nowhere.
std::size_t closing_quote(std::string_view text, std::size_t at) {
  for (++at; at < text.size(); ++at) {
    if (text[at] == '"') return at;
    if (text[at] == '\\') ++at;
  }
  return std::string_view::npos;
}

// The bracket that closes the one that the text begins with. Brackets in strings don't count.
std::size_t closing_bracket(std::string_view text) {
  const char open = text.front(), close = open == '{' ? '}' : ']';
  std::size_t depth = 0;
  for (std::size_t at = 0; at < text.size(); ++at) {
    if (text[at] == '"') {
      at = closing_quote(text, at);
      if (at == text.npos) break;
    } else if (text[at] == open) {
      ++depth;
    } else if (text[at] == close && --depth == 0) {
      return at;
    }
  }
  return std::string_view::npos;
}

// Takes the value that the text begins with out of it.
std::optional<Entry> take_value(std::string_view key, std::string_view& text) {
  Entry entry{.key = key};
  std::size_t end = 0;
  if (text.starts_with('"')) {
    end = closing_quote(text, 0);
    if (end == text.npos) return std::nullopt;
    entry.kind = Entry::Kind::String;
    entry.value = text.substr(1, end++ - 1);
  } else if (text.starts_with('{') || text.starts_with('[')) {
    end = closing_bracket(text);
    if (end == text.npos) return std::nullopt;
    entry.kind = text.front() == '{' ? Entry::Kind::Object : Entry::Kind::Array;
    entry.value = text.substr(0, ++end);
  } else {
    end = text.find(',');
    if (end == text.npos) end = text.find('}');
    end = std::min(end, text.size());
    entry.value = characters::trim(text.substr(0, end));
  }
  text.remove_prefix(end);
  return entry;
}

std::optional<float> read_float(std::string_view text) {
  if (text.starts_with('+')) {
    text.remove_prefix(1);
    if (text.starts_with('-')) return std::nullopt;
  }
  float value = 0;
  const char* end = text.data() + text.size();
  const auto [after, failure] = std::from_chars(text.data(), end, value);
  if (after != end || failure == std::errc::invalid_argument) return std::nullopt;
  if (failure == std::errc()) return value;
  // Beyond a float: either far too large or next to nothing.
  double wide = 0;
  const bool fits = std::from_chars(text.data(), end, wide).ec == std::errc();
  const bool is_huge = fits ? std::abs(wide) > 1 : text.find("e-") == text.npos && text.find("E-") == text.npos;
  return std::copysign(is_huge ? std::numeric_limits<float>::infinity() : 0.0f, text.starts_with('-') ? -1.0f : 1.0f);
}

template <std::size_t n>
response::UniformValue first(const std::vector<float>& values) {
  std::array<float, n> result;
  std::copy_n(values.begin(), n, result.begin());
  return result;
}

}  // namespace

std::optional<AnnotationJson> AnnotationJson::parse(std::string_view comment) {
  const std::size_t open = comment.find('{');
  if (open == comment.npos) return std::nullopt;
  const std::string_view object = characters::trim(comment.substr(open));
  if (closing_bracket(object) != object.size() - 1) return std::nullopt;
  return parse_object(object);
}

std::optional<AnnotationJson> AnnotationJson::parse_object(std::string_view text) {
  text = characters::trim(text);
  if (text.size() < 2 || !text.starts_with('{') || !text.ends_with('}')) return std::nullopt;
  AnnotationJson annotation;
  annotation.read(text.substr(1, text.size() - 2));
  return annotation;
}

void AnnotationJson::read(std::string_view inside) {
  for (;;) {
    skip(inside, kSpaceAndCommas);
    if (!inside.starts_with('"')) return;
    const std::size_t quote = closing_quote(inside, 0);
    if (quote == inside.npos) return;
    const std::string_view key = inside.substr(1, quote - 1);
    inside.remove_prefix(quote + 1);
    skip(inside, kSpace);
    if (!inside.starts_with(':')) return;
    inside.remove_prefix(1);
    skip(inside, kSpace);
    const auto entry = take_value(key, inside);
    if (!entry) return;
    entries_.push_back(*entry);
  }
}

const Entry* AnnotationJson::find(std::string_view key) const {
  const auto found = std::ranges::find(entries_, key, &Entry::key);
  return found == entries_.end() ? nullptr : &*found;
}

std::optional<std::string_view> AnnotationJson::string(std::string_view key) const {
  const Entry* entry = find(key);
  if (!entry || entry->kind != Entry::Kind::String) return std::nullopt;
  return entry->value;
}

Result<Default, RequestError> AnnotationJson::default_value() const {
  const Entry* entry = find("default");
  if (!entry) return Default();
  if (entry->kind == Entry::Kind::String) return Default(entry->value);
  if (entry->kind != Entry::Kind::Bare) return Default(Other());
  const std::string_view number = number_prefix(entry->value);
  if (!number.empty()) {
    const auto value = read_float(number);
    if (!value) return bad_number();
    return Default(NumberDefault{*value, number});
  }
  if (entry->value.starts_with("true")) return Default(true);
  if (entry->value.starts_with("false")) return Default(false);
  return Default(Other());
}

std::vector<std::optional<std::string_view>> AnnotationJson::components() const {
  std::vector<std::optional<std::string_view>> combos;
  const Entry* entry = find("components");
  if (!entry || entry->kind != Entry::Kind::Array) return combos;
  std::string_view rest = entry->value.substr(1);
  for (;;) {
    rest = characters::trim_start(rest);
    while (rest.starts_with(',')) rest = characters::trim_start(rest.substr(1));
    if (!rest.starts_with('{')) return combos;
    const std::size_t end = closing_bracket(rest);
    if (end == rest.npos) return combos;
    const auto component = parse_object(rest.substr(0, end + 1));
    combos.push_back(component ? component->string("combo") : std::nullopt);
    rest.remove_prefix(end + 1);
  }
}

Result<response::UniformValue, RequestError> convert_default_text(std::string_view text) {
  std::vector<float> values;
  for (std::string_view rest = text;;) {
    skip(rest, kSpaceAndCommas);
    if (rest.empty()) break;
    const std::string_view piece = rest.substr(0, rest.find_first_of(kSpaceAndCommas));
    auto value = read_float(piece);
    if (!value) value = read_float(number_prefix(piece));
    if (!value) return bad_number();
    values.push_back(*value);
    rest.remove_prefix(piece.size());
  }
  switch (values.size()) {
    case 1:
      return response::UniformValue(values[0]);
    case 2:
      return first<2>(values);
    case 3:
      return first<3>(values);
    case 4:
      return first<4>(values);
    case 16:
      return first<16>(values);
    default:
      return response::UniformValue(std::string(text));
  }
}

}  // namespace xlat::annotation
