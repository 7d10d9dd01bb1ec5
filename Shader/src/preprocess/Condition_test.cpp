#include "preprocess/Condition.h"

#include <gtest/gtest.h>

namespace xlat::preprocess::expr {
namespace {

MacroTable macros() {
  MacroTable table;
  const std::pair<const char*, const char*> values[] = {{"A", "2"},
                                                        {"B", " 1.5 "},
                                                        {"C", "1.5f"},
                                                        {"D", "E"},
                                                        {"E", "3"},
                                                        {"P", "Q"},
                                                        {"Q", "P"},
                                                        {"Y", "yes"},
                                                        {"EMPTY", ""},
                                                        {"NEG", "-4"},
                                                        {"ZERO", "0.0"},
                                                        {"PLUS", "+5"},
                                                        {"TWO_SIGNS", "+-5"},
                                                        {"OFF", "(0)"},
                                                        {"ON", "( 2 )"},
                                                        {"OFF_TOO", "OFF"},
                                                        {"NAMES_ZERO", "ZERO"},
                                                        {"OPEN", "("},
                                                        {"SUM", "(0 + 0)"}};
  for (const auto& [name, value] : values) table.set(name, value);
  for (int i = 0; i < 17; ++i) table.set("L" + std::to_string(i), i == 16 ? "7" : "L" + std::to_string(i + 1));
  table.set("LONG", "L0");
  return table;
}

std::string outcome(const std::string& text) {
  const Result<bool, std::string> result = evaluate(text, macros());
  if (result) return *result ? "true" : "false";
  const std::string prefix = "#if expression is unsupported: ";
  return result.error().starts_with(prefix) ? result.error().substr(prefix.size()) : "plain: " + result.error();
}

TEST(Condition, ValuesAndOperators) {
  const char* const holds[] = {"1", "007", "1 || x", "A == 2", "B > 1", "C", "D == 3", "UNDEFINED == 0", "X == 0;",
                               "!EMPTY", "NEG < 0 && PLUS == 5", "!ZERO", "(A > 1) == 1", "1 < 2 < 3", "3 > 2 == 1",
                               "L0 == 7", "9223372036854775807", "0 || 0 || A", "TWO_SIGNS", "!!A && (0 || 1)",
                               // Only a number in brackets and another macro's name are worked out.
                               "ON && Y && P && OPEN && SUM"};
  for (const char* text : holds) EXPECT_EQ(outcome(text), "true") << text;
  const char* const fails[] = {"OFF",    "OFF_TOO",   "NAMES_ZERO", "0",      "x",       "EMPTY",
                               "A && 0", "3 > 2 > 1", "!C",         "A != 2", "NEG >= 0"};
  for (const char* text : fails) EXPECT_EQ(outcome(text), "false") << text;
}

TEST(Condition, SaysWhyATextIsNone) {
  const std::pair<const char*, const char*> cases[] = {
      {" ;", "plain: #if expects an expression"},
      {"X = 1", "the character `=` is not allowed"},
      {"1.5 > 1", "the character `.` is not allowed"},
      {"'a'", "the character `\\'` is not allowed"},
      {"é", "the character `\\u{e9}` is not allowed"},
      {"9223372036854775808", "the integer literal `9223372036854775808` is out of range"},
      {"X; Y", "text after the `;` terminator"},
      {"1 ==", "the expression ends where a value was expected"},
      {"(1 || 0", "a `(` is not closed"},
      {"1 && || 0", "unexpected `||`"},
      {"defined(X)", "unexpected `(` after the expression"},
      {"1 007", "unexpected `7` after the expression"},
      {"(C) == 1", "a value that is not a number cannot be compared"},
      {"C == 1", "`C` is not a number and cannot be compared"},
      {"ON > 1", "`ON` is not a number and cannot be compared"},
      {"EMPTY == 1", "`EMPTY` is not a number and cannot be compared"},
      {"Y == 1", "`yes` (the value of `Y`) is not defined, so `Y` cannot be compared"},
      {"P == 1", "the macro chain from `P` loops back to `P`"},
      {"LONG == 7", "the macro chain from `LONG` is longer than 16 links"},
      {"1 || C == 1", "`C` is not a number and cannot be compared"},
  };
  for (const auto& [text, message] : cases) EXPECT_EQ(outcome(text), message) << text;
}

TEST(Condition, NestsTwoHundredLevelsDeep) {
  const auto repeated = [](int count, const std::string& text) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
  };
  EXPECT_EQ(outcome(repeated(199, "(") + "1" + repeated(199, ")")), "true");
  EXPECT_EQ(outcome(repeated(200, "(") + "1" + repeated(200, ")")), "the expression is nested too deeply");
  EXPECT_EQ(outcome(repeated(199, "!") + "1"), "false");
  EXPECT_EQ(outcome(repeated(1'000'000, "!") + "1"), "the expression is nested too deeply");
}

TEST(Condition, FindsTheTokenThatTestsRunTimeValues) {
  const std::pair<const char*, std::optional<std::string>> cases[] = {{"g_Flag.x > 0", "`.`"}, {"a[0]", "`[`"},
                                                                      {"f(a, b)", "`,`"},      {"A > 0.5e-3", {}},
                                                                      {"(A + 1) * .5", {}},    {"a).5", "`.`"}};
  for (const auto& [text, token] : cases) EXPECT_EQ(runtime_token(text), token) << text;
}

}  // namespace
}  // namespace xlat::preprocess::expr
