#include "source/Metadata.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "source/Lexer.h"

namespace xlat::metadata {
namespace {

using request::TextureRecord;
using response::AliasEntry;
using response::ComboEntry;
using response::DefaultTexture;
using response::DefaultUniform;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

Result<response::Metadata, request::RequestError> read(const std::string& text,
                                                       const std::vector<TextureRecord>& textures = {}) {
  const auto tokens = lexer::lex(text);
  const auto items = items::scan_items(tokens, text, true);
  auto found = extract(*items, text, textures);
  if (!found) return std::move(found.error());
  return std::move(found->metadata);
}

TEST(Metadata, ATextureBringsItsCombos) {
  const std::string text =
      R"(uniform sampler2D g_Texture1; // {"material":"mask","combo":"MASK","default":"util/white",)"
      R"("components":[{"label":"}","combo":"RED"},{"combo":"GREEN"},{},{"combo":"ALPHA"}]})";
  TextureRecord bound{.slot = 1, .enabled = true, .components = {false, true, true, true}};
  const auto metadata = read(text, {bound});
  ASSERT_TRUE(metadata);
  EXPECT_THAT(metadata->combos,
              ElementsAre(ComboEntry{"MASK", "1"}, ComboEntry{"GREEN", "1"}, ComboEntry{"ALPHA", "1"}));
  EXPECT_THAT(metadata->aliases, ElementsAre(AliasEntry{"mask", "g_Texture1", false}));
  EXPECT_THAT(metadata->default_textures, ElementsAre(DefaultTexture{"util/white", 1}));

  bound.present = false;
  EXPECT_THAT(read(text, {bound})->combos, ElementsAre(ComboEntry{"MASK", "0"}));
  EXPECT_THAT(read(text)->combos, ElementsAre(ComboEntry{"MASK", "0"}));
}

TEST(Metadata, UniformsStartWithTheirDefaults) {
  const auto start = [](const std::string& written) {
    const auto metadata = read("uniform float u; // {\"default\":" + written + "}");
    return metadata ? metadata->default_uniforms : std::vector<DefaultUniform>{{metadata.error().text(), 0.0f}};
  };
  const auto is = [](response::UniformValue value) { return ElementsAre(DefaultUniform{"u", std::move(value)}); };
  EXPECT_THAT(start("1.5"), is(1.5f));
  EXPECT_THAT(start("true"), is(true));
  EXPECT_THAT(start(R"("0.25")"), is(0.25f));
  EXPECT_THAT(start(R"("1 0.5,+2x")"), is(std::array<float, 3>{1, 0.5f, 2}));
  EXPECT_THAT(start(R"("1 2 3 4 5")"), is(std::string("1 2 3 4 5")));
  EXPECT_THAT(start("[1,2]"), IsEmpty());
  for (const char* wrong : {R"("a b")", "e", "1.2.3"})
    EXPECT_EQ(start(wrong)[0].name, "invalid shader request: metadata number is invalid") << wrong;
}

TEST(Metadata, CommentsSpeakOfTheirLineUntilMainBegins) {
  const auto metadata = read(R"(
// [COMBO] {"combo":"BLEND","default":2,"default":3}
// [COMBO] {"combo":"TEXT","default":"2"}
// [COMBO] {"combo":"Open","default":2
uniform float a; // {"material":"angle","conversion":"rad2deg","combo":"Blend"}
uniform float b;
// {"material":"late"}
varying vec2 v; // {"material":"varying"}
void main() {}
// [COMBO] {"combo":"AFTER","default":1}
)");
  ASSERT_TRUE(metadata);
  EXPECT_THAT(metadata->combos, ElementsAre(ComboEntry{"Blend", "1"}, ComboEntry{"TEXT", "0"}));
  EXPECT_THAT(metadata->aliases, ElementsAre(AliasEntry{"angle", "a", true}));
}

TEST(Metadata, RefusesNamesAndSlotsThatCannotBe) {
  const std::pair<const char*, const char*> cases[] = {
      {"uniform sampler2D g_Texture40; // {}", "texture slot 40 is out of range (0 to 31)"},
      {"uniform float u; // {\"material\":\"\"}", "material alias is empty"},
      {"uniform float u; // {\"combo\":\"\"}", "combo name is empty"},
  };
  for (const auto& [text, reason] : cases)
    EXPECT_EQ(read(text).error().text(), "invalid shader request: " + std::string(reason));
  EXPECT_FALSE(read("// [COMBO] {\"combo\":\"1x\",\"default\":1}"));
  EXPECT_TRUE(read("uniform float g_Texture300; // {\"material\":\"m\"}"));
}

}  // namespace
}  // namespace xlat::metadata
