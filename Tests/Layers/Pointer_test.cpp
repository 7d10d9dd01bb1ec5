#include <gtest/gtest.h>

#include <cmath>
#include <nlohmann/json.hpp>
#include <string>

#include "Scene/Parse/Textures/TestTextures.h"
#include "Tests/Layers/Stage.h"
#include "Tests/Puppets/Stage.h"

namespace wallpapers {
namespace {

using nlohmann::json;
using zadaradud::testing::ReadFile;

// Notes what its layer hears; the sketch's own script hands that on.
json listener(bool visible) {
  std::string script = R"(
    const note = (name, button, at) => (shared.heard ??= []).push([thisLayer.name, name, button, at.x, at.y]);)";
  for (const std::string name : {"Enter", "Leave", "Move", "Down", "Up", "Click"}) {
    const bool ofButton = name == "Down" || name == "Up" || name == "Click";
    script += "\nexport function cursor" + name + "(event) { note('" + name + "', " +
              (ofButton ? "event.button" : "0") + ", event.localPosition); }";
  }
  return {{"value", visible}, {"script", script}};
}

constexpr char kTeller[] =
    "export function update(value) { thisLayer.name = JSON.stringify(shared.heard?.splice(0) ?? []); return value; }";

TEST(Pointer, ATrackGivesTheEventsOfAnIndependentCalculation) {
  const zadaradud::testing::LogCapture quiet;
  const std::string folder = ZORVANE_TESTS "/Fixtures/pointer";
  json scene = json::parse(ReadFile(folder + "/layers.json"));
  for (json& layer : scene["objects"]) layer["visible"] = listener(layer.value("visible", true));
  const Sketch sketch(scene["objects"].dump(), scene["general"].dump(), kTeller);
  Stage stage(sketch);
  stage.frames();

  json heard = json::array();
  int frame = 0;
  for (const json& at : json::parse(ReadFile(folder + "/track.json"))) {
    stage.pointer = {at[0], at[1], at[2], at[3] == 1};
    stage.frames();
    for (json& event : json::parse(stage.told())) {
      event.insert(event.begin(), frame);
      heard.push_back(event);
    }
    ++frame;
  }

  const json expected =
      json::parse(zadaradud::testing::OutputOf("python3 " + folder + "/../expect_pointer.py " + folder));
  ASSERT_GT(expected.size(), 100u);
  ASSERT_EQ(heard.size(), expected.size());
  for (std::size_t i = 0; i < heard.size(); ++i) {
    for (const int part : {0, 1, 2, 3}) ASSERT_EQ(heard[i][part], expected[i][part]) << heard[i] << expected[i];
    for (const int part : {4, 5}) ASSERT_NEAR(heard[i][part], expected[i][part], 0.01) << heard[i] << expected[i];
  }
}

// The arm swings from pointing right to pointing up in a third of a second, and stays there.
TEST(Pointer, HitsALayerOnABoneWhereTheBoneHasCarriedIt) {
  const zadaradud::testing::LogCapture quiet;
  const zadaradud::testing::PatientScripts patient;
  puppets::Stage files;
  json arm = json::parse(R"({"bones": [{}], "attachments": [{"name": "hand", "bone": 0, "at": [16, 0]}], "animations": [
    {"mode": "single", "fps": 6, "frameCount": 2, "tracks": [[[0, 0, 0], [0, 0, 0], [0, 0, 0, 0, 0, 1.5707963]]]}]})");
  arm["meshes"] = {puppets::Rectangles({{0, -2, 10, 2, 0}})};
  files.WriteModel("arm", arm);
  files.document["general"]["orthogonalprojection"] = {{"width", 160}, {"height", 90}};
  files.AddPuppet("arm", {{"origin", "40 20 0"}, {"scale", "2 2 2"}});
  files.Add({{"name", "fan"},
             {"image", "models/util/solidlayer.json"},
             {"size", "12 4"},
             {"origin", "4 0 0"},
             {"parent", 1},
             {"attachment", "hand"},
             {"visible", listener(true)}});
  files.Add({{"id", 99}, {"visible", {{"value", true}, {"script", kTeller}}}});
  Stage stage(files.Save(), files.Path("cache"));

  // Where on the fan a press there is heard, from its top left corner.
  const auto press = [&](float x, float y) {
    json place;
    for (const std::uint32_t buttons : {1, 0}) {
      stage.pointer = {x / 160, 1 - y / 90, buttons, true};
      stage.frames();
      for (const json& event : json::parse(stage.told()))
        if (event[1] == "Down") place = {std::lround(event[3].get<double>()), std::lround(event[4].get<double>())};
    }
    return place;
  };
  stage.frames();
  EXPECT_EQ(press(88, 22), json({10, 1}));
  EXPECT_EQ(press(38, 68), json());
  stage.frames(8);
  EXPECT_EQ(press(88, 22), json());
  EXPECT_EQ(press(38, 68), json({10, 1}));
  EXPECT_EQ(press(48, 60), json()) << "the fan has turned with the hand";
}

TEST(Pointer, ALayerThatIsNeverDrawnHasItsOutlineAllTheSame) {
  const zadaradud::testing::LogCapture quiet;
  const json card{{"id", 2},
                  {"name", "card"},
                  {"parent", 1},
                  {"size", "32 20"},
                  {"image", "models/card.json"},
                  {"visible", listener(true)}};
  const Sketch sketch(json{{{"id", 1}, {"origin", "80 45 0"}, {"visible", false}}, card}.dump(), "{}", kTeller);
  Stage stage(sketch);
  stage.pointer = {.x = (80 + 15.5f) / 160, .y = (45 + 9.5f) / 90, .inside = true};
  stage.frames(2);
  EXPECT_EQ(stage.told(), "[]");
  stage.pointer = {.inside = true};
  stage.frames();
  EXPECT_NE(stage.told(), "[]");
}

}  // namespace
}  // namespace wallpapers
