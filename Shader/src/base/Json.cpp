#include "base/Json.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "source/Characters.h"

namespace xlat::json {
namespace {

using characters::is_digit;

constexpr unsigned kDeepestContainer = 127;

void append_utf8(std::string& text, std::uint32_t code) {
  const auto put = [&](std::uint32_t byte) { text += static_cast<char>(byte); };
  if (code < 0x80) return put(code);
  if (code < 0x800) {
    put(0xC0 | code >> 6);
  } else {
    if (code < 0x10000) {
      put(0xE0 | code >> 12);
    } else {
      put(0xF0 | code >> 18);
      put(0x80 | (code >> 12 & 0x3F));
    }
    put(0x80 | (code >> 6 & 0x3F));
  }
  put(0x80 | (code & 0x3F));
}

// Each read_ function leaves `at_` behind what it read. The first failure is kept in `error_`, and every reader returns
// false from then on.
class Parser {
 public:
  explicit Parser(std::string_view text) : text_(text) {}

  Result<Value, JsonError> document() {
    Value value;
    skip_blanks();
    if (!read_value(value, 0)) return std::move(error_);
    skip_blanks();
    if (at_ != text_.size()) return JsonError{"unexpected trailing characters after the document", at_};
    return value;
  }

 private:
  bool fail(const char* message, std::size_t offset) {
    error_ = {message, offset};
    return false;
  }
  bool fail(const char* message) { return fail(message, at_); }

  bool next_is(char c) const { return at_ < text_.size() && text_[at_] == c; }
  bool take(char c) {
    if (!next_is(c)) return false;
    ++at_;
    return true;
  }

  void skip_blanks() {
    while (next_is(' ') || next_is('\n') || next_is('\t') || next_is('\r')) ++at_;
  }

  bool skip_digits() {
    const std::size_t start = at_;
    while (at_ < text_.size() && is_digit(text_[at_])) ++at_;
    return at_ > start;
  }

  bool read_value(Value& value, unsigned depth) {
    if (at_ == text_.size()) return fail("unexpected end of document");
    switch (text_[at_]) {
      case '"':
        return read_string(value.kind.emplace<std::string>());
      case '[':
        return read_array(value.kind.emplace<Array>(), depth);
      case '{':
        return read_object(value.kind.emplace<Object>(), depth);
      case 't':
        value.kind = true;
        return read_literal("true");
      case 'f':
        value.kind = false;
        return read_literal("false");
      case 'n':
        value.kind = Null{};
        return read_literal("null");
      default:
        break;
    }
    if (!next_is('-') && !is_digit(text_[at_])) return fail("unexpected character");
    return read_number(value.kind.emplace<Number>());
  }

  bool read_literal(std::string_view literal) {
    if (!text_.substr(at_).starts_with(literal)) return fail("invalid literal");
    at_ += literal.size();
    return true;
  }

  bool read_number(Number& number) {
    const std::size_t start = at_;
    take('-');
    if (!take('0') && !skip_digits()) return fail("a number needs digits");
    if (take('.') && !skip_digits()) return fail("a fraction needs digits");
    if (take('e') || take('E')) {
      if (!take('+')) take('-');
      if (!skip_digits()) return fail("an exponent needs digits");
    }
    number.text = text_.substr(start, at_ - start);
    return true;
  }

  bool read_string(std::string& result) {
    ++at_;
    while (true) {
      const std::size_t start = at_;
      while (at_ < text_.size() && text_[at_] != '"' && text_[at_] != '\\' &&
             static_cast<unsigned char>(text_[at_]) >= 0x20)
        ++at_;
      result.append(text_, start, at_ - start);
      if (at_ == text_.size()) return fail("unterminated string");
      if (take('"')) return true;
      if (!take('\\')) return fail("control character in string");
      if (!read_escape(result)) return false;
    }
  }

  bool read_escape(std::string& result) {
    if (at_ == text_.size()) return fail("unterminated escape");
    switch (text_[at_++]) {
      case '"':
        result += '"';
        return true;
      case '\\':
        result += '\\';
        return true;
      case '/':
        result += '/';
        return true;
      case 'b':
        result += '\b';
        return true;
      case 'f':
        result += '\f';
        return true;
      case 'n':
        result += '\n';
        return true;
      case 'r':
        result += '\r';
        return true;
      case 't':
        result += '\t';
        return true;
      case 'u':
        return read_code_point(result);
      default:
        return fail("invalid escape");
    }
  }

  bool read_code_point(std::string& result) {
    std::uint32_t code = 0;
    if (!read_code_unit(code)) return false;
    if (code >= 0xDC00 && code < 0xE000) return fail("unpaired low surrogate");
    if (code >= 0xD800 && code < 0xDC00) {
      if (!text_.substr(at_).starts_with("\\u")) return fail("a high surrogate needs a low surrogate");
      at_ += 2;
      std::uint32_t low = 0;
      if (!read_code_unit(low)) return false;
      if (low < 0xDC00 || low >= 0xE000) return fail("invalid low surrogate");
      code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
    }
    append_utf8(result, code);
    return true;
  }

  bool read_code_unit(std::uint32_t& unit) {
    const std::string_view digits = text_.substr(at_, 4);
    const char* end = digits.data() + digits.size();
    if (digits.size() < 4 || std::from_chars(digits.data(), end, unit, 16).ptr != end)
      return fail("a \\u escape needs four hex digits");
    at_ += 4;
    return true;
  }

