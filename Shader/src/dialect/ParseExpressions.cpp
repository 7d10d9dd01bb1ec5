// Expressions, by precedence climbing, and array dimensions.
#include <algorithm>
#include <string_view>

#include "dialect/Parser.h"
#include "dialect/Ty.h"

namespace xlat::dialect::parse {
namespace {

using namespace ast;
using lexer::Operator;
using lexer::Precedence;
using lexer::Token;
using lexer::TokenKind;

bool is_prefix(const Token& token) {
  if (!token.is(TokenKind::Op)) return false;
  switch (token.op()) {
    case Operator::Increment:
    case Operator::Decrement:
    case Operator::Add:
    case Operator::Sub:
    case Operator::Not:
    case Operator::BitNot:
      return true;
    default:
      return false;
  }
}

bool names_number_type(std::string_view word) {
  const auto type = ty::builtin_type(word);
  return type && (type->is(ty::Ty::Tag::Scalar) || type->is(ty::Ty::Tag::Vector));
}

// The result of a reader, built where its caller wants it: expressions are large to move.
template <class Payload>
std::optional<Expr> node(Payload&& payload, std::uint32_t start, std::uint32_t end) {
  return std::optional<Expr>(std::in_place, std::forward<Payload>(payload), start, end);
}

}  // namespace

// Most expressions pass all of these readers without meeting an operator. Each reader has one result, which is built in
// place for its caller; what an operator adds is read by a function of its own.

std::optional<Expr> Parser::expr() {
  auto result = guarded(&Parser::assign_inner);
  if (result && peek().is(TokenKind::Comma)) result = comma(*std::move(result));
  return result;
}

std::optional<Expr> Parser::comma(Expr&& first) {
  auto elements = list(std::move(first));
  while (accept(TokenKind::Comma)) {
    auto next = guarded(&Parser::assign_inner);
    if (!next) return std::nullopt;
    elements.push_back(*std::move(next));
  }
  const Span span{elements.front().start, elements.back().end};
  return node(ExprKind::Comma{std::move(elements)}, span.start, span.end);
}

std::optional<Expr> Parser::assign_inner() {
  auto result = ternary();
  const bool is_assignment = peek().is(TokenKind::Op) && peek().op().precedence() == Precedence::Assignment;
  if (result && is_assignment) result = assign(*std::move(result));
  return result;
}

std::optional<Expr> Parser::assign(Expr&& target) {
  const Operator op = tokens_[pos_++].op();
  auto value = guarded(&Parser::assign_inner);
  if (!value) return std::nullopt;
  const Span span{target.start, std::max(target.end, value->end)};
  return node(ExprKind::Assign{std::move(target), op, *std::move(value)}, span.start, span.end);
}

std::optional<Expr> Parser::ternary() {
  auto result = binary(Precedence::Conditional);
  if (result && accept(Operator::Question)) result = conditional(*std::move(result));
  return result;
}

std::optional<Expr> Parser::conditional(Expr&& cond) {
  auto then = guarded(&Parser::assign_inner);
  if (!then || !accept(Operator::Colon)) return std::nullopt;
  auto otherwise = guarded(&Parser::assign_inner);
  if (!otherwise) return std::nullopt;
  const Span span{cond.start, std::max(cond.end, otherwise->end)};
  return node(ExprKind::Ternary{std::move(cond), *std::move(then), *std::move(otherwise)}, span.start, span.end);
}

// Takes the operators that bind tighter than `looser`.
std::optional<Expr> Parser::binary(Precedence looser) {
  auto lhs = unary();
  while (lhs && peek().is(TokenKind::Op)) {
    const Operator op = peek().op();
    if (op.precedence() <= looser || op.precedence() > Precedence::Multiplicative) break;
    ++pos_;
    auto rhs = binary(op.precedence());
    if (rhs && std::max(lhs->depth, rhs->depth) < kMaxDepth) {
      lhs = Expr::binary(op, *std::move(lhs), *std::move(rhs));
    } else {
      lhs.reset();
    }
  }
  return lhs;
}

std::optional<Expr> Parser::unary() { return guarded(&Parser::unary_inner); }

std::optional<Expr> Parser::unary_inner() {
  if (peek().is(Operator::LParen) && peek(2).is(Operator::RParen) && names_number_type(peek(1).text)) return cast();
  return is_prefix(peek()) ? prefix() : postfix();
}

// `(float)x`
std::optional<Expr> Parser::cast() {
  const std::uint32_t start = peek().start;
  TypeRef type = TypeRef::of_word(peek(1).text);
  pos_ += 3;
  auto operand = unary();
  if (!operand) return std::nullopt;
  const std::uint32_t end = operand->end;
  return node(ExprKind::Call{{Callee::Cast{std::move(type)}}, list(*std::move(operand))}, start, end);
}

std::optional<Expr> Parser::prefix() {
  const Token& op = tokens_[pos_++];
  auto operand = unary();
  if (!operand) return std::nullopt;
  const std::uint32_t end = std::max(op.end, operand->end);
  return node(ExprKind::Unary{op.op(), *std::move(operand)}, op.start, end);
}

std::optional<Expr> Parser::postfix() {
  auto result = primary();
  while (result && peek().is(TokenKind::Op)) {
    const Token& op = peek();
    if (op.is(Operator::Dot)) {
      result = member(*std::move(result));
    } else if (op.is(Operator::LBracket)) {
      result = index(*std::move(result));
    } else if (op.is(Operator::Increment) || op.is(Operator::Decrement)) {
      ++pos_;
      const std::uint32_t start = result->start;
      result = node(ExprKind::Postfix{*std::move(result), op.op()}, start, op.end);
    } else {
      break;
    }
    if (result && result->depth > kMaxDepth) result.reset();
  }
  return result;
}

// `.name` or `.name(args)`
std::optional<Expr> Parser::member(Expr&& base) {
  ++pos_;
  const Token& name = peek();
  if (!name.is(TokenKind::Ident) && !name.is(TokenKind::Keyword) && !name.is(TokenKind::TypeName)) return std::nullopt;
  ++pos_;
  const std::uint32_t start = base.start;
  if (!accept(Operator::LParen)) {
    return node(ExprKind::Member{std::move(base), std::string(name.text)}, start, name.end);
  }
  auto arguments = args();
  if (!arguments) return std::nullopt;
  return node(ExprKind::MethodCall{std::move(base), std::string(name.text), *std::move(arguments)}, start, last_end());
}

std::optional<Expr> Parser::index(Expr&& base) {
  ++pos_;
  auto value = expr();
  if (!value || !accept(Operator::RBracket)) return std::nullopt;
  const std::uint32_t start = base.start;
  return node(ExprKind::Index{std::move(base), *std::move(value)}, start, last_end());
}

std::optional<Expr> Parser::primary() {
  const Token& token = peek();
  switch (token.kind) {
    case TokenKind::Number:
      ++pos_;
      return node(ExprKind::Number{std::string(token.text)}, token.start, token.end);
    case TokenKind::Str:
    case TokenKind::Other:
      ++pos_;
      return node(ExprKind::Raw{std::string(token.text)}, token.start, token.end);
    case TokenKind::Ident:
      return named_primary();
    case TokenKind::TypeName:
      return constructor();
    case TokenKind::LBrace:
      return guarded(&Parser::initializer_inner);
    default:
      break;
  }
  if (!accept(Operator::LParen)) return std::nullopt;
  auto inner = expr();
  if (!inner || !accept(Operator::RParen)) return std::nullopt;
  return node(ExprKind::Paren{*std::move(inner)}, token.start, last_end());
}

std::optional<Expr> Parser::named_primary() {
  const Token& name = peek();
  if (name.text == "true" || name.text == "false") {
    ++pos_;
    return node(ExprKind::Bool{name.text == "true"}, name.start, name.end);
  }
  // Brackets are the sizes of an array constructor only when a `(` follows the last of them. Reading them to find out
  // would read nested ones twice at every level.
  std::size_t behind = pos_ + 1;
  while (behind < tokens_.size() && tokens_[behind].is(Operator::LBracket)) behind = closers_[behind] + 1;
  const bool is_call = behind < tokens_.size() && tokens_[behind].is(Operator::LParen);
  if (is_call && ty::builtin_type(name.text)) return constructor();
  ++pos_;
  if (!accept(Operator::LParen)) return node(ExprKind::Ident{std::string(name.text)}, name.start, name.end);
  auto arguments = args();
  if (!arguments) return std::nullopt;
  return node(ExprKind::Call{{Callee::Name{std::string(name.text)}}, *std::move(arguments)}, name.start, last_end());
}

// `vec3(...)`, `float[2](...)`
std::optional<Expr> Parser::constructor() {
  const Token& word = tokens_[pos_++];
  TypeRef type = TypeRef::of_word(word.text);
  if (!dims(type.dims) || !accept(Operator::LParen)) return std::nullopt;
  auto arguments = args();
  if (!arguments) return std::nullopt;
  return node(ExprKind::Call{{Callee::Ctor{std::move(type)}}, *std::move(arguments)}, word.start, last_end());
}

// Called after the `(`, and takes the `)`.
std::optional<std::vector<Expr>> Parser::args() {
  std::vector<Expr> args;
  if (accept(Operator::RParen)) return args;
  args.reserve(count_ahead(TokenKind::Comma) + 1);
  do {
    auto arg = guarded(&Parser::assign_inner);
    if (!arg) return std::nullopt;
    args.push_back(*std::move(arg));
  } while (accept(TokenKind::Comma));
  if (!accept(Operator::RParen)) return std::nullopt;
  return args;
}

std::optional<Expr> Parser::initializer_inner() {
  const std::uint32_t start = peek().start;
  if (!accept(TokenKind::LBrace)) return guarded(&Parser::assign_inner);
  std::vector<Expr> elements;
  while (!accept(TokenKind::RBrace)) {
    auto element = guarded(&Parser::initializer_inner);
    if (!element) return std::nullopt;
    elements.push_back(*std::move(element));
    if (!accept(TokenKind::Comma) && !peek().is(TokenKind::RBrace)) return std::nullopt;
  }
  return node(ExprKind::InitList{std::move(elements)}, start, last_end());
}

// All dimensions that follow. Types nest once per dimension, so a long list counts as unreadable.
bool Parser::dims(Dims& dims) {
  while (peek().is(Operator::LBracket)) {
    if (dims.size() == kMaxDims || !dim(dims)) return false;
  }
  return true;
}

bool Parser::dim(Dims& dims) {
  const std::size_t close = closers_[pos_++];
  if (accept(Operator::RBracket)) {
    dims.emplace_back();
    return true;
  }
  const std::size_t first = pos_;
  auto size = guarded(&Parser::assign_inner);
  if (!size) return false;
  if (pos_ != close) {
    // Two values side by side: kept as text, with the source's spacing.
    std::string text;
    for (std::size_t i = first; i < close; ++i) {
      append_raw(text, tokens_[i], i > first && tokens_[i].start > tokens_[i - 1].end);
    }
    size = Expr(ExprKind::Raw{std::move(text)}, tokens_[first].start, tokens_[close - 1].end);
  }
  pos_ = close + 1;
  dims.push_back(std::move(size));
  return true;
}

}  // namespace xlat::dialect::parse
