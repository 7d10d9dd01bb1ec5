// What a script does to a scene, beside the picture of a scene that was written that way.
#include <gtest/gtest.h>

#include <chrono>
#include <string>
#include <vector>

#include "Tests/Layers/Sketch.h"
#include "Tests/Wallpapers/Player.h"
#include "Utils/Testing.h"

namespace wallpapers {
namespace {

Show showOf(const Sketch& sketch, bool highDynamicRange = false) {
  return {.source = sketch.project(), .width = 160, .height = 90, .highDynamicRange = highDynamicRange};
}

// Gives the last picture that it saw.
Picture await(Player& player, const std::function<bool(const Picture&)>& wanted) {
  const auto end = std::chrono::steady_clock::now() + zadaradud::testing::Patience();
  Picture last;
  player.waitFor([&](const Picture& shown) {
    last = shown;
    return (shown.width > 0 && wanted(shown)) || std::chrono::steady_clock::now() > end;
  });
  return last;
}

struct Change {
  const char* name;
  std::string objects, general;  // as the script finds them
  std::vector<std::string> steps;
  std::string objectsAfter, generalAfter;
  bool highDynamicRange = false;
  void (*filesAfter)(const Sketch&) = nullptr;
};

void PrintTo(const Change& change, std::ostream* out) { *out << change.name; }

class Scripts : public ::testing::TestWithParam<Change> {};

// The last step takes a curtain away, so no picture from before it can pass for the result.
TEST_P(Scripts, GiveThePictureOfASceneThatWasWrittenThatWay) {
  const zadaradud::testing::LogCapture quiet;
  Change change = GetParam();
  const Sketch written("[" + change.objectsAfter + "]", change.generalAfter);
  if (change.filesAfter) change.filesAfter(written);
  const Picture expected = Player(showOf(written, change.highDynamicRange)).picture();
  ASSERT_GT(expected.width, 0);

  const std::string curtain = R"({"id": 98, "name": "curtain", "image": "models/util/solidlayer.json",
    "size": "400 400", "origin": "80 45 0", "color": "0 0.3 0", "parallaxDepth": "0 0"})";
  change.steps.push_back("layer('curtain').origin = new Vec3(9000, 0, 0)");
  const Sketch scripted("[" + change.objects + "," + curtain + "]", change.general, inTurn(change.steps));
  Player player(showOf(scripted, change.highDynamicRange));
  const Picture shown = await(player, [&](const Picture& now) { return largestDifference(now, expected) <= 2; });
  EXPECT_LE(largestDifference(shown, expected), 2) << keep(change.name, shown, expected);
}

std::string card(int id, const std::string& members, const std::string& size = "32 20") {
  return R"({"image": "models/card.json", "size": ")" + size + R"(", "id": )" + std::to_string(id) + "," + members +
         "}";
}

std::string washed(const std::string& colour, bool visible) {
  return card(1, R"("name": "card", "origin": "80 45 0", "effects": [{"id": 2, "name": "wash",
    "file": "effects/wash.json", "visible": {"user": ")" +
                     std::string(visible ? "on" : "off") +
                     R"(", "value": true}, "passes": [{"constantshadervalues": {"colour": )" + colour + "}}]}]");
}

Change setting(const char* name, const std::string& general, const std::string& steps, const std::string& after,
               bool highDynamicRange = false) {
  const std::string objects = R"({"id": 1, "image": "models/util/solidlayer.json", "size": "40 20", "origin": "60 35 0",
    "color": "1 0.8 0.6", "parallaxDepth": "1 1"})";
  return {name, objects, general, {steps}, objects, after, highDynamicRange};
}

// The sheet ends with the records of its two frames.
void showOnlySecondFrame(const Sketch& sketch) {
  constexpr std::size_t kRecord = 32;
  std::string sheet = zadaradud::testing::ReadFile(ZORVANE_TESTS "/Fixtures/sketch/materials/runner.tex");
  sheet.replace(sheet.size() - 2 * kRecord, kRecord, sheet.substr(sheet.size() - kRecord));
  sketch.write("materials/runner.tex", sheet);
}

const std::string kRunners = R"({"id": 1, "name": "bare", "image": "models/runner.json", "origin": "40 45 0"},
  {"id": 2, "name": "washed", "image": "models/runner.json", "origin": "110 45 0", "scale": "2 2 2",
   "effects": [{"file": "effects/wash.json", "passes": [{"constantshadervalues": {"colour": "0 0.3 0"}}]}]})";
const std::string kGroups = R"({"id": 1, "name": "left", "origin": "40 30 0", "angles": "0 0 0.4", "scale": "2 2 2"},
  {"id": 2, "name": "right", "origin": "120 60 0", "angles": "0 0 -1", "scale": "0.5 0.5 0.5"},)";
