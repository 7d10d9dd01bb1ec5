#include "Scene/Parse/wpscene/WPImageEffect.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Scene/Parse/wpscene/EffectConditions.h"
#include "Scene/Parse/wpscene/TestAssets.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

const std::string kMaterial = R"({"passes": [{"shader": "s", "textures": ["own"]}]})";

// An effect whose file is the given document; the materials "a.json" and "b.json" exist.
struct Loaded {
  Loaded(const char* file, json object = json::object()) {
    const testing::TestAssets assets({{"effect.json", file}, {"a.json", kMaterial}, {"b.json", kMaterial}});
    object["file"] = "effect.json";
    usable = effect.FromJson(object, assets.vfs());
  }
  WPImageEffect effect;
  bool usable;
};

TEST(WPImageEffect, ObjectsCountPassesAsTheFileDoes) {
  const auto [effect, usable] = Loaded(
      R"({"name": "blur", "version": 2,
          "passes": [{"material": "a.json", "target": "half"},
                     {"command": "copy", "source": "half", "target": "full"},
                     {"material": "b.json", "bind": [{"name": "half", "index": 1}]}]})",
      {{"name", "my blur"},
       {"id", 12.5},
       {"visible", {{"user", "blurred"}, {"value", false}}},
       {"passes", {nullptr, {{"textures", {"never"}}}, {{"textures", {nullptr, "mask"}}, {"target", "ignored"}}}}});
  ASSERT_TRUE(usable);
  EXPECT_EQ(effect.name, "blur");
  EXPECT_EQ(effect.instanceName, "my blur");
  EXPECT_EQ(effect.id, 12);
  EXPECT_EQ(effect.version, 2);
  EXPECT_FALSE(effect.visible);
  EXPECT_FALSE(effect.visibleScripted);
  EXPECT_EQ(effect.visibleSetting["user"], "blurred");
  EXPECT_THAT(effect.materialPaths, ElementsAre("a.json", "b.json"));
  EXPECT_THAT(effect.passIndices, ElementsAre(0, 2));
  EXPECT_THAT(effect.passes[0].textures, IsEmpty());
  EXPECT_EQ(effect.passes[0].target, "half");
  EXPECT_THAT(effect.passes[1].textures, ElementsAre("", "mask"));
  EXPECT_EQ(effect.passes[1].target, "");
  EXPECT_EQ(effect.passes[1].bind[0].index, 1);
  ASSERT_EQ(effect.commands.size(), 1u);
  EXPECT_EQ(effect.commands[0].command, "copy");
  EXPECT_EQ(effect.commands[0].afterPass, 1u);
}

TEST(WPImageEffect, CombosChooseAmongPassesInputsAndBuffers) {
  const char* file = R"({
    "fbos": [{"name": "one", "format": "rgba8888", "conditions": [{"MODE": 1}]}, {"name": "all", "format": "r8"}],
    "passes": [{"material": "a.json", "conditions": [{"MODE": 1}]},
               {"material": "b.json", "bind": [{"name": "x"}, {"name": "y", "conditions": [{"MODE": 1}]}, 5]}]})";
  const Loaded without(file), with(file, {{"combos", {{"MODE", 1.9}}}});
  EXPECT_THAT(without.effect.passIndices, ElementsAre(1));
  EXPECT_EQ(without.effect.passes[0].bind.size(), 1u);
  EXPECT_EQ(without.effect.fbos.size(), 1u);
  EXPECT_THAT(with.effect.passIndices, ElementsAre(0, 1));
  EXPECT_EQ(with.effect.passes[1].bind.size(), 2u);
  EXPECT_EQ(with.effect.fbos.size(), 2u);
}

TEST(WPImageEffect, ConditionsCompareCombos) {
  const json combos = {{"two", 2}, {"almost", 2.9}, {"flag", true}, {"text", "2"}};
  const std::pair<const char*, bool> cases[] = {
      {R"([])", true},
      {R"({"two": 3})", true},
      {R"([{"two": 2, "none": 0}, "ignored", {"flag": 0, "text": 0}])", true},
      {R"([{"two": 2}, {"two": 3}])", false},
      {R"([{"almost": 2.1}])", true},
      {R"([{"two": "3", "none": true}])", true},
      {R"([{"two": {"value": 2, "op": "ge"}}])", true},
      {R"([{"two": {"value": 2, "op": "gt"}}])", false},
      {R"([{"two": {"value": 1, "op": "le"}}])", false},
      {R"([{"two": {"value": 3, "op": "lt"}}])", true},
      {R"([{"two": {"value": 1, "op": "ne"}}])", false},
      {R"([{"none": {"value": "1"}}])", true},
  };
  for (const auto& [conditions, hold] : cases)
    EXPECT_EQ(EffectConditionsHold(json::parse(conditions), combos), hold) << conditions;
}

