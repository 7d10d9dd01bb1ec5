#include "point_geometry/Bound.h"

#include <algorithm>
#include <charconv>
#include <span>
#include <utility>

#include "base/TextMap.h"
#include "dialect/Parse.h"

namespace xlat::point_geometry {
namespace {

using namespace dialect::ast;
using lexer::Operator;
using lexer::Token;
using Constants = TextMap<std::int64_t>;

std::optional<std::int64_t> combine(std::int64_t a, Operator op, std::int64_t b) {
  std::int64_t result = 0;
  switch (op) {
    case Operator::Add:
      return __builtin_add_overflow(a, b, &result) ? std::nullopt : std::optional(result);
    case Operator::Sub:
      return __builtin_sub_overflow(a, b, &result) ? std::nullopt : std::optional(result);
    case Operator::Mul:
      return __builtin_mul_overflow(a, b, &result) ? std::nullopt : std::optional(result);
    case Operator::Div:
    case Operator::Mod:
      if (b == 0 || (b == -1 && a == INT64_MIN)) return std::nullopt;
      return op == Operator::Div ? a / b : a % b;
    default:
      return std::nullopt;
  }
}

std::optional<std::int64_t> literal(std::string_view text) {
  while (text.ends_with('u') || text.ends_with('U')) text.remove_suffix(1);
  std::int64_t value = 0;
  const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (failure != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return value;
}

std::optional<std::int64_t> integer(const Expr& expr, const Constants& constants) {
  if (const auto* number = expr.as<ExprKind::Number>()) return literal(number->text);
  if (const auto* paren = expr.as<ExprKind::Paren>()) return integer(*paren->inner, constants);
  if (const auto* ident = expr.as<ExprKind::Ident>()) {
    const auto found = constants.find(ident->text);
    return found == constants.end() ? std::nullopt : std::optional(found->second);
  }
  if (const auto* unary = expr.as<ExprKind::Unary>()) {
    const auto value = integer(*unary->operand, constants);
    return value ? combine(0, unary->op, *value) : std::nullopt;
  }
  if (const auto* binary = expr.as<ExprKind::Binary>()) {
    const auto a = integer(*binary->lhs, constants), b = integer(*binary->rhs, constants);
    return a && b ? combine(*a, binary->op, *b) : std::nullopt;
  }
  return std::nullopt;
}

bool is_word(const Token& token, std::string_view word) { return token.text == word; }

// The index of the bracket that closes the one at `open`.
std::optional<std::size_t> closing(const std::vector<Token>& tokens, std::size_t open) {
  std::size_t depth = 0;
  for (std::size_t i = open; i < tokens.size(); ++i) {
    if (tokens[i].is(Operator::LBracket)) ++depth;
    if (tokens[i].is(Operator::RBracket) && --depth == 0) return i;
  }
  return std::nullopt;
}

bool has_arguments(std::span<const Token> attribute) {
  return attribute.size() >= 5 && attribute[2].is(Operator::LParen) &&
         attribute[attribute.size() - 2].is(Operator::RParen);
}

// The expression in the parentheses of the attribute.
Result<std::optional<Expr>, LoweringError> parse_bound(const std::vector<Token>& attribute) {
  std::string text = "const int zv_bound =";
  for (const Token& token : std::span(attribute).subspan(3, attribute.size() - 5)) (text += ' ') += token.text;
  text += ';';
  const auto module = dialect::parse::parse(lexer::lex(text));
  if (!module) return LoweringError{"point geometry syntax: " + module.error().message};
  const VarDecl* decl = module->items.empty() ? nullptr : module->items.front().as<Item::Var>();
  if (!decl || decl->declarators.empty()) return LoweringError{"invalid geometry output bound"};
  const auto& value = decl->declarators.front().init;
  return value ? std::optional(Expr(*value)) : std::nullopt;
}

}  // namespace

Result<std::optional<Expr>, LoweringError> take_bound(std::vector<Token>& tokens) {
  std::vector<Token> attribute;
  for (std::size_t i = 0; i + 1 < tokens.size(); ++i) {
    if (!tokens[i].is(Operator::LBracket) || !is_word(tokens[i + 1], "maxvertexcount")) continue;
    const auto end = closing(tokens, i);
    if (!end) return LoweringError{"unclosed maxvertexcount attribute"};
    if (!attribute.empty() || !has_arguments(std::span(tokens).subspan(i, *end + 1 - i)))
      return LoweringError{"point geometry needs one maxvertexcount expression"};
    if (*end + 2 >= tokens.size() || !is_word(tokens[*end + 1], "void") || !is_word(tokens[*end + 2], "main"))
      return LoweringError{"maxvertexcount must describe the point geometry main entry"};
    const auto first = tokens.begin() + std::ptrdiff_t(i), last = tokens.begin() + std::ptrdiff_t(*end) + 1;
    attribute.assign(first, last);
    tokens.erase(first, last);
  }
  if (attribute.empty()) return std::optional<Expr>();
  return parse_bound(attribute);
}

std::optional<std::int64_t> constant_value(const Expr& expr, const Module& stage) {
  Constants constants;
  for (const Item& item : stage.items) {
    const auto* decl = item.as<Item::Var>();
    if (!decl || !decl->has_word("const")) continue;
    for (const Declarator& each : decl->declarators)
      if (const auto value = each.init ? integer(*each.init, constants) : std::nullopt)
        constants.insert_or_assign(each.name, *value);
  }
  return integer(expr, constants);
}

}  // namespace xlat::point_geometry
