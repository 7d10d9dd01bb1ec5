#include "legalize/Legalize.h"

#include "legalize/TestProgram.h"

namespace xlat::legalize {
namespace {

using request::StageKind;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Not;

const std::string kVertex = "void main() { gl_Position = CAST4(1); }\n";
const std::string kFragment = "void main() { gl_FragColor = CAST4(1); }\n";

std::string text_of(StageKind kind, std::string_view source) {
  LegalizeInput input;
  (kind == StageKind::Vertex ? input.vertex : input.fragment) = source;
  const LegalProgram program = legal(input);
  return (kind == StageKind::Vertex ? program.vertex : program.fragment)->text;
}

TEST(Legalize, AStageStandsAlone) {
  EXPECT_EQ(refusal({}), "no stage to legalize");
  const auto stage = legalize_stage(StageKind::Fragment, kFragment);
  ASSERT_TRUE(stage);
  EXPECT_THAT(stage->first.text, testing::StartsWith("#version 450\nprecision highp float;\n\n"));
  EXPECT_THAT(stage->first.diagnostics,
              ElementsAre(diagnostic::Diagnostic::codegen_info(StageKind::Fragment, kFragment.size())));
  EXPECT_FALSE(stage->second.block);
}

TEST(Legalize, FailuresPointIntoTheStage) {
  const std::string broken = "uniform sampler2D g_Texture0;\nuniform sampler2D g_Texture00;\n" + kFragment;
  const auto failure = legalize({.vertex = kVertex, .fragment = broken}).error();
  ASSERT_EQ(failure.diagnostics().size(), 1u);
  const diagnostic::Diagnostic diagnostic = failure.diagnostics()[0];
  EXPECT_EQ(diagnostic.stage, StageKind::Fragment);
  EXPECT_EQ(broken.substr(diagnostic.span->start, diagnostic.span->end - diagnostic.span->start),
            "uniform sampler2D g_Texture00;");
  const auto unconverted = legalize({.fragment = "void main() { float2x2 a; }}"}).error();
  EXPECT_TRUE(std::holds_alternative<error::Diagnostics>(unconverted.kind));
}

// What the shader-language library refuses, and what would mislead it, in texts that authors write.
TEST(Legalize, LeavesNothingThatTheLibraryTripsOver) {
  const std::string text = text_of(StageKind::Fragment, R"(
#extension GL_OES_standard_derivatives : enable
#pragma optimize(off)
#line 500
uniform sampler2D g_Texture0;
varying int v_Index;
float VULKAN;
void main() {
#line 900
	float2 size = CAST2(1);
	gl_FragColor = texLoad2D(g_Texture0, size, size) * v_Index * VULKAN;
}
)");
  EXPECT_THAT(text, Not(HasSubstr("#line")));
  EXPECT_THAT(text, Not(HasSubstr("#pragma")));
  EXPECT_LT(text.find("#extension GL_OES_standard_derivatives"), text.find("uniform texture2D"));

  text_of(StageKind::Vertex, "void main() { gl_Position = CAST4(gl_BaseVertex + gl_BaseInstance); }");
}

TEST(Legalize, DropsFunctionsThatMainCannotReach) {
  const std::string shared = R"(
float unused(float x) { return another_effects(x); }
void hole() { discard; }
void deeper() { hole(); }
float used(float x) { return x; }
float used(float2 x) { return x.x; }
float start = used(1.0);
)";
  const std::string vertex = text_of(StageKind::Vertex, shared + kVertex);
  EXPECT_THAT(vertex, Not(HasSubstr("discard")));
  EXPECT_THAT(vertex, HasSubstr("float used(vec2 x)"));