TEST(WPImageEffect, ComposePassesMeetInABufferOfTheirOwn) {
  const auto [effect, usable] = Loaded(R"({
    "fbos": [{"name": "_rt_FullCompoBuffer1", "format": "r8"}, {"name": "_rt_FullCompoBuffer2", "format": "r8"}],
    "passes": [{"material": "a.json", "compose": true}, {"material": "b.json"}]})");
  ASSERT_TRUE(usable);
  const WPEffectFbo& buffer = effect.fbos.back();
  EXPECT_EQ(buffer.name, "_rt_FullCompoBuffer3");
  EXPECT_EQ(buffer.format, "rgba_backbuffer");
  EXPECT_TRUE(buffer.unique);
  EXPECT_EQ(effect.passes[0].target, buffer.name);
  EXPECT_EQ(effect.passes[0].bind[0].name, "previous");
  EXPECT_EQ(effect.passes[1].bind[0].name, buffer.name);
}

TEST(WPImageEffect, ReadsBuffersAndTheFunctionsThatClearThem) {
  testing::LogCapture log;
  const auto [effect, usable] = Loaded(R"({
    "fbos": [{"name": "a", "format": "r8", "scale": 0.5, "clear": "0 0  0", "uvs": "repeat", "unique": true},
             {"name": "b", "format": "r8", "scale": -2, "clear": "1"},
             {"name": "c", "format": "r8", "scale": {"value": 4}, "clear": "", "fit": 256},
             {"name": "d", "format": "r8", "clear": "1 .5x ? 0.25 9"},
             {"name": "no format"}],
    "functions": {"reset": {"action": "clear", "fbos": ["c", "none", 1, "a"]},
                  "useless": {"action": "clear", "fbos": ["none"]}, "other": {"action": "fill", "fbos": ["a"]}},
    "passes": [{"material": "a.json"}]})");
  ASSERT_TRUE(usable);
  EXPECT_THAT(log.Take(), ElementsAre("0 effect buffer 'a' has a scale of 0, reading it as 1"));
  ASSERT_EQ(effect.fbos.size(), 4u);
  const auto &a = effect.fbos[0], &b = effect.fbos[1], &c = effect.fbos[2], &d = effect.fbos[3];
  EXPECT_TRUE(a.unique && a.repeat && a.hasClear);
  EXPECT_FALSE(b.hasClear);
  EXPECT_EQ(b.scale, 1u);
  EXPECT_TRUE(c.hasClear);
  EXPECT_EQ(c.scale, 4u);
  EXPECT_EQ(c.fit, 256u);
  EXPECT_THAT(d.clear, ElementsAre(1, 0.5, 0, 0.25));
  ASSERT_EQ(effect.functions.size(), 1u);
  EXPECT_EQ(effect.functions[0].name, "reset");
  EXPECT_THAT(effect.functions[0].fbos, ElementsAre(2, 0));
}

TEST(WPImageEffect, SaysWhyItCannotBeUsed) {
  const std::pair<const char*, const char*> cases[] = {
      {R"({"passes": []})", "1 effect file has no passes"},
      {R"({"passes": [{"material": "none.json"}]})", "1 effect pass material none.json cannot be loaded"},
      {R"({"passes": [{"target": "x"}]})", "1 effect pass has neither a material nor a command"},
      {R"({"passes": [{"material": "a.json", "compose": true}]})", "1 compose effect needs exactly two passes, has 1"},
      {R"([])", "1 cannot load effect file effect.json"},
  };
  testing::LogCapture log;
  for (const auto& [file, line] : cases) {
    EXPECT_FALSE(Loaded(file).usable);
    const auto lines = log.Take();
    EXPECT_THAT(lines, Contains(line));
    EXPECT_EQ(lines.back(), "1 cannot load effect file effect.json");
  }
  EXPECT_FALSE(WPImageEffect().FromJson({{"file", ""}}, fs::VFS()));
  EXPECT_THAT(log.Take(), ElementsAre("1 effect instance has no file"));
}

}  // namespace
}  // namespace zadaradud::wpscene
