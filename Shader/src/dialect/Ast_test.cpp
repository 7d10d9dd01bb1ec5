#include "dialect/Ast.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

namespace xlat::dialect::ast {
namespace {

using lexer::Operator;
using ::testing::ElementsAre;

Expr name(std::string_view text, std::uint32_t start = 0, std::uint32_t end = 0) {
  return Expr::ident(text, start, end);
}

Expr method_call() { return Expr(ExprKind::MethodCall{name("a"), "f", list(name("b"), name("c"))}, 0, 0); }

std::string label(const Expr& expr) {
  auto* ident = expr.as<ExprKind::Ident>();
  return ident ? ident->text : "call";
}

TEST(Ast, NodesKnowTheirHeightAndRange) {
  const Expr sum = Expr::binary(Operator::Add, name("a", 10, 12), name("b", 4, 6));
  EXPECT_EQ((Span{sum.start, sum.end}), (Span{4, 12}));
  EXPECT_EQ(sum.depth, 2u);

  // The sizes of a constructor's type are no part of the height.
  TypeRef sized = TypeRef::named("float");
  sized.dims.emplace_back(Expr(sum));
  EXPECT_EQ(Expr(ExprKind::Call{{Callee::Ctor{std::move(sized)}}, {}}, 0, 0).depth, 1u);

  Expr tallest = name("a");
  tallest.depth = std::numeric_limits<std::uint32_t>::max();
  EXPECT_EQ(Expr::paren(std::move(tallest)).depth, std::numeric_limits<std::uint32_t>::max());
}

TEST(Ast, PeelingRemovesEveryPairOfParentheses) {
  const Expr peeled = Expr::paren(Expr::paren(name("a", 2, 3))).into_peeled();
  EXPECT_EQ(label(peeled), "a");
  EXPECT_EQ((Span{peeled.start, peeled.end}), (Span{2, 3}));
  EXPECT_EQ(peeled.depth, 1u);
}

TEST(Ast, CopiesShareNothing) {
  const Expr original = Expr::paren(name("a"));
  Expr copy(original);
  copy.as<ExprKind::Paren>()->inner->as<ExprKind::Ident>()->text = "b";
  EXPECT_EQ(label(*original.as<ExprKind::Paren>()->inner), "a");
}

TEST(Ast, CallsAndAssignmentsHaveEffects) {
  auto ctor = [](Expr arg) { return Expr::ctor("vec3", list(name("x"), std::move(arg)), 0, 0); };
  auto unary = [](Operator op) { return Expr(ExprKind::Unary{op, name("x")}, 0, 0); };
  EXPECT_TRUE(Expr::call("sin", list(name("x")), 0, 0).has_effects());
  EXPECT_TRUE(ctor(Expr::call("sin", {}, 0, 0)).has_effects());
  EXPECT_TRUE(unary(Operator::Increment).has_effects());
  EXPECT_TRUE(Expr::paren(Expr(ExprKind::Assign{name("x"), Operator::Assign, name("y")}, 0, 0)).has_effects());
  EXPECT_FALSE(ctor(name("y")).has_effects());
  EXPECT_FALSE(unary(Operator::Sub).has_effects());
  EXPECT_FALSE(Expr(ExprKind::Call{{Callee::Cast{TypeRef::named("float")}}, list(name("x"))}, 0, 0).has_effects());
}

TEST(Ast, WalkersSeeANodeBeforeItsChildrenAndRewritersAfter) {
  std::vector<std::string> walked;
  walk_expr(method_call(), [&](const Expr& expr) { walked.push_back(label(expr)); });
  EXPECT_THAT(walked, ElementsAre("call", "a", "b", "c"));

  std::vector<std::string> rewritten;
  Expr call = method_call();
  rewrite_expr(call, [&](Expr& expr) {
    rewritten.push_back(label(expr));
    if (label(expr) == "a") expr = name("z");
  });
  EXPECT_THAT(rewritten, ElementsAre("a", "b", "c", "call"));
  EXPECT_EQ(label(*call.as<ExprKind::MethodCall>()->receiver), "z");
}

TEST(Ast, DeclarationsAnswerByTheirWords) {
  auto dir = [](std::vector<std::string> words) {
    Param param;
    param.words = std::move(words);
    return param.dir();
  };
  EXPECT_EQ(dir({}), ParamDir::In);
  EXPECT_EQ(dir({"const", "inout"}), ParamDir::InOut);
  EXPECT_EQ(dir({"in", "out"}), ParamDir::Out);

  VarDecl decl;
  decl.quals = {{Qualifier::Layout{"uniform"}}, {Qualifier::Word{"flat"}}};
  EXPECT_TRUE(decl.has_word("flat"));
  EXPECT_FALSE(decl.has_word("uniform"));
}

}  // namespace
}  // namespace xlat::dialect::ast