const std::string kHung = kGroups + card(3, R"("name": "card", "parent": 1, "origin": "15 3 0", "angles": "0 0 0.2")");
std::string faded(const std::string& slider, const std::string& scripted, const std::string& keyed) {
  return card(1, R"("name": "slider", "origin": "40 45 0", "alpha": )" + slider) + "," +
         card(2, R"("name": "scripted", "origin": "80 45 0", "alpha": )" + scripted) + "," +
         card(4, R"("name": "keyed", "origin": "80 75 0", "alpha": )" + keyed) +
         R"(, {"id": 3, "name": "text", "text": "MMM", "pointsize": 8, "origin": "120 45 0", "alpha": )" + slider + "}";
}

const std::string kMisty = R"({"id": 1, "image": "models/misty.json", "origin": "40 45 0"})";
const std::string kParallax = R"({"cameraparallax": true})";

const Change kChanges[] = {
    {"Layers",
     kGroups + card(3, R"("name": "loaded", "origin": "20 70 0")"),
     kParallax,
     {"shared.make = (name, x, y) => thisScene.createLayer({image: 'models/card.json', name, origin: new Vec3(x, y, "
      "0)})",
      "shared.make('tinted', 90, 40); shared.make('plain', 100, 46); shared.make('doomed', 70, 70)",
      "layer('tinted').color = new Vec3(1, 0.2, 0.2); layer('tinted').alpha = 0.7; layer('tinted').size = new Vec2(48, "
      "30)",
      "thisScene.sortLayer('plain', 3); layer('loaded').setParent('doomed'); shared.make('hung', 5, "
      "0).setParent('left')",
      "thisScene.destroyLayer('doomed')"},
     kGroups + card(4, R"("parent": 1, "origin": "5 0 0")") + "," + card(5, R"("origin": "100 46 0")") + "," +
         card(6, R"("origin": "90 40 0", "color": "1 0.2 0.2", "alpha": 0.7)", "48 30"),
     kParallax},
    {"Keep", kHung, "{}", {"layer('card').setParent('right', true)"}, kHung, "{}"},
    {"DrivenAlpha",
     faded(R"({"user": "fade", "value": 1})",
           R"({"value": 1, "script": "export function update(value) { return value; }"})",
           R"({"value": 1, "animation": {"c0": [{"frame": 0, "value": 0}, {"frame": 9, "value": 1}],
                                         "options": {"fps": 30, "length": 9, "startpaused": true}}})"),
     "{}",
     {"shared.all = ['slider', 'scripted', 'keyed', 'text'].map(layer); for (const each of shared.all) each.alpha = "
      "0.8",
      "for (const each of shared.all) each.alpha /= 2"},
     faded("0.4", "0.4", "0.4"),
     "{}"},
    {"ScriptsWithoutUpdate",
     card(1, R"("origin": "40 45 0", "alpha": {"value": 1, "script": "export function init() { return 0.4; }"},
       "color": {"value": "1 1 1", "script": "setTimeout(() => { thisLayer.color = '1 0.5 0'; });"})") +
         "," + card(2, R"("origin": "80 45 0", "alpha": {"value": 1, "script": "thisObject.getAnimation().setFrame(9);",
       "animation": {"c0": [{"frame": 0, "value": 0}, {"frame": 9, "value": 0.6}],
                     "options": {"fps": 30, "length": 9, "mode": "single", "startpaused": true}}})") +
         "," + card(3, R"("origin": "120 45 0", "effects": [{"file": "effects/wash.json", "passes": [
       {"constantshadervalues": {"colour": {"value": "0 0 0", "script": "export function init() { return '0 0 1'; }"}}}]}])"),
     "{}",
     {},
     card(1, R"("origin": "40 45 0", "alpha": 0.4, "color": "1 0.5 0")") + "," +
         card(2, R"("origin": "80 45 0", "alpha": 0.6)") + "," + card(3, R"("origin": "120 45 0", "effects": [
           {"file": "effects/wash.json", "passes": [{"constantshadervalues": {"colour": "0 0 1"}}]}])"),
     "{}"},
    {"EffectConstant",
     washed(R"({"user": "colour", "value": "0 0 0"})", true),
     "{}",
     {"layer('card').getEffect('wash').getMaterial(0).colour = new Vec3(0.5, 0, 0.2)"},
     washed(R"("0.5 0 0.2")", true),
     "{}"},
    {"EffectHidden",
     washed("\"1 0 0\"", true),
     "{}",
     {"layer('card').getEffect(0).visible = false"},
     washed("\"1 0 0\"", false),
     "{}"},
    {"EffectShown",
     washed("\"1 0 0\"", false),
     "{}",
     {"layer('card').getEffect(0).visible = true"},
     washed("\"1 0 0\"", true),
     "{}"},
    {"EffectThatTheAuthorHid",
     card(1, R"("name": "card", "origin": "80 45 0", "effects": [{"id": 2, "name": "wash", "visible": false,
       "file": "effects/wash.json", "passes": [{"constantshadervalues": {"colour": "1 0 0"}}]}])"),
     "{}",
     {"layer('card').getEffect('wash').visible = true"},
     washed("\"1 0 0\"", true),
     "{}"},
    {"SpriteFrame",
     kRunners,
     "{}",
     {"shared.sheets = ['bare', 'washed'].map(name => layer(name).getTextureAnimation())",
      "for (const sheet of shared.sheets) sheet.pause(), sheet.setFrame(0)",
      "for (const sheet of shared.sheets) sheet.setFrame(1)"},
     kRunners,
     "{}",
     false,
     showOnlySecondFrame},
    {"FogAndLight",
     kMisty,
     R"({"fogheightcolor": {"user": "colour", "value": "0 0 0"}})",
     {"thisScene.fogheightcolor = new Vec3(0, 0, 0.5); thisScene.fogdistancecolor = new Vec3(0.3, 0, 0)",
      "thisScene.createLayer({image: 'models/misty.json', origin: new Vec3(120, 45, 0)})",
      "thisScene.fogdistanceend = 3; thisScene.fogheightstart = 2; thisScene.ambientcolor = new Vec3(0, 0.2, 0)"},
     kMisty + R"(, {"id": 2, "image": "models/misty.json", "origin": "120 45 0"})",
     R"({"fogheightcolor": "0 0 0.5", "fogdistancecolor": "0.3 0 0", "fogdistanceend": 3, "fogheightstart": 2,
         "ambientcolor": "0 0.2 0"})"},
    setting("ClearColourAndZoom", "{}", "thisScene.clearcolor = new Vec3(0.6, 0.2, 0); thisScene.zoom = 2",
            R"({"clearcolor": "0.6 0.2 0", "zoom": 2})"),
    setting("Shake", "{}",
            "thisScene.camerashake = true; thisScene.camerashakespeed = 0; thisScene.camerashakeamplitude = 10",
            R"({"camerashake": true, "camerashakespeed": 0, "camerashakeamplitude": 10})"),
    setting("Parallax", "{}", "thisScene.cameraparallax = true; thisScene.cameraparallaxamount = 1",
            R"({"cameraparallax": true, "cameraparallaxamount": 1})"),
    setting("BloomOn", "{}", "thisScene.bloom = true; thisScene.bloomthreshold = 0.3",
            R"({"bloom": true, "bloomthreshold": 0.3})"),
    setting("BloomTinted", R"({"bloom": true})", "thisScene.bloomtint = new Vec3(0, 1, 1); thisScene.bloomstrength = 4",
            R"({"bloom": true, "bloomtint": "0 1 1", "bloomstrength": 4})"),
    setting("HdrBloom", R"({"hdr": true, "bloom": true})",
            "thisScene.bloomhdriterations = 3; thisScene.bloomhdrthreshold = 0.2",
            R"({"hdr": true, "bloom": true, "bloomhdriterations": 3, "bloomhdrthreshold": 0.2})", true),
};

