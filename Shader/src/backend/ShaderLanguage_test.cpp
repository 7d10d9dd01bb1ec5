#include "backend/ShaderLanguage.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "backend/ReservedWords.h"

namespace xlat::language {
namespace {

using request::StageKind;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Not;

TEST(ShaderLanguage, ErrorsNameTheirLineAndColumn) {
  const Compiled compiled = compile(StageKind::Fragment,
                                    "#version 450\n"
                                    "void main() {\n"
                                    "  float missing_one = 1.0 + missing;\n"
                                    "  float unseen = lost;\n"
                                    "}\n");
  EXPECT_THAT(compiled.spirv, IsEmpty());
  ASSERT_EQ(compiled.errors.size(), 1u);
  EXPECT_EQ(compiled.errors[0].message, "'missing' : undeclared identifier");
  EXPECT_EQ(compiled.errors[0].line, 3u);
  EXPECT_EQ(compiled.errors[0].column, 29u);
  EXPECT_EQ(compiled.errors[0].length, 7u);
}

TEST(ShaderLanguage, SurvivesWhatFollowsAnError) {
  const Compiled compiled = compile(StageKind::Fragment,
                                    "#version 450\n"
                                    "layout(binding = 0) const GlobalUniforms { float k[3]; };\n"
                                    "float first = k[1];\n"
                                    "void main() {}\n");
  EXPECT_THAT(compiled.errors, Not(IsEmpty()));
}

TEST(ShaderLanguage, RefusesWhatOnlyShowsWhenTheStageIsLinked) {
  const Compiled recursive = compile(StageKind::Fragment,
                                     "#version 450\n"
                                     "float f(float x) { return x > 0.0 ? f(x - 1.0) : x; }\n"
                                     "void main() { f(2.0); }\n");
  ASSERT_THAT(recursive.errors, Not(IsEmpty()));
  EXPECT_THAT(recursive.errors[0].message, HasSubstr("Recursion"));
  EXPECT_EQ(recursive.errors[0].line, 0u);

  const Compiled no_main = compile(StageKind::Vertex, "#version 450\nvoid helper() {}\n");
  EXPECT_TRUE(no_main.missing_main);
  EXPECT_THAT(no_main.errors, IsEmpty());
}

TEST(ShaderLanguage, RefusesWhatTheLibraryWouldCrashOn) {
  for (const char* text : {"uniform B { float gl_VertexID; };", "uniform B { float gl_InstanceID; };",
                           "#define P(a, b) a##b\nuniform B { float P(gl_Vert, exID); };",
                           "#undef gl_VertexID\nuniform B { float gl_VertexID; };",
                           "uniform B { float a; };\nfloat B[2] = float[2](1.0, 2.0);",
                           "#undef /* a */ gl_Ver\\\ntexID\nuniform B { float gl_VertexID; };"})
    EXPECT_THAT(compile(StageKind::Vertex, std::string("#version 450\n") + text + "\nvoid main() {}\n").errors,
                Not(IsEmpty()))
        << text;
  EXPECT_THAT(compile(StageKind::Vertex,
                      "#version 450\n"
                      "struct S { float a[2]; };\n"
                      "float first(vec3 v) { return v[0] + S[1](S(float[2](0.0, 1.0)))[0].a[1]; }\n"
                      "void main() { gl_Position = vec4(first(vec3(1.0))); }\n")
                  .errors,
              IsEmpty());
}

TEST(ShaderLanguage, ReservedWordsAreThoseThatNoVariableMayHave) {
  const auto accepts = [](const std::string& name) {
    return compile(StageKind::Fragment, "#version 450\nvoid main() { float " + name + " = 1.0; }\n").errors.empty();
  };
  for (const char* word : {"smooth", "flat", "invariant", "sampler", "texture2D", "filter", "double", "sampler3D"}) {
    EXPECT_TRUE(is_reserved_word(word)) << word;
    EXPECT_FALSE(accepts(word)) << word;
  }
  for (const char* word : {"color", "texture", "mix", "saturate", "lerp"}) {
    EXPECT_FALSE(is_reserved_word(word)) << word;
    EXPECT_TRUE(accepts(word)) << word;
  }
}

TEST(ShaderLanguage, TheMetalWriterInventsNoSlot) {
  const Compiled compiled = compile(StageKind::Fragment,
                                    "#version 450\n"
                                    "layout(set = 0, binding = 4) uniform B { vec4 tint; };\n"
                                    "layout(location = 0) out vec4 colour;\n"
                                    "void main() { colour = tint; }\n");
  ASSERT_THAT(compiled.errors, IsEmpty());
  EXPECT_EQ(validate(compiled.spirv), "");

  const MetalText text = write_metal(StageKind::Fragment, compiled.spirv, {{0, 4, 7}});
  EXPECT_EQ(text.entry_point, "main0");
  EXPECT_THAT(text.source, HasSubstr("[[buffer(7)]]"));
  EXPECT_THAT(write_metal(StageKind::Fragment, compiled.spirv, {}).without_slot, HasSubstr("B"));
}

}  // namespace
}  // namespace xlat::language
