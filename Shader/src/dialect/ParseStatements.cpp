// Function bodies. A statement that cannot be read becomes raw text, and its block goes on behind it.
#include <algorithm>
#include <string_view>

#include "dialect/Parser.h"

namespace xlat::dialect::parse {
namespace {

using namespace ast;
using lexer::Keyword;
using lexer::Operator;
using lexer::Token;
using lexer::TokenKind;

bool is_declaration_word(const Token& token) {
  constexpr std::string_view kWords[] = {"lowp", "mediump", "highp", "precise", "volatile"};
  return token.is(Keyword::Const) ||
         (token.is(TokenKind::Ident) && std::ranges::find(kWords, token.text) != std::end(kWords));
}

}  // namespace

std::optional<std::vector<Stmt>> Parser::block_body() {
  if (!peek().is(TokenKind::LBrace)) return std::nullopt;
  const std::size_t close = closers_[pos_++];
  std::vector<Stmt> body;
  body.reserve(count_ahead(TokenKind::Semi) + count_ahead(TokenKind::LBrace));
  while (pos_ < close) {
    if (accept(TokenKind::Annotation)) continue;
    const std::size_t first = pos_;
    auto read = stmt();
    if (!read && !overran_) {
      pos_ = first;
      read = Stmt::Raw{raw_tokens_text()};
    }
    // A statement without its `;` took the end of the block into its text. Reading on would read every enclosing block
    // again, so the item is given up.
    overran_ = overran_ || pos_ > close;
    if (overran_) return std::nullopt;
    body.push_back(*std::move(read));
  }
  ++pos_;
  return body;
}

std::optional<Stmt> Parser::stmt() { return guarded(&Parser::stmt_inner); }

std::optional<Stmt> Parser::stmt_inner() {
  const Token& token = peek();
  switch (token.kind) {
    case TokenKind::Directive:
      ++pos_;
      return Stmt::Raw{std::string(token.text)};
    case TokenKind::Semi:
      ++pos_;
      return Stmt::Empty{};
    case TokenKind::Ident:
      return word_stmt();
    case TokenKind::LBrace: {
      auto body = block_body();
      if (!body) return std::nullopt;
      return Stmt::Block{*std::move(body)};
    }
    case TokenKind::Keyword:
      break;
    default:
      return simple_stmt();
  }
  switch (token.keyword()) {
    case Keyword::If:
      return if_stmt();
    case Keyword::For:
      return for_stmt();
    case Keyword::While:
      return while_stmt();
    case Keyword::Do:
      return do_stmt();
    case Keyword::Switch:
      return switch_stmt();
    case Keyword::Return:
      return return_stmt();
    case Keyword::Precision:
      return Stmt::Raw{raw_tokens_text()};
    case Keyword::Struct: {
      auto def = struct_def({});
      if (!def) return std::nullopt;
      return Stmt::Struct{*std::move(def)};
    }
    default:
      return simple_stmt();
  }
}

// The words that mean something only with the right token behind them.
std::optional<Stmt> Parser::word_stmt() {
  auto accept_pair = [&](std::string_view word, auto next) {
    if (peek().text != word || !peek(1).is(next)) return false;
    pos_ += 2;
    return true;
  };
  if (peek().text == "case") {
    ++pos_;
    auto value = ternary();
    if (!value || !accept(Operator::Colon)) return std::nullopt;
    return Stmt::Case{*std::move(value)};
  }
  if (accept_pair("default", Operator::Colon)) return Stmt::Default{};
  if (accept_pair("break", TokenKind::Semi)) return Stmt::Break{};
  if (accept_pair("continue", TokenKind::Semi)) return Stmt::Continue{};
  if (accept_pair("discard", TokenKind::Semi)) return Stmt::Discard{};
  return simple_stmt();
}

std::optional<Stmt> Parser::simple_stmt() {
  std::optional<Stmt> result;
  if (at_decl_start()) {
    if (auto decl = local_decl()) result = Stmt::Decl{*std::move(decl)};
  } else if (auto value = expr()) {
    result = Stmt::Expr{*std::move(value)};
  }
  if (result && !accept(TokenKind::Semi)) result.reset();
  return result;
}

// A type, perhaps with sizes, and then a name.
bool Parser::at_decl_start() const {
  std::size_t at = pos_;
  while (at < tokens_.size() && is_declaration_word(tokens_[at])) ++at;
  if (at >= tokens_.size()) return false;
  if (!tokens_[at].is(TokenKind::Ident) && !tokens_[at].is(TokenKind::TypeName)) return false;
  ++at;
  while (at < tokens_.size() && tokens_[at].is(Operator::LBracket)) at = closers_[at] + 1;
  return at < tokens_.size() && tokens_[at].is(TokenKind::Ident);
}

std::optional<VarDecl> Parser::local_decl() {
  const std::size_t first = pos_;
  auto quals = qualifiers(false);
  auto type = type_ref();
  if (!type) return std::nullopt;
  auto names = declarators(first);
  if (!names) return std::nullopt;
  return VarDecl{std::move(quals), *std::move(type), *std::move(names), span_from(first)};
}

// `(condition)`
std::optional<Expr> Parser::condition() {
  if (!accept(Operator::LParen)) return std::nullopt;
  auto cond = expr();
  if (cond && !accept(Operator::RParen)) cond.reset();
  return cond;
}

// What a control statement governs; a comment with settings may stand before it.
std::optional<Stmt> Parser::branch() {
  accept(TokenKind::Annotation);
  return stmt();
}

std::optional<Stmt> Parser::if_stmt() {
  ++pos_;
  auto cond = condition();
  if (!cond) return std::nullopt;
  auto then = branch();
  if (!then) return std::nullopt;
  Stmt::If result{*std::move(cond), *std::move(then), {}};
  if (accept(Keyword::Else)) {
    auto otherwise = branch();
    if (!otherwise) return std::nullopt;
    result.otherwise = *std::move(otherwise);
  }
  return result;
}

std::optional<Stmt> Parser::while_stmt() {
  ++pos_;
  auto cond = condition();
  if (!cond) return std::nullopt;
  auto body = branch();
  if (!body) return std::nullopt;
  return Stmt::While{*std::move(cond), *std::move(body)};
}

std::optional<Stmt> Parser::do_stmt() {
  ++pos_;
  auto body = branch();
  if (!body || !accept(Keyword::While)) return std::nullopt;
  auto cond = condition();
  if (!cond || !accept(TokenKind::Semi)) return std::nullopt;
  return Stmt::DoWhile{*std::move(body), *std::move(cond)};
}

std::optional<Stmt> Parser::for_stmt() {
  ++pos_;
  if (!accept(Operator::LParen)) return std::nullopt;
  Stmt::For result;
  if (!accept(TokenKind::Semi)) {
    auto init = simple_stmt();
    if (!init) return std::nullopt;
    result.init = *std::move(init);
  }
  if (!accept(TokenKind::Semi)) {
    auto cond = expr();
    if (!cond || !accept(TokenKind::Semi)) return std::nullopt;
    result.cond = *std::move(cond);
  }
  if (!accept(Operator::RParen)) {
    auto step = expr();
    if (!step || !accept(Operator::RParen)) return std::nullopt;
    result.step = *std::move(step);
  }
  auto body = branch();
  if (!body) return std::nullopt;
  result.body = *std::move(body);
  return result;
}

std::optional<Stmt> Parser::switch_stmt() {
  ++pos_;
  auto subject = condition();
  if (!subject) return std::nullopt;
  auto body = block_body();
  if (!body) return std::nullopt;
  return Stmt::Switch{*std::move(subject), *std::move(body)};
}

std::optional<Stmt> Parser::return_stmt() {
  const std::size_t first = pos_++;
  Stmt::Return result;
  if (!peek().is(TokenKind::Semi)) {
    result.value = expr();
    if (!result.value) return std::nullopt;
  }
  if (!accept(TokenKind::Semi)) return std::nullopt;
  result.span = span_from(first);
  return result;
}

}  // namespace xlat::dialect::parse
