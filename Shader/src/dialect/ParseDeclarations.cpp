// The pieces that declarations at every level are made of: qualifiers, types, names with their sizes and values, and
// structures.
#include <algorithm>
#include <string_view>

#include "dialect/Parser.h"
#include "dialect/Ty.h"

namespace xlat::dialect::parse {
namespace {

using namespace ast;
using lexer::Keyword;
using lexer::Operator;
using lexer::Token;
using lexer::TokenKind;

bool is_qualifier_keyword(const Token& token) {
  if (!token.is(TokenKind::Keyword)) return false;
  switch (token.keyword()) {
    case Keyword::Attribute:
    case Keyword::Const:
    case Keyword::In:
    case Keyword::Out:
    case Keyword::Uniform:
    case Keyword::Varying:
      return true;
    default:
      return false;
  }
}

bool is_qualifier_identifier(const Token& token) {
  static constexpr std::string_view kWords[] = {
      "lowp",     "mediump",  "highp",    "precise",   "flat",      "smooth",     "noperspective",
      "sample",   "centroid", "patch",    "invariant", "inout",     "buffer",     "shared",
      "coherent", "volatile", "restrict", "readonly",  "writeonly", "subroutine",
  };
  return token.is(TokenKind::Ident) && std::ranges::find(kWords, token.text) != std::end(kWords);
}

}  // namespace

std::vector<Qualifier> Parser::qualifiers(bool allow_sample) {
  std::vector<Qualifier> quals;
  for (;;) {
    if (peek().is(Keyword::Layout) && peek(1).is(Operator::LParen)) {
      quals.push_back(layout());
    } else if (at_qualifier_word(allow_sample)) {
      quals.push_back({Qualifier::Word{std::string(tokens_[pos_++].text)}});
    } else {
      return quals;
    }
  }
}

Qualifier Parser::layout() {
  std::string text;
  const std::size_t close = closers_[pos_ + 1];
  for (pos_ += 2; pos_ < close; ++pos_) {
    const Token& token = tokens_[pos_];
    if (token.is(TokenKind::Comma)) {
      text += ", ";
    } else if (token.is(Operator::Assign)) {
      text += " = ";
    } else {
      text += token.text;
    }
  }
  ++pos_;
  return {Qualifier::Layout{std::move(text)}};
}

bool Parser::at_qualifier_word(bool allow_sample) const {
  if (is_qualifier_keyword(peek())) return true;
  if (!is_qualifier_identifier(peek())) return false;
  if (peek().text != "sample") return true;
  // `sample` is also a popular name; as a qualifier it has a declaration behind it.
  if (!allow_sample) return false;
  const Token& next = peek(1);
  return next.is(TokenKind::TypeName) || next.is(Keyword::Const) || next.is(Keyword::In) || next.is(Keyword::Out) ||
         next.is(Keyword::Uniform) || is_qualifier_identifier(next) ||
         (next.is(TokenKind::Ident) && peek(2).is(TokenKind::Ident));
}

std::optional<TypeRef> Parser::type_ref() {
  const Token& word = peek();
  if (!word.is(TokenKind::Ident) && !word.is(TokenKind::TypeName) && !word.is(Keyword::Void)) return std::nullopt;
  ++pos_;
  TypeRef type = TypeRef::of_word(word.text);
  if (!dims(type.dims)) return std::nullopt;
  return type;
}

std::optional<std::vector<Declarator>> Parser::declarators(std::size_t first, bool check_suffix) {
  const std::size_t first_name = pos_;
  std::vector<Declarator> declarators;
  do {
    if (!declarators.empty() && !may_repeat(first, first_name)) return std::nullopt;
    const Token& name = peek();
    if (!name.is(TokenKind::Ident)) return std::nullopt;
    ++pos_;
    if (check_suffix && !drop_suffix(first)) return std::nullopt;
    Declarator& declarator = declarators.emplace_back();
    declarator.name = name.text;
    declarator.span = {name.start, name.end};
    if (!dims(declarator.dims)) return std::nullopt;
    if (accept(Operator::Assign)) {
      declarator.init = guarded(&Parser::initializer_inner);
      if (!declarator.init) return std::nullopt;
    }
  } while (accept(TokenKind::Comma));
  return declarators;
}

// A declaration may be split into one for each name, each with all of these tokens. Too much of that is unreadable.
bool Parser::may_repeat(std::size_t first, std::size_t end) {
  for (std::size_t i = first; i < end; ++i) repeated_ += tokens_[i].text.size();
  return repeated_ <= kMaxRepeated;
}

bool Parser::drop_suffix(std::size_t item_start) {
  const bool is_dot = peek().is(Operator::Dot);
  if (!is_dot && !(peek().is(TokenKind::Number) && peek().text.starts_with('.'))) return true;
  const bool is_selection = is_dot && peek(1).is(TokenKind::Ident) &&
                            peek(1).text.find_first_not_of("xyzwrgbastpq") == std::string_view::npos;
  if (is_selection && (peek(2).is(TokenKind::Semi) || peek(2).is(TokenKind::Comma))) {
    pos_ += 2;
    return true;
  }
  std::size_t last = pos_;
  while (last + 1 < tokens_.size() && !tokens_[last].is(TokenKind::Semi)) ++last;
  error_ =
      ParseError{"a declared name may only be followed by a member-access suffix of component letters, such as `.xy`",
                 tokens_[item_start].start, tokens_[last].end};
  return false;
}

std::optional<VarDecl> Parser::field_decl() {
  const std::size_t first = pos_;
  auto quals = qualifiers(true);
  auto type = type_ref();
  if (!type) return std::nullopt;
  auto names = declarators(first);
  if (!names || !accept(TokenKind::Semi)) return std::nullopt;
  return VarDecl{std::move(quals), *std::move(type), *std::move(names), span_from(first)};
}

std::optional<StructDef> Parser::struct_def(std::vector<Qualifier> quals) {
  const std::size_t first = pos_;
  StructDef def;
  def.quals = std::move(quals);
  if (!accept(Keyword::Struct)) return std::nullopt;
  if (peek().is(TokenKind::Ident)) def.name = tokens_[pos_++].text;
  if (!accept(TokenKind::LBrace)) return std::nullopt;
  while (!accept(TokenKind::RBrace)) {
    if (accept(TokenKind::Semi) || accept(TokenKind::Annotation)) continue;
    auto field = field_decl();
    if (!field) return std::nullopt;
    def.fields.push_back(*std::move(field));
  }
  if (peek().is(TokenKind::Ident)) {
    auto names = declarators(pos_);
    if (!names) return std::nullopt;
    def.declarators = *std::move(names);
  }
  accept(TokenKind::Semi);
  def.span = span_from(first);
  return def;
}

}  // namespace xlat::dialect::parse