  bool read_array(Array& items, unsigned depth) {
    if (depth > kDeepestContainer) return fail("nesting is too deep");
    ++at_;
    skip_blanks();
    if (take(']')) return true;
    while (true) {
      if (!read_value(items.emplace_back(), depth + 1)) return false;
      skip_blanks();
      if (take(']')) return true;
      if (!take(',')) return fail("expected `,` or `]`");
      skip_blanks();
    }
  }

  bool read_object(Object& members, unsigned depth) {
    if (depth > kDeepestContainer) return fail("nesting is too deep");
    ++at_;
    skip_blanks();
    if (take('}')) return true;
    while (true) {
      skip_blanks();
      if (!next_is('"')) return fail("expected a string key");
      Member& member = members.emplace_back();
      if (!read_string(member.key)) return false;
      skip_blanks();
      if (!take(':')) return fail("expected `:` after the key");
      skip_blanks();
      if (!read_value(member.value, depth + 1)) return false;
      skip_blanks();
      if (take('}')) return true;
      if (!take(',')) return fail("expected `,` or `}`");
    }
  }

  std::string_view text_;
  std::size_t at_ = 0;
  JsonError error_;
};

// Whether the decimal text of a number that no double can hold is too large, rather than too close to zero.
bool is_huge(std::string_view text) {
  const std::size_t mark = text.find_first_of("eE");
  const std::string_view digits = text.substr(0, mark);
  const std::size_t first = digits.find_first_of("123456789");
  const std::size_t point = std::min(digits.find('.'), digits.size());
  if (first == digits.npos) return false;
  if (mark == text.npos) return first < point;
  const std::string_view exponent = text.substr(mark + 1);
  if (exponent.starts_with('-')) {
    // Only a long row of digits before the point can outweigh it.
    std::size_t shift = 0;
    const char* end = exponent.data() + exponent.size();
    return std::from_chars(exponent.data() + 1, end, shift).ec == std::errc() && first < point && point - first > shift;
  }
  std::size_t shift = 0;
  const std::string_view plain = exponent.substr(exponent.starts_with('+') ? 1 : 0);
  if (std::from_chars(plain.data(), plain.data() + plain.size(), shift).ec != std::errc()) return true;
  return first < point || shift > first - point;
}

}  // namespace

bool Number::is_integer() const { return text.find_first_of(".eE") == text.npos; }

std::optional<double> Number::as_f64() const {
  double value = 0;
  const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (failure == std::errc()) return std::isinf(value) ? std::nullopt : std::optional(value);
  if (is_huge(text)) return std::nullopt;
  return text.starts_with('-') ? -0.0 : 0.0;
}

std::optional<std::uint64_t> Number::as_u64() const {
  std::uint64_t value = 0;
  const char* end = text.data() + text.size();
  const auto [after, failure] = std::from_chars(text.data(), end, value);
  if (failure != std::errc() || after != end) return std::nullopt;
  return value;
}

Result<Value, JsonError> parse(std::string_view text) { return Parser(text).document(); }

std::string null() { return "null"; }

std::string boolean(bool value) { return value ? "true" : "false"; }

std::string string(std::string_view text) {
  constexpr std::string_view digits = "0123456789abcdef";
  std::string result;
  result.reserve(text.size() + 2);
  result += '"';
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    switch (c) {
      case '\t':
        result += "\\t";
        break;
      case '\n':
        result += "\\n";
        break;
      case '\r':
        result += "\\r";
        break;
      case '"':
        result += "\\\"";
        break;
      case '\\':
        result += "\\\\";
        break;
      default:
        if (byte >= 0x20 && byte != 0x7F) {
          result += c;
        } else {
          result += "\\u00";
          result += digits[byte >> 4];
          result += digits[byte & 15];
        }
    }
  }
  return result += '"';
}

std::optional<std::string> f32_token(float value) {
  if (!std::isfinite(value)) return std::nullopt;
  // The shortest digits come as "d.ddde±xx"; only their point has to move.
  char text[32];
  const char* end = std::to_chars(text, text + sizeof text, std::fabs(value), std::chars_format::scientific).ptr;
  const char* mark = std::find(static_cast<const char*>(text), end, 'e');
  int exponent = 0;
  std::from_chars(mark + (mark[1] == '+' ? 2 : 1), end, exponent);
  std::string digits(static_cast<const char*>(text), mark);
  std::erase(digits, '.');

  std::string result = std::signbit(value) ? "-" : "";
  if (exponent < 0) return result + "0." + std::string(static_cast<std::size_t>(-exponent - 1), '0') + digits;
  const auto whole = static_cast<std::size_t>(exponent) + 1;
  if (digits.size() <= whole) return result + digits + std::string(whole - digits.size(), '0');
  return result + digits.substr(0, whole) + '.' + digits.substr(whole);
}

std::string object(std::span<const std::pair<std::string_view, std::string>> members) {
  std::string text = "{";
  for (const auto& [key, value] : members) {
    if (text.size() > 1) text += ',';
    text += string(key);
    text += ':';
    text += value;
  }
  return text += '}';
}

}  // namespace xlat::json
