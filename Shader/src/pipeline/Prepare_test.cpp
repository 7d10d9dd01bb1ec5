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
  PreparedProgram prepare(std::vector<request::Combo> combos) {
    auto request = program_request(kVertex, kFragment, std::move(combos));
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
  // Three readings of two stages, but two files.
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

TEST_F(Preparation, FailuresNameTheShader) {
  files_.files.erase("deep/numbers.h");
  const auto missing = prepare_program(valid(program_request(kVertex, kFragment)), files_);
  EXPECT_THAT(missing.error().text(), HasSubstr("deep/numbers.h"));
  const auto unclosed = prepare_program(valid(program_request("void main() {", "")), files_);
  EXPECT_THAT(unclosed.error().text(), HasSubstr("effects/test"));
}

}  // namespace
}  // namespace xlat::prepare
