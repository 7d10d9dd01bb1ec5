#include "dialect/convert/State.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <optional>
#include <string>

#include "dialect/Parse.h"
#include "source/Lexer.h"

namespace xlat::dialect::convert {
namespace {

using ty::ScalarKind;
using ty::Ty;

State new_state() { return State({}, {}); }

ast::Module parsed(std::string_view text) {
  const std::vector<lexer::Token> tokens = lexer::lex(text);
  return *parse::parse(tokens);
}

TEST(Scopes, NamesMeanTheInnermostVariable) {
  State state = new_state();
  state.declare("x", Ty::Scalar(ScalarKind::Int), VarKind::Global);
  {
    const Scopes::Open function(state.scopes);
    state.declare("x", Ty::Scalar(ScalarKind::Float), VarKind::Param);
    state.declare("y", Ty::Scalar(ScalarKind::Float), VarKind::Local);
    {
      const Scopes::Open block(state.scopes);
      state.declare("x", Ty::Scalar(ScalarKind::Uint), VarKind::Local);
      EXPECT_EQ(state.scopes.find("x")->ty.kind, ScalarKind::Uint);
    }
    EXPECT_EQ(state.scopes.find("x")->kind, VarKind::Param);
    EXPECT_NE(state.scopes.find("y"), nullptr);
  }
  EXPECT_EQ(state.scopes.find("x")->kind, VarKind::Global);
  EXPECT_EQ(state.scopes.find("y"), nullptr);
}

TEST(State, EvaluatesIntegerConstants) {
  State state = new_state();
  state.declare("sample", Ty::Scalar(ScalarKind::Int), VarKind::Global, true, 6);
  struct Row {
    std::string_view source;
    std::optional<std::int64_t> value;
  };
  const Row rows[] = {
      {"1 << 3", 8},
      {"1 << 64", {}},
      {"5 / 0", {}},
      {"-7 % 3", -1},
      {"0xFFu", 255},
      {"010", 10},
      {"1.0", {}},
      {"(sample + 1) * 2", 14},
      {"sample_zv - 1", 5},  // as it is printed
      {"lost", {}},
      {"9223372036854775807 + 1", {}},
      {"9223372036854775808", {}},
      {"~1", {}},
      {"6 & 3 | 8", 10},
  };
  for (const Row& row : rows) {
    const ast::Module module = parsed("int x = " + std::string(row.source) + ";");
    EXPECT_EQ(state.eval_const_int(*module.items[0].as<ast::Item::Var>()->declarators[0].init), row.value)
        << row.source;
  }
}

TEST(State, ResolvesArraysLikeGlsl) {
  State state = new_state();
  const auto type_of = [&](std::string_view text) {
    const ast::Module module = parsed(text);
    const auto* decl = module.items[0].as<ast::Item::Var>();
    return state.resolve_type(decl->ty, decl->declarators[0].dims);
  };
  const Ty number = Ty::Scalar(ScalarKind::Float);
  EXPECT_EQ(type_of("float[2] a[3];"), Ty::Array(Ty::Array(number, 2), 3));
  EXPECT_EQ(type_of("float a[3][2];"), Ty::Array(Ty::Array(number, 2), 3));
  EXPECT_EQ(type_of("float a[-1];"), Ty::Array(number, {}));
  EXPECT_EQ(type_of("float a[lost];"), Ty::Array(number, {}));
  EXPECT_EQ(type_of("Lost a;"), Ty::Unknown());
}

TEST(State, StopsListingErrorsThatNobodyReads) {
  State state = new_state();
  for (int i = 0; i < 100'000; ++i) state.unsupported({}, "fract", "no");
  ASSERT_EQ(state.diagnostics.size(), 101u);
  EXPECT_EQ(state.diagnostics.front().message, "unsupported construct `fract`: no");
  EXPECT_EQ(state.diagnostics.back().message, "more errors follow, which are not listed");
}

}  // namespace
}  // namespace xlat::dialect::convert