  // That the stage could discard stays visible.
  const std::string fragment = text_of(StageKind::Fragment, "float _we_discard;\n" + shared + kFragment);
  EXPECT_THAT(fragment, HasSubstr("void _we_discard_1() { discard; }"));
  EXPECT_THAT(fragment, Not(HasSubstr("deeper")));
  EXPECT_THAT(text_of(StageKind::Fragment, shared + "void main() { deeper(); }"), Not(HasSubstr("_we_discard")));
}

TEST(Legalize, VariablesBehindAStructureAreCodeLikeAnyOther) {
  legal({.fragment = R"(
uniform sampler2D g_Texture0;
uniform bool lit;
float one() { return 1.0; }
float two() { return 2.0; }
struct A { float x; bool on; } a = A(one(), lit);
void main() {
  struct B { float x; vec4 colour; } lit = B(two(), texSample2D(g_Texture0, CAST2(a.x)));
  gl_FragColor = lit.colour;
})"});
}

TEST(Legalize, NewNamesCollideWithNone) {
  const std::string text = text_of(StageKind::Fragment, "float _we_FragColor, _we_FragColor_1;\n" + kFragment);
  EXPECT_THAT(text, HasSubstr("out vec4 _we_FragColor_2;"));
  EXPECT_THAT(text_of(StageKind::Fragment, "void main() { discard; }"), Not(HasSubstr("out vec4")));
}

TEST(Legalize, LocalNamesHideTheGlobalOnes) {
  const std::string text = text_of(StageKind::Fragment, R"(
uniform bool u;
float both(float u) { return u; }
void main() {
	float sum = u ? 1 : 0;
	for (int u = 0; u < 2; ++u) sum += u;
	{ float u = u ? 2 : 3; sum += both(u); }
	if (u) sum += 1;
	gl_FragColor = CAST4(sum);
}
)");
  for (const char* line : {"return u;", "sum = float((u != 0u) ? ", "int u = 0; u < 2; ++u",
                           "float u = float((u != 0u) ? ", "both(u)", "if ((u != 0u))"})
    EXPECT_THAT(text, HasSubstr(line));
}

TEST(Legalize, AUniformOfTheOtherStageMeansWhatThisStageSays) {
  const std::string vertex =
      "uniform bool u_On;\nuniform float speed;\nuniform vec4 g_Texture3;\n"
      "void main() { gl_Position = g_Texture3 * speed * u_On; }\n";
  const LegalProgram program = legal({.vertex = vertex,
                                      .fragment = R"(
uniform sampler2D g_Texture3;
float speed(float x) { return x * 2.0; }
void main() { gl_FragColor = u_On ? texSample2D(g_Texture3, CAST2(speed(1.0))) : CAST4(0); }
)",
                                      .planar_slots = {3},
                                      .high_bindings = true});
  EXPECT_THAT(program.fragment->text, HasSubstr("(u_On != 0u)) ? _we_plane3(vec2(speed(1.0)))"));
}

TEST(Legalize, WholeArraysAreWrittenOutWithinLimits) {
  const auto shader = [](const std::string& count, int reads) {
    std::string text = "uniform float u[" + count + "];\nfloat f(float all[" + count +
                       "]) { return all[1]; }\nvoid main() {\n\tfloat a[" + count + "] = u;\n";
    for (int i = 1; i < reads; ++i) text += "\ta = u;\n";
    return text + "\tgl_FragColor = CAST4(a[1] + u[2]);\n}";
  };
  text_of(StageKind::Fragment, shader("100", 2));
  EXPECT_THAT(refusal({.fragment = shader("5000", 1)}),
              HasSubstr("uniform array `u` has 5000 elements and is read as a whole"));
  EXPECT_THAT(refusal({.fragment = shader("4096", 17)}), HasSubstr("read as a whole too often"));
}

TEST(Legalize, VideosInTwoPlanesAreOnlySampledPlainly) {
  const auto input = [](std::string_view fragment) {
    return LegalizeInput{.vertex = kVertex, .fragment = fragment, .planar_slots = {7, 3, 3}};
  };
  const std::string declared = "uniform sampler2D g_Texture3;\nvec4 _we_plane3;\n";
  const LegalProgram program =
      legal(input(declared + "void main() { gl_FragColor = texSample2D(g_Texture3, CAST2(0.5) * 2.0); }"));
  EXPECT_THAT(program.fragment->text, HasSubstr("_we_FragColor = _we_plane3_1(vec2(0.5) * 2.0);"));
  EXPECT_THAT(program.fragment->sampled_planes, ElementsAre(3));
  EXPECT_THAT(program.vertex->text, Not(HasSubstr("_we_VideoChroma")));
  ASSERT_EQ(program.layout.planes.size(), 1u);
  EXPECT_FALSE(program.layout.planes[0].vertex);
  EXPECT_TRUE(program.layout.planes[0].fragment);
  EXPECT_EQ(program.layout.block->members.size(), 4u);
  EXPECT_EQ(program.layout.block->binding, 1u);

  EXPECT_THAT(legal(input(declared + kFragment)).fragment->sampled_planes, IsEmpty());
  for (const auto& [sample, reason] : {
           std::pair("texSample2DLod(g_Texture3, CAST2(0), 0)", "a mip-level sample is not available on a video plane"),
           std::pair("texLoad2D(g_Texture3, CAST2(0), CAST2(1))",
                     "the texture is used other than as the first argument of a plain sample"),
       })
    EXPECT_EQ(refusal(input(declared + "void main() { gl_FragColor = " + sample + "; }")),
              "texture slot 3 cannot be sampled as planes: " + std::string(reason));
}

TEST(Legalize, SlotsWithOneSampleAreReadAsPlainTextures) {
  const std::string fragment =
      "uniform sampler2DBackBuffer g_Texture2;\nvoid main() { gl_FragColor = texLoad2D(g_Texture2, CAST2(0), "
      "CAST2(1)); }";
  LegalizeInput input{.fragment = fragment, .back_buffer_ms = true};
  EXPECT_THAT(legal(input).fragment->text, HasSubstr("uniform texture2DMS g_Texture2;"));
  input.single_sample_slots = {2};
  EXPECT_THAT(legal(input).fragment->text, HasSubstr("uniform texture2D g_Texture2;"));
}

}  // namespace
}  // namespace xlat::legalize
