// Authors mix kinds and widths freely. Whatever they mix, the converter must write GLSL that is accepted.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>
#include <random>
#include <string>

#include "dialect/TestStage.h"

namespace xlat::dialect {
namespace {

struct Value {
  std::string text;
  int width = 1;  // components
  bool is_bool = false;
};

const Value kVariables[] = {{"f"},     {"i"},     {"u"},     {"b", 1, true}, {"f2", 2}, {"f3", 3},
                            {"f4", 4}, {"i2", 2}, {"i3", 3}, {"u3", 3},      {"2"},     {"0.5"}};
constexpr std::size_t kTargets = 10;  // the first of them can be assigned to

class Author {
 public:
  explicit Author(unsigned seed) : random_(seed) {}

  std::string statement() {
    const Value target = kVariables[random_() % kTargets];
    Value value = expression(3);
    // Nothing is ever widened but a single number.
    if (value.width > 1 && value.width < target.width) value.text = "(" + value.text + ").x";
    return target.text + (target.is_bool ? " = " : one_of({" = ", " += ", " -= ", " *= ", " /= ", " %= "})) +
           value.text + ";\n";
  }

 private:
  std::string one_of(std::initializer_list<const char*> texts) { return texts.begin()[random_() % texts.size()]; }

  Value expression(int depth) {
    if (depth == 0) return kVariables[random_() % std::size(kVariables)];
    const Value a = expression(depth - 1), b = expression(depth - 1), c = expression(depth - 1);
    const auto call = [](const std::string& function, std::initializer_list<Value> args) {
      Value result{function + "("};
      for (const Value& arg : args) {
        result.text += (result.text.ends_with('(') ? "" : ", ") + arg.text;
        if (arg.width > 1) result.width = result.width > 1 ? std::min(result.width, arg.width) : arg.width;
      }
      result.text += ")";
      return result;
    };
    switch (random_() % 9) {
      case 0:
        return call(one_of({"frac", "saturate", "abs", "sign", "floor", "normalize", "-"}), {a});
      case 1:
        return call(one_of({"min", "max", "pow", "step", "fmod", "atan2", "reflect"}), {a, b});
      case 2:
        return call(one_of({"lerp", "clamp", "smoothstep"}), {a, b, c});
      case 3:
        return {one_of({"dot", "distance"}) + "(f3, " + a.text + ")"};
      case 4:
        return {"(" + a.text + ")." + std::string("xyzw").substr(0, a.width), a.width, a.is_bool};
      case 5:
        if (a.width > 1 || b.width > 1) return a;
        return {"(" + a.text + one_of({" == ", " && ", " || "}) + b.text + ")", 1, true};
      case 6:
        if (a.width > 1) return a;
        return {"(" + a.text + " ? " + b.text + " : " + c.text + ")", call("", {b, c}).width, b.is_bool && c.is_bool};
      default: {
        Value result = call("", {a, b});
        result.text = "(" + a.text + one_of({" + ", " - ", " * ", " / ", " % "}) + b.text + ")";
        return result;
      }
    }
  }

  std::mt19937 random_;
};

TEST(RandomCode, BecomesGlslThatIsAccepted) {
  for (unsigned seed = 0; seed < 8; ++seed) {
    Author author(seed);
    std::string functions, calls;
    for (int i = 0; i < 20; ++i) {
      const std::string name = "row" + std::to_string(i);
      functions += "float " + name + "() {\n" + author.statement() + author.statement() + "return f + f4; }\n";
      calls += "gl_FragColor += " + name + "();\n";
    }
    const Translated result = translate_fragment(
        "float f; int i; uint u; bool b; float2 f2; float3 f3; float4 f4; int2 i2; int3 i3; uint3 u3;\n" + functions +
        "void main() {\n" + calls + "}\n");
    EXPECT_THAT(result.errors, testing::IsEmpty()) << seed;
    EXPECT_THAT(result.refusals, testing::IsEmpty()) << seed;
  }
}

}  // namespace
}  // namespace xlat::dialect
