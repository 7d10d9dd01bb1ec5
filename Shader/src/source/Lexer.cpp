#include "source/Lexer.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <iterator>
#include <utility>

#include "base/NameTable.h"
#include "base/Text.h"
#include "source/Characters.h"

namespace xlat::lexer {
namespace {

using characters::begins_name;
using characters::is_digit;

struct OperatorInfo {
  std::string_view text;
  Precedence precedence;
};

// In the order of Operator::Code.
constexpr std::array<OperatorInfo, 42> kOperators{{
    {"++", Precedence::Unary},         {"--", Precedence::Unary},         {"<<=", Precedence::Assignment},
    {">>=", Precedence::Assignment},   {"+=", Precedence::Assignment},    {"-=", Precedence::Assignment},
    {"*=", Precedence::Assignment},    {"/=", Precedence::Assignment},    {"%=", Precedence::Assignment},
    {"&=", Precedence::Assignment},    {"^=", Precedence::Assignment},    {"|=", Precedence::Assignment},
    {"<<", Precedence::Shift},         {">>", Precedence::Shift},         {"<=", Precedence::Relational},
    {">=", Precedence::Relational},    {"==", Precedence::Equality},      {"!=", Precedence::Equality},
    {"&&", Precedence::LogicalAnd},    {"||", Precedence::LogicalOr},     {"^^", Precedence::LogicalXor},
    {"+", Precedence::Additive},       {"-", Precedence::Additive},       {"*", Precedence::Multiplicative},
    {"/", Precedence::Multiplicative}, {"%", Precedence::Multiplicative}, {"=", Precedence::Assignment},
    {"!", Precedence::Unary},          {"<", Precedence::Relational},     {">", Precedence::Relational},
    {"&", Precedence::BitAnd},         {"|", Precedence::BitOr},          {"^", Precedence::BitXor},
    {"~", Precedence::Unary},          {"?", Precedence::Conditional},    {":", Precedence::Conditional},
    {".", Precedence::Postfix},        {"(", Precedence::Postfix},        {")", Precedence::Postfix},
    {"[", Precedence::Postfix},        {"]", Precedence::Postfix},        {",", Precedence::Comma},
}};

constexpr std::uint8_t kNoOperator = 0xFF;
constexpr std::size_t kFirstOneCharacterOperator = Operator::Add;
constexpr auto kOneCharacterOperators = [] {
  std::array<std::uint8_t, 256> codes{};
  codes.fill(kNoOperator);
  for (std::size_t code = kFirstOneCharacterOperator; code < kOperators.size(); ++code) {
    codes[static_cast<unsigned char>(kOperators[code].text.front())] = static_cast<std::uint8_t>(code);
  }
  return codes;
}();

struct KnownWord {
  std::string_view name;
  TokenKind kind;
  std::uint8_t code;           // of a keyword
  std::string_view canonical;  // of a type
};

// Keywords in the order of Keyword::Code, then types.
constexpr std::string_view kKeywords[] = {
    "attribute", "const",  "do",     "else",   "for",     "if",      "in",   "layout", "out",
    "precision", "return", "struct", "switch", "uniform", "varying", "void", "while",
};
constexpr std::pair<std::string_view, std::string_view> kPrimitiveTypes[] = {
    {"int", "int"},
    {"uint", "uint"},
    {"bool", "bool"},
    {"float", "float"},
    {"double", "double"},
    {"vec2", "vec2"},
    {"vec3", "vec3"},
    {"vec4", "vec4"},
    {"ivec2", "ivec2"},
    {"ivec3", "ivec3"},
    {"ivec4", "ivec4"},
    {"uvec2", "uvec2"},
    {"uvec3", "uvec3"},
    {"uvec4", "uvec4"},
    {"bvec2", "bvec2"},
    {"bvec3", "bvec3"},
    {"bvec4", "bvec4"},
    {"mat2", "mat2"},
    {"mat3", "mat3"},
    {"mat4", "mat4"},
    {"mat2x2", "mat2"},
    {"mat3x3", "mat3"},
    {"mat4x4", "mat4"},
    {"mat2x3", "mat2x3"},
    {"mat2x4", "mat2x4"},
    {"mat3x2", "mat3x2"},
    {"mat3x4", "mat3x4"},
    {"mat4x2", "mat4x2"},
    {"mat4x3", "mat4x3"},
    {"sampler2D", "sampler2D"},
    {"samplerCube", "samplerCube"},
    {"sampler2DArray", "sampler2DArray"},
};

constexpr auto kKnownWords = [] {
  std::array<KnownWord, std::size(kKeywords) + std::size(kPrimitiveTypes)> words{};
  std::size_t count = 0;
  for (std::string_view keyword : kKeywords) {
    words[count] = {keyword, TokenKind::Keyword, static_cast<std::uint8_t>(count), {}};
    ++count;
  }
  for (auto [word, canonical] : kPrimitiveTypes) words[count++] = {word, TokenKind::TypeName, 0, canonical};
  return NameTable(words);
}();

constexpr bool is_hex_digit(char c) { return is_digit(c) || (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f'); }
// Unlike a search in a view, this unrolls into a few comparisons.
template <std::size_t N>
constexpr bool is_one_of(char c, const char (&characters)[N]) {
  return std::find(characters, characters + N - 1, c) != characters + N - 1;
}
constexpr bool is_line_end(char c) { return c == '\n' || c == '\r'; }

constexpr auto kWordCharacters = [] {
  std::array<bool, 256> table{};
  for (unsigned char c = 0; c < 128; ++c) table[c] = characters::continues_name(static_cast<char>(c));
  return table;
}();

bool is_word_character(char c) { return kWordCharacters[static_cast<unsigned char>(c)]; }

// One walk over a text.
class Lexer {
 public:
  explicit Lexer(std::string_view text) : text_(text) { tokens_.reserve(text.size() / 3); }

  std::vector<Token> run() {
    while (pos_ < text_.size()) step();
    return std::move(tokens_);
  }

 private:
  // The character at `at`, or NUL past the end: no rule below continues over a NUL.
  char at(std::size_t at) const { return at < text_.size() ? text_[at] : '\0'; }

  void push(TokenKind kind, std::size_t end, std::uint8_t code = 0) {
    push(kind, end, code, {text_.data() + pos_, end - pos_});
  }
  void push(TokenKind kind, std::size_t end, std::uint8_t code, std::string_view text) {
    tokens_.push_back({text, static_cast<std::uint32_t>(pos_), static_cast<std::uint32_t>(end), kind, code});
    pos_ = end;
  }

  void step() {
    const char c = text_[pos_];
    switch (c) {
      case '\t':
      case '\n':
      case '\f':
      case '\r':
      case ' ':
        ++pos_;
        return;
      case '"':
        return string();
      case '#':
        return push(TokenKind::Directive, directive_end());
      case '{':
        return push(TokenKind::LBrace, pos_ + 1);
      case '}':
        return push(TokenKind::RBrace, pos_ + 1);
      case ';':
        return push(TokenKind::Semi, pos_ + 1);
      case ',':
        return push(TokenKind::Comma, pos_ + 1);
      case '/':
        if (at(pos_ + 1) == '*') return block_comment();
        if (at(pos_ + 1) == '/') return line_comment();
        return operator_or_other();
      default:
        if (begins_name(c)) return word();
        if (is_digit(c) || (c == '.' && is_digit(at(pos_ + 1)))) return push(TokenKind::Number, number_end());
        return operator_or_other();
    }
  }

  // An unclosed quote is a stray character, and what follows it is read as usual.
  void string() {
    if (pos_ < no_quote_before_) return push(TokenKind::Other, pos_ + 1);
    std::size_t end = pos_ + 1;
    while (end < text_.size() && text_[end] != '"' && !is_line_end(text_[end])) {
      const bool escapes = text_[end] == '\\' && end + 1 < text_.size() && !is_line_end(text_[end + 1]);
      end += escapes ? 2 : 1;
    }
    if (at(end) == '"') {
      push(TokenKind::Str, end + 1);
    } else {
      no_quote_before_ = end;
      push(TokenKind::Other, pos_ + 1);
    }
  }

  std::size_t directive_end() const {
    for (std::size_t from = pos_;;) {
      const std::size_t feed = text_.find('\n', from);
      if (feed == std::string_view::npos) return text_.size();
      const std::size_t line_end = feed > pos_ && text_[feed - 1] == '\r' ? feed - 1 : feed;
      if (text_[line_end - 1] != '\\') return line_end;
      from = feed + 1;
    }
  }

  void block_comment() {
    if (!no_comment_end_) {
      const std::size_t end = text_.find("*/", pos_ + 2);
      if (end != std::string_view::npos) {
        pos_ = end + 2;
        return;
      }
      no_comment_end_ = true;
    }
    push(TokenKind::Op, pos_ + 1, Operator::Div);
  }

  void line_comment() {
    std::size_t first = pos_ + 2;
    while (at(first) == ' ' || at(first) == '\t') ++first;
    if (at(first) == '{' || starts_setting(first)) {
      push(TokenKind::Annotation, std::find_if(text_.begin() + first, text_.end(), is_line_end) - text_.begin());
    } else {
      pos_ = std::min(text_.find('\n', first), text_.size());
    }
  }

  // `[COMBO]` and its like.
  bool starts_setting(std::size_t first) const {
    if (at(first) != '[') return false;
    std::size_t end = first + 1;
    while ((at(end) >= 'A' && at(end) <= 'Z') || is_digit(at(end)) || at(end) == '_') ++end;
    return end > first + 1 && at(end) == ']';
  }

  std::size_t number_end() const {
    std::size_t end = pos_;
    auto digits = [&] {
      while (is_digit(at(end))) ++end;
    };
    if (at(end) == '0' && (at(end + 1) == 'x' || at(end + 1) == 'X') && is_hex_digit(at(end + 2))) {
      end += 2;
      while (is_hex_digit(at(end))) ++end;
      while (at(end) == 'u' || at(end) == 'U' || at(end) == 'l' || at(end) == 'L') ++end;
      return end;
    }
    digits();
    if (at(end) == '.') {
      ++end;
      digits();
    }
    if (at(end) == 'e' || at(end) == 'E') {
      const std::size_t exponent = end + (at(end + 1) == '+' || at(end + 1) == '-' ? 2 : 1);
      if (is_digit(at(exponent))) {
        end = exponent;
        digits();
      }
    }
    while (is_one_of(at(end), "FLUflu")) ++end;
    return end;
  }

  void word() {
    std::size_t end = pos_ + 1;
    while (end < text_.size() && is_word_character(text_[end])) ++end;
    const std::string_view word = text_.substr(pos_, end - pos_);
    const KnownWord* known = kKnownWords.find(word);
    if (!known) return push(TokenKind::Ident, end);
    push(known->kind, end, known->code, known->kind == TokenKind::TypeName ? known->canonical : word);
  }

  void operator_or_other() {
    // Every operator of several characters goes on with one of these.
    if (is_one_of(at(pos_ + 1), "=+-<>&|^")) {
      for (std::size_t length = std::min<std::size_t>(3, text_.size() - pos_); length > 1; --length)
        if (auto op = Operator::parse(text_.substr(pos_, length))) return push(TokenKind::Op, pos_ + length, op->code);
    }
    const std::uint8_t code = kOneCharacterOperators[static_cast<unsigned char>(text_[pos_])];
    if (code != kNoOperator) return push(TokenKind::Op, pos_ + 1, code);
    push(TokenKind::Other, pos_ + text::character_size(text_, pos_));
  }

  std::string_view text_;
  std::size_t pos_ = 0;
  std::vector<Token> tokens_;

  // What a vain search has shown, so that no other is made: many unclosed comments or strings would cost quadratic
  // time.
  bool no_comment_end_ = false;
  std::size_t no_quote_before_ = 0;  // the quotes up to here are all escaped
};

}  // namespace

std::optional<Keyword> Keyword::parse(std::string_view word) {
  const KnownWord* known = kKnownWords.find(word);
  if (!known || known->kind != TokenKind::Keyword) return std::nullopt;
  return static_cast<Code>(known->code);
}

std::optional<Operator> Operator::parse(std::string_view text) {
  if (text.size() == 1) {
    const auto code = kOneCharacterOperators[static_cast<unsigned char>(text.front())];
    if (code == kNoOperator) return std::nullopt;
    return static_cast<Code>(code);
  }
  for (std::size_t code = 0; code < kFirstOneCharacterOperator; ++code) {
    if (text.starts_with(kOperators[code].text.front()) && kOperators[code].text == text)
      return static_cast<Code>(code);
  }
  return std::nullopt;
}

std::string_view Operator::text() const { return kOperators[code].text; }

Precedence Operator::precedence() const { return kOperators[code].precedence; }

bool Token::is_declaration_modifier() const {
  if (kind == TokenKind::Keyword) return code == Keyword::Const;
  if (kind != TokenKind::Ident) return false;
  constexpr std::string_view kModifiers[] = {"lowp",          "mediump",  "highp",  "flat",     "smooth",
                                             "noperspective", "centroid", "sample", "invariant"};
  return std::ranges::find(kModifiers, text) != std::end(kModifiers);
}

std::vector<Token> lex(std::string_view text) { return Lexer(text).run(); }

std::optional<std::string_view> primitive_type(std::string_view word) {
  const KnownWord* known = kKnownWords.find(word);
  if (!known || known->kind != TokenKind::TypeName) return std::nullopt;
  return known->canonical;
}

}  // namespace xlat::lexer
