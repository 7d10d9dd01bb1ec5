#include "pipeline/Pipeline.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <regex>
#include <set>
#include <string>

#include "documents/TestRequest.h"
#include "pipeline/TestExampleShaders.h"
#include "source/TestIncludes.h"

namespace xlat::pipeline {
namespace {

using request::StageKind;
using ::testing::Contains;
using ::testing::HasSubstr;
using ::testing::SizeIs;

const std::string kVertex = "attribute vec3 a_Position;\nvoid main() { gl_Position = vec4(a_Position, 1.0); }\n";
const std::string kFragment = "void main() { gl_FragColor = CAST4(1); }\n";

Result<CompiledProgram, error::ShaderError> run(request::ShaderRequest request) {
  TestIncludes none;
  return compile(valid(std::move(request)), none);
}

// Every slot that the Metal text names, such as "buffer 0".
std::set<std::string> written_slots(const std::string& metal) {
  static const std::regex attribute(R"(\[\[(buffer|texture|sampler)\((\d+)\)\]\])");
  std::set<std::string> slots;
  for (std::sregex_iterator found(metal.begin(), metal.end(), attribute), end; found != end; ++found)
    slots.insert((*found)[1].str() + ' ' + (*found)[2].str());
  return slots;
}

TEST(Pipeline, ExampleShadersAreTranslatedToTheSlotsOfTheirMap) {
  ExampleFiles files;
  for (const ExampleShader& example : example_shaders()) {
    const auto program = compile(valid(program_request(files.text(example.name, StageKind::Vertex),
                                                       files.text(example.name, StageKind::Fragment), example.combos)),
                                 files);
    ASSERT_TRUE(program) << example.name << '\n' << program.error().text();
    EXPECT_THAT(program->cache_key, SizeIs(32));
    for (const ProgramStage& stage : program->stages) {
      std::set<std::string> mapped;
      for (const auto& binding : stage.payload.bindings)
        mapped.insert(std::string(kind_name(binding.slot_kind)) + ' ' + std::to_string(binding.slot));
      for (const std::string& slot : written_slots(stage.payload.msl_source)) EXPECT_THAT(mapped, Contains(slot));
    }
  }
}

// Slots count what is declared, so that the unused texture between two others leaves a gap in the text.
TEST(Pipeline, UnusedTexturesKeepTheirSlots) {
  const auto program = run(program_request(kVertex, R"(
uniform sampler2D g_Texture0;
uniform sampler2D g_Texture3;
uniform sampler2D g_Texture5;
uniform float g_Time;
void main() { gl_FragColor = texSample2D(g_Texture0, CAST2(g_Time)) + texSample2D(g_Texture5, CAST2(0)); }
)"));
  ASSERT_TRUE(program);
  EXPECT_THAT(written_slots(program->stages[1].payload.msl_source),
              testing::ElementsAre("buffer 0", "sampler 0", "sampler 2", "texture 0", "texture 2"));
}

std::string varyings(int count, const std::string& suffix) {
  std::string text;
  for (int i = 0; i < count; ++i) text += "varying vec4 v" + std::to_string(i) + ";\n";
  return text + suffix;
}

TEST(Pipeline, TooManyVaryingsGetASecondChanceWithGlsl) {
  const auto request = [](const std::string& condition) {
    const std::string shared = "#ifdef " + condition + "\n" + varyings(2, "#else\n") + varyings(40, "#endif\n");
    return program_request(shared + "void main() { v0 = CAST4(1); v1 = v0; gl_Position = v0; }",
                           shared + "void main() { gl_FragColor = v0 * v1; }");
  };
  const auto rescued = run(request("GLSL"));
  ASSERT_TRUE(rescued) << rescued.error().text();
  const auto hopeless = run(request("OTHER"));
  ASSERT_FALSE(hopeless);
  EXPECT_THAT(hopeless.error().text(), HasSubstr("invalid shader request: "));
}

TEST(Pipeline, FailuresShowThePreparedSource) {
  const auto program =
      run(program_request(kVertex, "\nuniform sampler2D g_Texture0;\nuniform sampler2D g_Texture00;\n" + kFragment));
  ASSERT_FALSE(program);
  EXPECT_THAT(program.error().text(), HasSubstr("effects/test"));
  EXPECT_THAT(program.error().text(), HasSubstr("preprocessed fragment source:3:1"));
}

TEST(Pipeline, TheBackBufferHasSamplesWhenACombosNumberSaysSo) {
  const auto declared = [](const std::string& value) {
    const auto program = run(program_request(kVertex,
                                             "uniform sampler2DBackBuffer g_Texture2;\nvoid main() { gl_FragColor = "
                                             "texLoad2D(g_Texture2, CAST2(0), CAST2(1)); }",
                                             {{"backbuffer_ms", value}}));
    return program ? program->stages[1].legal_text.find("texture2DMS") != std::string::npos : false;
  };
  for (const char* yes : {" 1 ", "+4", "-1"}) EXPECT_TRUE(declared(yes)) << yes;
  for (const char* no : {"0", "yes", "+-1", "+", "", "99999999999999999999"}) EXPECT_FALSE(declared(no)) << no;
}

// The host knows uniforms by the author's names, and writes as many numbers as the author declared.
TEST(Pipeline, ReflectsUniformsAsTheAuthorDeclaredThem) {
  const auto program = run(program_request(kVertex, R"(
uniform float filter;
uniform mat2 u_Turn;
void main() { gl_FragColor = vec4(mul(CAST2(filter), u_Turn), 0.0, 1.0); }
)"));
  ASSERT_TRUE(program) << program.error().text();
  ASSERT_THAT(program->reflection.uniform_blocks, SizeIs(1));
  std::set<std::pair<std::string, unsigned>> members;
  for (const auto& member : program->reflection.uniform_blocks[0].members)
    members.emplace(member.name, member.element_count);
  EXPECT_THAT(members, testing::ElementsAre(std::pair("filter", 1u), std::pair("u_Turn", 4u)));
  EXPECT_THAT(*program->reflection.read_uniforms, testing::ElementsAre("filter", "u_Turn"));

  const auto same_name =
      run(program_request("uniform mat2 turn;\nuniform float k;\n"
                          "void main() { gl_Position = vec4(mul(CAST2(k), turn), 0.0, 1.0); }",
                          "uniform float k;\nvec2 turn(vec2 a) { return a.yx; }\n"
                          "void main() { gl_FragColor = vec4(turn(CAST2(k)), 0.0, 1.0); }"));
  ASSERT_TRUE(same_name) << same_name.error().text();
  EXPECT_EQ(same_name->reflection.uniform_blocks[0].members[0].element_count, 4u);
}

// A name that ends a statement before a brace is not the name of a uniform block.
TEST(Pipeline, BracesMayFollowAStatementThatEndsInAnArray) {
  const auto program = run(program_request(kVertex, R"(
uniform vec4 u_Tint;
void main() {
  vec4 tint = u_Tint;
  vec4 colour = tint;
  { float half_of = tint[0] * 0.5; colour.g = half_of; }
  gl_FragColor = colour;
}
)"));
  EXPECT_TRUE(program) << program.error().text();
}

}  // namespace
}  // namespace xlat::pipeline
