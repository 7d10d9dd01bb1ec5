#include "Scene/Parse/Layers/PlanEntries.h"

#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

namespace zadaradud {
namespace {

using nlohmann::json;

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

TEST(PlanEntries, BuildsAHiddenLayerExactlyWhenSomethingNeedsItFromTheStart) {
  constexpr const char* kPicture = R"({"id": 7, "name": "Moon", "image": "m.json", "visible": false})";
  constexpr const char* kLight = R"({"id": 7, "light": "lspot", "visible": {"value": false}})";
  constexpr const char* kModel = R"({"id": 7, "model": "m.mdl", "visible": false})";
  struct Case {
    const char* object;
    LayerDemand demand;
    EntryMode mode;
  };
  const Case cases[] = {
      {kPicture, {}, EntryMode::StandIn},
      {kPicture, {.reflectionDeclared = true, .scripted = true}, EntryMode::StandIn},
      {kPicture, {.dependencyIds = {7}}, EntryMode::Build},
      {kModel, {.scripted = true}, EntryMode::StandIn},
      {kModel, {.reflectionDeclared = true}, EntryMode::Build},
      {kLight, {}, EntryMode::StandIn},
      {kLight, {.scripted = true}, EntryMode::Build},
      {R"({"id": 7, "shape": "quad", "visible": false})", {}, EntryMode::StandIn},
      {R"({"id": 7, "text": "12:00", "visible": false})", {}, EntryMode::Build},
      {R"({"id": 7, "image": "m", "visible": {"value": false, "user": "u"}})", {}, EntryMode::Build},
      {R"({"id": 7, "image": "m", "visible": false, "alpha": {"value": 1, "script": "s"}})", {}, EntryMode::Build},
      {R"({"image": "m", "visible": false})", {}, EntryMode::Skip},
  };
  for (const Case& each : cases) {
    const json objects = {json::parse(each.object)};
    EXPECT_EQ(PlanEntries(objects, each.demand)[0].mode, each.mode) << each.object;
  }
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
  EXPECT_THAT(names, ::testing::ElementsAre("__we_layer_1", "__we_layer_2", "__we_text_3", "b", "__we_layer_5_4",
                                            "__we_layer_5", "__we_light_0_6", "__we_light_0"));
}

}  // namespace
}  // namespace zadaradud
