#include "Scene/Parse/Layers/PlanEntries.h"

#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

namespace zadaradud {
namespace {

using nlohmann::json;
using ::testing::UnorderedElementsAre;

ScriptLiteralSet ReadScript(const std::string& script) {
  const ScriptSources sources{&script};
  return ReadScriptLiterals(sources);
}

TEST(PlanEntries, TellsTheKindsApart) {
  const std::pair<const char*, EntryKind> cases[] = {
      {R"([1])", EntryKind::None},
      {R"({"image": null})", EntryKind::None},
      {R"({"image": null, "light": "lspot"})", EntryKind::Light},
      {R"({"light": {}, "particle": "p.json"})", EntryKind::Particle},
      {R"({"shape": "quad", "text": null})", EntryKind::None},
      {R"({"shape": "quad"})", EntryKind::Shape},
      {R"({"shape": 4})", EntryKind::Plain},
  };
  for (const auto& [object, kind] : cases) EXPECT_EQ(ClassifyEntry(json::parse(object)), kind) << object;
}

TEST(PlanEntries, KeepsAHiddenLayerExactlyWhenSomethingReachesIt) {
  // The second object is hidden, and what would need it comes with it.
  const auto modeOf = [](const char* hidden, const char* other, const LayerDemand& demand = {}) {
    const json objects = {json::parse(other), json::parse(hidden)};
    return PlanEntries(objects, demand)[1].mode;
  };
  constexpr const char* kPicture = R"({"id": 7, "name": "Moon", "image": "m.json", "visible": false})";
  constexpr const char* kLight = R"({"id": 7, "light": "lspot", "visible": {"value": false}})";
  constexpr const char* kShape = R"({"id": 7, "shape": "quad", "visible": false})";
  constexpr const char* kChild = R"({"id": 1, "parent": 7})";
  constexpr const char* kNobody = R"({"id": 1})";
  EXPECT_EQ(modeOf(kPicture, kNobody), EntryMode::Skip);
  EXPECT_EQ(modeOf(kPicture, kChild), EntryMode::NodeOnly);
  EXPECT_EQ(modeOf(kPicture, kNobody, {.dependencyIds = {7}}), EntryMode::Build);
  EXPECT_EQ(modeOf(kPicture, kNobody, {.reachableIds = {7}}), EntryMode::Build);
  EXPECT_EQ(modeOf(kPicture, kNobody, {.scripts = ReadScript("getLayer('Moon')")}), EntryMode::Build);
  EXPECT_EQ(modeOf(kPicture, kNobody, {.scripts = ReadScript("getLayerByID(7)")}), EntryMode::Build);
  EXPECT_EQ(modeOf(kPicture, kNobody, {.scripts = ReadScript("getLayerByID(x7 + 7.5)")}), EntryMode::Skip);
  EXPECT_EQ(modeOf(kPicture, kNobody, {.scripts = ReadScript("for (const l of group.getChildren())")}),
            EntryMode::Build);
  constexpr const char* kNumbered = R"({"id": 7, "name": "Phase 12", "image": "m.json", "visible": false})";
  for (const char* script : {"getLayer('Phase ' + i)", "getLayer(`Phase ${i}`)"})
    EXPECT_EQ(modeOf(kNumbered, kNobody, {.scripts = ReadScript(script)}), EntryMode::Build) << script;
  EXPECT_EQ(modeOf(kNumbered, kNobody, {.scripts = ReadScript("getLayer('Phase')")}), EntryMode::Skip);
  EXPECT_EQ(modeOf(R"({"id": 7, "image": "m", "visible": {"value": false, "user": "u"}})", kNobody), EntryMode::Build);
  EXPECT_EQ(modeOf(kLight, kNobody), EntryMode::Skip);
  EXPECT_EQ(modeOf(kLight, kChild), EntryMode::NodeOnly);
  EXPECT_EQ(modeOf(kShape, kNobody), EntryMode::NodeOnly);
  for (const char* hidden : {kLight, kShape})
    EXPECT_EQ(modeOf(hidden, kNobody, {.scripts = ReadScript("getLayerByID(7)")}), EntryMode::Build);
}

TEST(PlanEntries, GivesLayersNamesThatScriptsCanTellApart) {
  const json objects = json::parse(R"([
      {"id": 1, "name": "a", "image": "m"}, {"id": 2, "name": "a", "image": "m"},
      {"id": 3, "name": "a", "light": "lspot"}, {"id": 4, "name": "b", "light": "lspot"},
      {"id": 5, "name": "b", "light": "lspot"}, {"id": 6, "name": "c", "text": "t"}, {"id": 7, "name": "c"},
      {"id": 4.5, "name": "a", "sound": ["s"]}, {"id": 8.0, "image": "m"}, {"id": "9", "name": "d", "image": "m"}])");
  std::vector<std::string> names;
  for (const EntryPlan& plan : PlanEntries(objects, {})) names.push_back(plan.name);
  EXPECT_THAT(names, ::testing::ElementsAre("__we_layer_1", "__we_layer_2", "__we_light_3", "__we_light_4", "b",
                                            "__we_text_6", "c", "__we_layer_s7", "__we_layer_8", ""));
}

TEST(PlanEntries, NoTwoLayersShareAName) {
  const json objects = json::parse(R"([
      {"id": 1, "name": "a", "image": "m"}, {"id": 2, "name": "a", "image": "m", "visible": false},
      {"id": 3, "name": "b", "text": "t", "parent": 2}, {"id": 4, "name": "b", "image": "m", "visible": false},
      {"id": 5, "parent": 4}, {"id": 5}, {"light": "lspot"}, {"light": "lspot"}])");
  std::vector<std::string> names;
  for (const EntryPlan& plan : PlanEntries(objects, {})) names.push_back(plan.name);
  EXPECT_THAT(names, ::testing::ElementsAre("a", "__we_layer_2", "b", "__we_layer_4", "__we_layer_5_4", "__we_layer_5",
                                            "__we_light_0_6", "__we_light_0"));
}

TEST(ScriptLiterals, AreWhatStandsBetweenQuotes) {
  EXPECT_THAT(ReadScript("a('one') + \"it's\" + `t\\`k` + 'cut\n' + 'x'").literals,
              UnorderedElementsAre("one", "it's", "t`k", " + "));
}

}  // namespace
}  // namespace zadaradud
