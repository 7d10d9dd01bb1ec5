#include "preprocess/Condition.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <vector>

#include "base/Text.h"
#include "source/Characters.h"

namespace xlat::preprocess::expr {
namespace {

using namespace characters;

constexpr int kDepthLimit = 200;
constexpr std::size_t kChainLimit = 16;

enum class Kind : std::uint8_t { Number, Ident, OrOr, AndAnd, Not, EqEq, NotEq, Lt, Le, Gt, Ge, LParen, RParen };

struct Token {
  Kind kind = Kind::Number;
  std::string_view text;
  std::int64_t number = 0;
};

using Value = std::variant<std::int64_t, double, bool>;

// A value, with the macro that it came from when it is a name standing alone.
struct Operand {
  std::string_view name;
  Value value;
};

std::string in_ticks(std::string_view text) { return '`' + std::string(text) + '`'; }
std::string unsupported(const std::string& detail) { return "#if expression is unsupported: " + detail; }

std::string describe(const Token& token) {
  return in_ticks(token.kind == Kind::Number ? std::to_string(token.number) : token.text);
}

std::uint32_t code_point(std::string_view character) {
  const auto lead = static_cast<unsigned char>(character.front());
  if (character.size() == 1) return lead;
  std::uint32_t code = lead & (0xFF >> (character.size() + 1));
  for (char c : character.substr(1)) code = code << 6 | (static_cast<unsigned char>(c) & 0x3F);
  return code;
}

// The first character of the text, written so that it is visible.
std::string escaped_character(std::string_view text) {
  const char c = text.front();
  if (c == '\\' || c == '\'' || c == '"') return {'\\', c};
  if (c == '\t') return "\\t";
  if (c == '\r') return "\\r";
  if (c == '\n') return "\\n";
  if (c >= ' ' && c <= '~') return {c};
  char digits[8];
  const std::uint32_t code = code_point(text.substr(0, text::character_size(text, 0)));
  return "\\u{" + std::string(digits, std::to_chars(digits, digits + sizeof digits, code, 16).ptr) + '}';
}

// Takes the first token off the text. Without one it takes everything, and gives nothing.
Result<std::optional<Token>, std::string> take_token(std::string_view& text) {
  struct Symbol {
    std::string_view text;
    Kind kind;
  };
  static constexpr Symbol kSymbols[] = {{"||", Kind::OrOr},  {"&&", Kind::AndAnd}, {"==", Kind::EqEq},
                                        {"!=", Kind::NotEq}, {"<=", Kind::Le},     {">=", Kind::Ge},
                                        {"!", Kind::Not},    {"<", Kind::Lt},      {">", Kind::Gt},
                                        {"(", Kind::LParen}, {")", Kind::RParen}};
  while (!text.empty() && is_ascii_space(text.front())) text.remove_prefix(1);
  Token token;
  if (text.empty() || text.front() == ';') {
    if (!text.empty() && !trim(text.substr(1)).empty()) return std::string("text after the `;` terminator");
    text = {};
    return std::optional<Token>();
  } else if (is_digit(text.front())) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), token.number);
    token.text = text.substr(0, end - text.data());
    if (error != std::errc{}) return "the integer literal " + in_ticks(token.text) + " is out of range";
  } else if (begins_name(text.front())) {
    token = {Kind::Ident, leading_word(text)};
  } else {
    const auto* symbol = std::ranges::find_if(kSymbols, [&](const Symbol& s) { return text.starts_with(s.text); });
    if (symbol == std::end(kSymbols)) return "the character " + in_ticks(escaped_character(text)) + " is not allowed";
    token = {symbol->kind, symbol->text};
  }
  text.remove_prefix(token.text.size());
  return std::optional(token);
}

std::size_t leading_digits(std::string_view text) { return std::ranges::find_if_not(text, is_digit) - text.begin(); }

bool is_true(const Value& value) {
  return std::visit([](auto v) { return v != 0; }, value);
}

std::string_view trimmed_value(const MacroTable& macros, std::string_view name) {
  const std::string* value = macros.value(name);
  return value ? trim(*value) : std::string_view();
}

bool compare(Kind kind, auto left, auto right) {
  switch (kind) {
    case Kind::EqEq:
      return left == right;
    case Kind::NotEq:
      return left != right;
    case Kind::Lt:
      return left < right;
    case Kind::Le:
      return left <= right;
    case Kind::Gt:
      return left > right;
    default:
      return left >= right;
  }
}

