#include "Scene/Parse/wpscene/WPMaterial.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Utils/Testing.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Pair;
using ::testing::UnorderedElementsAre;

TEST(WPMaterial, ReadsTheFirstPass) {
  WPMaterial material;
  ASSERT_TRUE(material.FromJson(json::parse(R"({"passes": [
    {"shader": "genericimage2", "blending": "additive", "cullmode": 1, "textures": ["a", null, "b"],
     "usertextures": ["u", {"name": "$mediaThumbnail", "type": "system"}, 5],
     "combos": {"A": true, "B": 2.9, "C": -3.7, "D": "1", "E": 1e12}},
    {"shader": "other", "blending": "normal"}]})")));
  EXPECT_EQ(material.shader, "genericimage2");
  EXPECT_EQ(material.blending, "additive");
  EXPECT_EQ(material.cullmode, "nocull");
  EXPECT_THAT(material.textures, ElementsAre("a", "", "b"));
  EXPECT_THAT(material.combos, UnorderedElementsAre(Pair("A", 1), Pair("B", 2), Pair("C", -3), Pair("E", 2147483647)));
  ASSERT_EQ(material.usertextures.size(), 3u);
  EXPECT_EQ(material.usertextures[0].name, "u");
  EXPECT_FALSE(IsSystemUserTexture(material.usertextures[0]));
  EXPECT_TRUE(IsSystemUserTexture(material.usertextures[1]));
  EXPECT_FALSE(IsSystemUserTexture({"$mediaThumbnail", ""}));
  EXPECT_EQ(material.usertextures[2].name, "");
}

TEST(WPMaterial, SaysWhatIsMissing) {
  testing::LogCapture log;
  const std::pair<json, std::string> cases[] = {
      {{{"passes", json::array()}}, "1 material has no passes"},
      {{{"passes", {{{"blending", "normal"}}}}}, "1 material pass has no shader"},
  };
  for (const auto& [document, line] : cases) {
    EXPECT_FALSE(WPMaterial().FromJson(document));
    EXPECT_THAT(log.Take(), ElementsAre(line));
  }
  EXPECT_FALSE(WPMaterial().FromJson(json::array()));
  EXPECT_FALSE(WPMaterial().FromJson({{"passes", {1}}}));
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST(WPMaterial, ConstantsSayWhatDrivesThem) {
  WPMaterialPass pass;
  ASSERT_TRUE(pass.FromJson(json::parse(R"({"constantshadervalues": {
    "linked": {"value": "1 2", "user": {"name": "tint", "condition": "2"}, "script": "s",
               "scriptproperties": {"a": 1}, "animation": [1]},
    "nameless": {"value": [1, "x", 3], "user": {"condition": "2"}},
    "named": {"user": "glow"},
    "flag": true}})")));
  const auto& linked = pass.constantshadervalues.at("linked");
  EXPECT_THAT(linked.value, ElementsAre(1, 2));
  EXPECT_EQ(linked.user, "tint");
  EXPECT_EQ(linked.condition, "2");
  EXPECT_EQ(linked.script, "s");
  EXPECT_EQ(linked.scriptproperties, json({{"a", 1}}));
  EXPECT_TRUE(linked.animation.is_null());
  const auto& nameless = pass.constantshadervalues.at("nameless");
  EXPECT_THAT(nameless.value, ElementsAre(1, 0, 3));
  EXPECT_EQ(nameless.user, "");
  EXPECT_EQ(nameless.condition, std::nullopt);
  EXPECT_EQ(pass.constantshadervalues.at("named").user, "glow");
  EXPECT_THAT(pass.constantshadervalues.at("flag").value, IsEmpty());
}

TEST(WPMaterial, PassesBindBuffersToSlots) {
  WPMaterialPass pass;
  ASSERT_TRUE(pass.FromJson(json::parse(
      R"({"target": "t", "bind": [{"name": "a"}, {"index": 1}, {"name": "b", "index": {"value": 2.7}}]})")));
  EXPECT_EQ(pass.target, "t");
  ASSERT_EQ(pass.bind.size(), 2u);
  EXPECT_EQ(pass.bind[0].index, 0);
  EXPECT_EQ(pass.bind[1].name, "b");
  EXPECT_EQ(pass.bind[1].index, 2);
}

TEST(WPMaterial, AnOverrideLeavesWhatItDoesNotName) {
  WPMaterial material;
  material.textures = {"kept"};
  material.usertextures = {{"kept", "system"}, {"replaced", "system"}};
  material.combos = {{"A", 1}, {"B", 1}};
  material.constantshadervalues["c"] = {.value = {1}, .user = "gone"};
  WPMaterialPass pass;
  pass.textures = {"", "new"};
  pass.usertextures = {{"", ""}, {"new", ""}};
  pass.combos = {{"B", 2}, {"C", 3}};
  pass.constantshadervalues["c"] = {.value = {2}};
  material.MergePass(pass);
  EXPECT_THAT(material.textures, ElementsAre("kept", "new"));
  EXPECT_EQ(material.usertextures[0].name, "kept");
  EXPECT_EQ(material.usertextures[1].name, "new");
  EXPECT_EQ(material.usertextures[1].type, "");
  EXPECT_THAT(material.combos, UnorderedElementsAre(Pair("A", 1), Pair("B", 2), Pair("C", 3)));
  EXPECT_THAT(material.constantshadervalues["c"].value, ElementsAre(2));
  EXPECT_EQ(material.constantshadervalues["c"].user, "");
}

}  // namespace
}  // namespace zadaradud::wpscene
