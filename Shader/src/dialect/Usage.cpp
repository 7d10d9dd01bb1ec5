#include "dialect/Usage.h"

#include <algorithm>
#include <optional>

#include "dialect/Ty.h"

namespace xlat::dialect::usage {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;

std::uint8_t declared_components(const ast::Module& module, std::string_view name) {
  for (const ast::Item& item : module.items) {
    const auto* decl = item.as<ast::Item::Var>();
    if (!decl || std::ranges::none_of(decl->declarators, [&](const auto& each) { return each.name == name; })) continue;
    const auto type = ty::builtin_type(decl->ty.name);
    if (!type) return 0;
    return type->is(ty::Ty::Tag::Scalar) ? 1 : type->width;
  }
  return 0;
}

// One more than the highest component that a swizzle names; nothing for another member.
std::optional<std::uint8_t> swizzle_reach(std::string_view member) {
  for (const std::string_view letters : {"xyzw", "rgba", "stpq"}) {
    if (member.empty() || member.find_first_not_of(letters) != member.npos) continue;
    std::size_t highest = 0;
    for (const char letter : member) highest = std::max(highest, letters.find(letter));
    return static_cast<std::uint8_t>(highest + 1);
  }
  return std::nullopt;
}

bool names(const Expr& expr, std::string_view name) {
  const auto* ident = expr.as<ExprKind::Ident>();
  return ident && ident->text == name;
}

}  // namespace

UseFacts use_facts(const ast::Module& module, std::string_view name) {
  UseFacts facts;
  const std::uint8_t declared = declared_components(module, name);
  // A name that its parent already accounted for. The walk comes to it before it comes to another such parent.
  const Expr* counted = nullptr;
  ast::walk_module(module, [&](const Expr& expr) {
    if (const auto* assign = expr.as<ExprKind::Assign>()) {
      const Expr& target = assign->target->peeled();
      if (assign->op != lexer::Operator::Assign || !names(target, name)) return;
      facts.written = true;
      counted = &target;
    } else if (const auto* member = expr.as<ExprKind::Member>()) {
      if (!names(*member->base, name)) return;
      facts.components = std::max(facts.components, swizzle_reach(member->name).value_or(declared));
      counted = &*member->base;
    } else if (names(expr, name) && &expr != counted) {
      facts.read = true;
    }
  });
  return facts;
}

}  // namespace xlat::dialect::usage