INSTANTIATE_TEST_SUITE_P(, Scripts, ::testing::ValuesIn(kChanges), ::testing::PrintToStringParamName());

TEST(SpriteSheets, GoOnOrStayWhereTheyAreWhileLayersComeAndGo) {
  const zadaradud::testing::LogCapture quiet;
  const Sketch sketch(R"([{"id": 1, "name": "paused", "image": "models/runner.json", "origin": "40 45 0"},
                          {"id": 2, "name": "playing", "image": "models/runner.json", "origin": "120 45 0"}])",
                      "{}", R"(
    let made, frames = 0;
    export function update(value) {
      const paused = thisScene.getLayer('paused').getTextureAnimation();
      if (frames++ == 0) paused.setFrame(1), paused.pause();
      if (made) thisScene.destroyLayer(made);
      made = thisScene.createLayer('models/card.json');
      return value;
    })");
  Player player(showOf(sketch));
  const auto isBlue = [](const Picture& picture, int x) { return picture.at(x, 58)[2] > 200; };
  for (const bool blue : {true, false}) {
    const Picture shown = await(player, [&](const Picture& now) { return isBlue(now, 120) == blue; });
    ASSERT_GT(shown.width, 0);
    EXPECT_EQ(isBlue(shown, 120), blue);
    EXPECT_TRUE(isBlue(shown, 40));
  }
}

TEST(HiddenLayers, ThatDrawForOneAnotherLeaveTheClearColour) {
  const zadaradud::testing::LogCapture quiet;
  const std::string blue = R"({"clearcolor": "0 0 1"})";
  const Sketch empty("[]", blue);
  const Sketch hidden("[" + card(1, R"("visible": false)") + "," +
                          card(2, R"("visible": {"value": false, "user": "absent"}, "dependencies": [1])") + "]",
                      blue);
  const Picture expected = Player(showOf(empty)).picture();
  ASSERT_GT(expected.width, 0);
  EXPECT_EQ(largestDifference(Player(showOf(hidden)).picture(), expected), 0);
}

}  // namespace
}  // namespace wallpapers
