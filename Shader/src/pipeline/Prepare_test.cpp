#include "pipeline/Prepare.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "documents/TestRequest.h"
#include "source/TestIncludes.h"

namespace xlat::prepare {
namespace {

using request::StageKind;
using response::ComboEntry;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;

const std::string kVertex = R"(#include "shared/common.h"
#if SHARP
vertex_sharp;
#endif
void main() {}
)";
const std::string kFragment = R"(// [COMBO] {"combo":"SHARP","default":1}
#include "shared/common.h"
uniform sampler2D g_Texture1; // {"combo":"MASK"}
uniform sampler2D g_Texture2; // {"combo":"glow"}
#if MODE == 2
// [COMBO] {"combo":"HIDDEN","default":1}
mode;
#endif
#if MASK && !GLOW
masked;
#endif
#if SHARP
sharp;
#endif
#if HIDDEN
hidden;
#endif
void main() {}
)";

class Preparation : public testing::Test {
 protected:
  PreparedProgram prepare(std::vector<request::Combo> combos, const std::string& fragment = kFragment) {
    auto request = program_request(kVertex, fragment, std::move(combos));
    request.textures = {{.slot = 1, .enabled = true}};
    auto program = prepare_program(valid(std::move(request)), files_);
    if (!program) throw std::runtime_error(program.error().text());
    return *std::move(program);
  }

  TestIncludes files_ = {{"shared/common.h", "#include \"deep/numbers.h\"\ncommon;\n"},
                         {"deep/numbers.h", "#define TWO 2\nnumbers;\n"}};
};

TEST_F(Preparation, LeavesExactlyTheActiveCode) {
  const PreparedProgram program = prepare({});
  const std::string& fragment = program.stage(StageKind::Fragment).text;
  for (const char* active : {"numbers;\n", "common;\n", "masked;\n", "sharp;\n"})
    EXPECT_THAT(fragment, HasSubstr(active));
  for (const char* inactive : {"mode;", "hidden;", "#if", "#include"}) EXPECT_THAT(fragment, Not(HasSubstr(inactive)));
  // A default in one stage is in force in all.
  EXPECT_THAT(program.stage(StageKind::Vertex).text, HasSubstr("vertex_sharp;"));
  // Several readings of two stages, but two files.
  EXPECT_EQ(files_.reads, 2);
  // The host hears of every setting, the switched-off one included.
  EXPECT_THAT(program.metadata.combos, ElementsAre(ComboEntry{"SHARP", "1"}, ComboEntry{"MASK", "1"},
                                                   ComboEntry{"glow", "0"}, ComboEntry{"HIDDEN", "1"}));
}

TEST_F(Preparation, TheRequestDecidesFirstInWhateverCase) {
  const PreparedProgram program = prepare({{"sharp", "0"}, {"MODE", "2"}});
  const std::string& fragment = program.stage(StageKind::Fragment).text;
  for (const char* active : {"mode;\n", "hidden;\n"}) EXPECT_THAT(fragment, HasSubstr(active));
  EXPECT_THAT(fragment, Not(HasSubstr("sharp;")));
  std::vector<std::string> names;
  for (const request::Combo& combo : program.combos) names.push_back(combo.name);
  EXPECT_THAT(names, ElementsAre("sharp", "MODE", "MASK", "glow", "HIDDEN"));
}

// The other branch is only asked about what this one does not speak of.
TEST_F(Preparation, SettingsAreThoseOfTheActiveCode) {
  files_.files["glow.h"] = R"(// [COMBO] {"combo":"SOFT","default":2}
uniform float u_Glow; // {"material":"glow","default":0.4}
#if SOFT == 2
soft;
#endif
)";
  const PreparedProgram program = prepare({}, R"(// [COMBO] {"combo":"MODE","default":1}
// [COMBO] {"combo":"GLOWS","default":1}
#define KIND MODE
#if KIND == 1
// [COMBO] {"combo":"TAPS","default":3}
uniform float u_Speed; // {"material":"speed","default":0.2}
uniform float u_Near; // {"material":"amount","default":0.1}
uniform sampler2D g_Texture1; // {"material":"noise"}
#else
// [COMBO] {"combo":"TAPS","default":5}
uniform float u_Speed; // {"material":"tempo","default":0.8}
uniform float u_Far; // {"material":"amount","default":0.3}
uniform sampler2D g_Texture1; // {"material":"noise","default":"util/noise"}
uniform sampler2D g_Texture3; // {"material":"mask","default":"util/white"}
#endif
#if GLOWS
#include "glow.h"
#endif
void main() {}
)");
  EXPECT_THAT(program.stage(StageKind::Fragment).text, HasSubstr("soft;"));
  const response::Metadata& found = program.metadata;
  EXPECT_THAT(found.combos, ElementsAre(ComboEntry{"MODE", "1"}, ComboEntry{"GLOWS", "1"}, ComboEntry{"TAPS", "3"},
                                        ComboEntry{"SOFT", "2"}));
  using response::AliasEntry, response::DefaultUniform;
  EXPECT_THAT(found.aliases, ElementsAre(AliasEntry{"speed", "u_Speed"}, AliasEntry{"amount", "u_Near"},
                                         AliasEntry{"noise", "g_Texture1"}, AliasEntry{"glow", "u_Glow"},
                                         AliasEntry{"mask", "g_Texture3"}));
  EXPECT_THAT(found.default_uniforms, ElementsAre(DefaultUniform{"u_Speed", 0.2f}, DefaultUniform{"u_Near", 0.1f},
                                                  DefaultUniform{"u_Glow", 0.4f}, DefaultUniform{"u_Far", 0.3f}));
  EXPECT_THAT(found.default_textures, ElementsAre(response::DefaultTexture{"util/white", 3}));
}

TEST_F(Preparation, FailuresNameTheShaderAndTheLineOfItsAuthor) {
  const auto refusal = [&](const std::string& fragment) {
    return prepare_program(valid(program_request(kVertex, fragment, {{"MODE", "1"}})), files_).error().text();
  };
  EXPECT_THAT(refusal("#include \"shared/common.h\"\nvoid main() {\n"), HasSubstr("effects/test.frag:2:13\n"));
  EXPECT_THAT(refusal("#define KIND OTHER\n#if KIND == 1\n#endif"), HasSubstr("effects/test.frag:2:1\n"));

  files_.files.erase("deep/numbers.h");
  const auto missing = prepare_program(valid(program_request(kVertex, kFragment)), files_);
  EXPECT_THAT(missing.error().text(), HasSubstr("deep/numbers.h"));
}

}  // namespace
}  // namespace xlat::prepare
