// Turns the text of one shader stage into a flat list of tokens. Annotation comments and preprocessor lines survive
// as whole-line tokens, because the dialect keeps its settings there; every other comment is dropped.
//
// Called by the item scanner, by the macro expander for macro bodies, and by the stage's front door before parsing.
// Every function here may run on any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace xlat::lexer {

enum class TokenKind : std::uint8_t {
  Annotation,  // a `//` comment that starts with `[NAME]` or `{`, to the end of its line
  Directive,   // a `#` line with its continuation lines
  Str,         // a string literal with its quotes
  Number,
  Ident,     // any name that is no keyword and no primitive type; also `break`, `true`, `inout` and the like
  Keyword,   // `code` says which
  TypeName,  // a primitive GLSL type; `text` is its canonical name
  LBrace,
  RBrace,
  Semi,
  Comma,
  Op,     // `code` says which
  Other,  // a character with no other meaning
};

// How tightly an operator binds, loosest first.
enum class Precedence : std::uint8_t {
  Comma,
  Assignment,
  Conditional,
  LogicalOr,
  LogicalXor,
  LogicalAnd,
  BitOr,
  BitXor,
  BitAnd,
  Equality,
  Relational,
  Shift,
  Additive,
  Multiplicative,
  Unary,
  Postfix,
};

// A keyword, used like an enumerator: `Keyword::Const`.
struct Keyword {
  // clang-format off
  enum Code : std::uint8_t {
    Attribute, Const, Do, Else, For, If, In, Layout, Out, Precision, Return, Struct, Switch, Uniform, Varying, Void,
    While,
  };
  // clang-format on

  constexpr Keyword(Code code) : code(code) {}
  constexpr operator Code() const { return code; }

  static std::optional<Keyword> parse(std::string_view word);

  Code code;
};

// An operator, used like an enumerator: `Operator::AddAssign`.
struct Operator {
  // clang-format off
  enum Code : std::uint8_t {
    Increment, Decrement,                                                   // ++ --
    ShlAssign, ShrAssign, AddAssign, SubAssign, MulAssign, DivAssign,       // <<= >>= += -= *= /=
    ModAssign, AndAssign, XorAssign, OrAssign,                              // %= &= ^= |=
    Shl, Shr, LessEqual, GreaterEqual, Equal, NotEqual,                     // << >> <= >= == !=
    LogicalAnd, LogicalOr, LogicalXor,                                      // && || ^^
    Add, Sub, Mul, Div, Mod, Assign, Not, Less, Greater,                    // + - * / % = ! < >
    BitAnd, BitOr, BitXor, BitNot,                                          // & | ^ ~
    Question, Colon, Dot, LParen, RParen, LBracket, RBracket, Comma,        // ? : . ( ) [ ] ,
  };
  // clang-format on

  constexpr Operator(Code code) : code(code) {}
  constexpr operator Code() const { return code; }

  static std::optional<Operator> parse(std::string_view text);
  std::string_view text() const;
  Precedence precedence() const;

  Code code;
};

// One token. `text` is a view of the text that was lexed, which must outlive the token, or of a canonical type name,
// which lives forever. `start` and `end` are byte offsets into the stage's text.
struct Token {
  std::string_view text;
  std::uint32_t start = 0;
  std::uint32_t end = 0;
  TokenKind kind = TokenKind::Other;
  std::uint8_t code = 0;  // of a keyword or an operator

  bool is(TokenKind wanted) const { return kind == wanted; }
  bool is(Operator::Code wanted) const { return kind == TokenKind::Op && code == wanted; }
  bool is(Keyword::Code wanted) const { return kind == TokenKind::Keyword && code == wanted; }
  bool is_ident(std::string_view word) const { return kind == TokenKind::Ident && text == word; }

  // The keyword of a Keyword token, the operator of an Op token.
  Keyword keyword() const { return static_cast<Keyword::Code>(code); }
  Operator op() const { return static_cast<Operator::Code>(code); }

  // `const`, or a precision, interpolation or invariance word.
  bool is_declaration_modifier() const;
};

// The tokens in source order. Never fails: what has no meaning becomes an Other token. The text must be shorter than
// 4 GB, stay where it is, and outlive the tokens.
std::vector<Token> lex(std::string_view text);

// The canonical name of a primitive GLSL type (`mat3x3` gives `mat3`), or nothing for any other word. The dialect's
// own type words, such as `float4`, are not among them.
std::optional<std::string_view> primitive_type(std::string_view word);

}  // namespace xlat::lexer