bool compare(Kind kind, const Value& left, const Value& right) {
  const auto* a = std::get_if<std::int64_t>(&left);
  const auto* b = std::get_if<std::int64_t>(&right);
  if (a && b) return compare(kind, *a, *b);
  const auto real = [](const Value& value) { return std::visit([](auto v) { return static_cast<double>(v); }, value); };
  return compare(kind, real(left), real(right));
}

// Each step gives its value, or nothing once `failure` says why. Every token of the text must be a good one.
class Parser {
 public:
  Parser(std::string_view text, const MacroTable& macros) : rest_(text), macros_(macros) { advance(); }

  std::optional<Value> condition() {
    const std::optional<Value> value = any_of();
    if (value && next_) return fail("unexpected " + describe(*next_) + " after the expression");
    return value;
  }

  const std::string& failure() const { return failure_; }

 private:
  std::nullopt_t fail(const std::string& detail) {
    failure_ = unsupported(detail);
    return std::nullopt;
  }

  void advance() { next_ = *take_token(rest_); }
  bool next_is(Kind kind) const { return next_ && next_->kind == kind; }
  bool next_is_comparison() const { return next_ && next_->kind >= Kind::EqEq && next_->kind <= Kind::Ge; }

  // Every operand is evaluated, also when the result is certain: a bad one anywhere fails the expression.
  std::optional<Value> any_of() {
    std::optional<Value> value = all_of();
    while (value && next_is(Kind::OrOr)) {
      advance();
      const std::optional<Value> right = all_of();
      if (!right) return std::nullopt;
      value = std::int64_t{is_true(*value) || is_true(*right)};
    }
    return value;
  }

  std::optional<Value> all_of() {
    std::optional<Value> value = comparison();
    while (value && next_is(Kind::AndAnd)) {
      advance();
      const std::optional<Value> right = comparison();
      if (!right) return std::nullopt;
      value = std::int64_t{is_true(*value) && is_true(*right)};
    }
    return value;
  }

  std::optional<Value> comparison() {
    std::optional<Operand> left = nested_operand();
    while (left && next_is_comparison()) {
      const Kind kind = next_->kind;
      advance();
      const std::optional<Operand> right = nested_operand();
      if (!right) return std::nullopt;
      const std::optional<Value> a = comparable(*left);
      const std::optional<Value> b = a ? comparable(*right) : std::nullopt;
      if (!b) return std::nullopt;
      left = Operand{{}, std::int64_t{compare(kind, *a, *b)}};
    }
    return left ? std::optional(left->value) : std::nullopt;
  }

  std::optional<Operand> nested_operand() {
    if (++depth_ > kDepthLimit) return fail("the expression is nested too deeply");
    const std::optional<Operand> value = operand();
    --depth_;
    return value;
  }

  std::optional<Operand> operand() {
    if (!next_) return fail("the expression ends where a value was expected");
    const Token token = *next_;
    advance();
    switch (token.kind) {
      case Kind::Number:
        return Operand{{}, token.number};
      case Kind::Ident:
        return Operand{token.text, value_of(token.text)};
      case Kind::Not: {
        const std::optional<Operand> inner = nested_operand();
        if (!inner) return std::nullopt;
        return Operand{{}, std::int64_t{!is_true(inner->value)}};
      }
      case Kind::LParen: {
        const std::optional<Value> inner = any_of();
        if (!inner) return std::nullopt;
        if (!next_is(Kind::RParen)) return fail("a `(` is not closed");
        advance();
        return Operand{{}, *inner};
      }
      default:
        return fail("unexpected " + describe(token));
    }
  }

  Value value_of(std::string_view name) const {
    if (!macros_.has(name)) return std::int64_t{0};
    const std::string_view text = trimmed_value(macros_, name);
    if (const auto number = plain_number(text)) return std::visit([](auto n) -> Value { return n; }, *number);
    return is_on(text);
  }

  // Whether a macro with this text counts as switched on: anything does but zero, also in brackets or by another name.
  bool is_on(std::string_view text) const {
    for (std::size_t links = 0; is_name(text) && macros_.has(text) && links < kChainLimit; ++links)
      text = trimmed_value(macros_, text);
    const bool in_brackets = text.starts_with('(') && text.ends_with(')');
    const auto number = plain_number(in_brackets ? trim(text.substr(1, text.size() - 2)) : text);
    return number ? std::visit([](auto n) { return n != 0; }, *number) : !text.empty();
  }

  // The number behind the operand. A macro whose value is another macro's name stands for that macro's number.
  std::optional<Value> comparable(const Operand& operand) {
    if (!std::holds_alternative<bool>(operand.value)) return operand.value;
    const std::string_view first = operand.name;
    if (first.empty()) return fail("a value that is not a number cannot be compared");
    std::vector<std::string_view> chain = {first};
    while (true) {
      const std::string_view current = chain.back();
      const std::string_view next = trimmed_value(macros_, current);
      if (const auto number = plain_number(next)) return std::visit([](auto n) -> Value { return n; }, *number);
      if (!is_name(next)) return fail(in_ticks(current) + " is not a number and cannot be compared");
      if (chain.size() > kChainLimit)
        return fail("the macro chain from " + in_ticks(first) + " is longer than " + std::to_string(kChainLimit) +
                    " links");
      if (!macros_.has(next))
        return fail(in_ticks(next) + " (the value of " + in_ticks(current) + ") is not defined, so " + in_ticks(first) +
                    " cannot be compared");
      if (std::ranges::find(chain, next) != chain.end())
        return fail("the macro chain from " + in_ticks(first) + " loops back to " + in_ticks(next));
      chain.push_back(next);
    }
  }

  std::string_view rest_;
  std::optional<Token> next_;
  const MacroTable& macros_;
  int depth_ = 0;
  std::string failure_;
};

}  // namespace

std::optional<std::variant<std::int64_t, double>> plain_number(std::string_view text) {
  const bool has_sign = text.starts_with('+') || text.starts_with('-');
  const std::string_view digits = text.substr(has_sign ? 1 : 0);
  if (text.starts_with('+')) text = digits;
  const char* const end = text.data() + text.size();
  const std::size_t point = leading_digits(digits);
  if (point == 0) return std::nullopt;
  if (point == digits.size()) {
    std::int64_t number = 0;
    return std::from_chars(text.data(), end, number).ec == std::errc{} ? std::optional(number) : std::nullopt;
  }
  const std::string_view fraction = digits.substr(point + 1);
  if (digits[point] != '.' || fraction.empty() || leading_digits(fraction) != fraction.size()) return std::nullopt;
  double number = 0;
  if (std::from_chars(text.data(), end, number).ec == std::errc::result_out_of_range) {
    const bool huge = digits.substr(0, point).find_first_not_of('0') != digits.npos;
    number = huge ? std::numeric_limits<double>::infinity() : 0.0;
    if (text.starts_with('-')) number = -number;
  }
  return number;
}

Result<bool, std::string> evaluate(std::string_view text, const MacroTable& macros) {
  bool empty = true;
  for (std::string_view rest = text; !rest.empty();) {
    const Result<std::optional<Token>, std::string> token = take_token(rest);
    if (!token) return unsupported(token.error());
    if (*token) empty = false;
  }
  if (empty) return std::string("#if expects an expression");
  Parser parser(text, macros);
  const std::optional<Value> value = parser.condition();
  if (!value) return parser.failure();
  return is_true(*value);
}

std::optional<std::string> runtime_token(std::string_view text) {
  bool after_operand = false;
  while (!text.empty()) {
    const char c = text.front();
    std::size_t size = 1;
    if (is_digit(c) || (c == '.' && !after_operand && text.size() > 1 && is_digit(text[1]))) {
      const auto continues = [&](std::size_t at) {
        const char previous = text[at - 1];
        return continues_name(text[at]) || text[at] == '.' ||
               ((text[at] == '+' || text[at] == '-') && (previous == 'e' || previous == 'E'));
      };
      while (size < text.size() && continues(size)) ++size;
      after_operand = true;
    } else if (begins_name(c)) {
      size = leading_word(text).size();
      after_operand = true;
    } else if (c == ')') {
      after_operand = true;
    } else if (std::string_view("(!=<>&|+-*/%^~?:;").find(c) != std::string_view::npos) {
      after_operand = false;
    } else if (!is_ascii_space(c) || c == '\v') {
      return in_ticks(escaped_character(text));
    }
    text.remove_prefix(size);
  }
  return std::nullopt;
}

}  // namespace xlat::preprocess::expr
