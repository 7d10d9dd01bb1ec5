// Texts in the hands of real scripts.
#include <gmock/gmock.h>

#include <clocale>
#include <cstdlib>

#include "Runtime/SceneChanges.h"
#include "Scripting/Engine/TestPatience.h"
#include "Tests/Texts/TestLoadedText.h"
#include "Tests/Texts/TestPlainPlayer.h"
#include "Utils/TestFootprint.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using testing::LoadedText;
using testing::PictureOf;
using testing::PlainPlayer;
using testing::TextWallpaper;
using wallpapers::largestDifference;
using wallpapers::Picture;

class ScriptedTexts : public ::testing::Test {
  testing::PatientScripts patient_;
};

json Computed(const std::string& update) {
  return {{"value", "placeholder"}, {"script", "let frame = 0; export function update() { ++frame; " + update + " }"}};
}

TEST_F(ScriptedTexts, TheOnlyFrameOfAPausedSceneShowsWhatTheScriptWrote) {
  const Picture expected = PictureOf({{{"text", "12:34"}}});
  for (const char* update : {"return '12:34';", "thisLayer.text = '12:34';"}) {
    const Picture shown = PlainPlayer(TextWallpaper(json{{{"text", Computed(update)}}}).project, true).picture();
    EXPECT_EQ(largestDifference(shown, expected), 0) << update;
  }
}

TEST_F(ScriptedTexts, MoonriseTellsTheTime) {
  const std::string folder = ZORVANE_TESTS "/../Examples/moonrise";
  testing::TestWallpaper wallpaper(folder);
  const auto scene = wallpaper.Parse();
  scene->runtime->Tick(0.1);
  const auto textOf = [&](const char* name) {
    return scene->runtime->texts->NodeText(scene->runtime->nodes->ResolveLayerName(name));
  };
  EXPECT_THAT(textOf("Time"), ::testing::MatchesRegex("[0-2][0-9]:[0-5][0-9]"));
  EXPECT_THAT(textOf("Date"), ::testing::MatchesRegex("[A-Z]+DAY, [0-9]+ [A-Z]+"));

  // The quotation lies in the bottom left, on a sea that is never red.
  PlainPlayer player(folder + "/project.json");
  const auto redOnTheSea = [](const Picture& picture) {
    int count = 0;
    for (int y = 135; y < picture.height; ++y)
      for (int x = 0; x < 180; ++x) count += picture.at(x, y)[0] > picture.at(x, y)[2] + 40;
    return count;
  };
  EXPECT_EQ(redOnTheSea(player.picture()), 0);
  player.preview(R"({"shadowcolor": "1 0 0"})");
  EXPECT_TRUE(player.waitUntil([&] { return redOnTheSea(player.shown()) > 200; }));
}

TEST_F(ScriptedTexts, EveryMemberOfTheStyleReadsBackWhateverTheLocale) {
  constexpr char kUpdate[] = R"(
    const style = {
      font: 'fonts/own.otf', pointsize: 9.5, horizontalalign: 'right', verticalalign: 'top', anchor: 'bottomleft',
      padding: new Vec2(1.5, 2.5), spacing: new Vec2(0.25, -3), maxwidth: 120.5, maxrows: 3, limitwidth: true,
      limitrows: true, limituseellipsis: true, blockalign: true, backgroundcolor: new Vec3(0.5, 0.25, 1),
      backgroundbrightness: 1.1, opaquebackground: true, msdf: true, depthtest: 'disabled', outline: true,
      outlinethickness: 2.3, outlinecolor: new Vec3(1, 0.5, 0), blur: true, blursize: 0.7, dropshadow: true,
      dropshadowsize: 3.25, dropshadowopacity: 0.1, dropshadowoffset: new Vec2(-1.5, 2), dropshadowcolor: new Vec3(0, 0.75, 0),
    };
    const same = name => JSON.stringify(thisLayer[name]) === JSON.stringify(style[name]);
    const names = Object.keys(style), before = names.filter(same);
    for (const name of names) thisLayer[name] = style[name];
    return `${names.filter(same).length} read back, ${before.length} were so before`;)";

  const testing::TemporaryFolder locales;
  ASSERT_EQ(std::system(("localedef -i de_DE -f ISO-8859-1 '" + locales.path().string() + "/commas'").c_str()), 0);
  setenv("LOCPATH", locales.path().c_str(), 1);
  for (const char* locale : {"commas", "C"}) {
    ASSERT_TRUE(std::setlocale(LC_NUMERIC, locale));
    LoadedText text(json{{"text", Computed(kUpdate)}});
    text.settle();
    EXPECT_EQ(text->texts->NodeText(text.name()), "28 read back, 0 were so before") << locale;
    EXPECT_EQ(text->textStyles->NodeTextState(text.name())->style.outlineThickness, 2.3f);
    EXPECT_TRUE(text.shaderReadsFields());
  }
  unsetenv("LOCPATH");
}

TEST_F(ScriptedTexts, NoFrameShowsOldGlyphsInANewMaterial) {
  const json switching = {{"text", Computed("thisLayer.outline = frame % 7 < 4; return 'Hello';")}};
  LoadedText text(switching);
  for (int frame = 0; frame < 30; ++frame) {
    text->Tick(0.01);
    text->texts->PumpTextLayerCache();
    ASSERT_EQ(text.shaderReadsFields(), text.atlasHoldsFields()) << frame;
    if (frame % 2 == 0) text->texts->WaitForTextLayout();
  }

  const Picture pictures[] = {PictureOf({{{"text", "Hello"}}}), PictureOf({{{"text", "Hello"}, {"outline", true}}})};
  const TextWallpaper wallpaper(json::array({switching}));
  PlainPlayer player(wallpaper.project);
  ASSERT_GT(player.picture().width, 0);
  for (const int next : {0, 1, 0, 1}) {
    Picture shown;
    ASSERT_TRUE(player.waitUntil([&] { return largestDifference(shown = player.shown(), pictures[1 - next]) > 0; }));
    ASSERT_EQ(largestDifference(shown, pictures[next]), 0) << wallpapers::keep("text-switch", shown, pictures[next]);
  }
}

TEST_F(ScriptedTexts, AThousandLayersComeAndGoWithoutATrace) {
  LoadedText text(json{{"text", Computed(R"(
    for (const layer of shared.made ?? []) thisScene.destroyLayer(layer);
    shared.made = Array.from({length: 10}, (_, i) => thisScene.createLayer(
        {text: 'n', pointsize: 4, font: 'fonts/own.otf', effects: i == 0 ? [{file: 'effects/halved.json'}] : []}));
    shared.made[0].text = String(frame % 10);
    return String(thisScene.getLayerCount());)")}});
  const auto afterLayers = [&text](int layers) {
    for (int made = 0; made < layers; made += 10) {
      text.settle();
      text->changes->ConsumeSceneGraphMutationFlag();
    }
    return testing::HeapBytes();
  };
  const std::size_t early = afterLayers(200), targets = text.scene->renderTargets.size();
  EXPECT_LT(afterLayers(800), early + 800 * 300);
  EXPECT_EQ(text.scene->renderTargets.size(), targets);
  EXPECT_THAT(text->texts->NodeText(text.name()), ::testing::AnyOf("11", "21"));
}

TEST_F(ScriptedTexts, WallpapersAreClosedWhileTheirTextsChange) {
  const json changing = Computed("return frame + ' ' + String.fromCodePoint(0x4E00 + frame, 0x1F600 + frame % 60);");
  const TextWallpaper wallpaper(json{{{"text", changing}}, {{"text", changing}, {"outline", true}}});
  PlainPlayer staying(wallpaper.project);
  for (int round = 0; round < 2; ++round) {
    PlainPlayer going(wallpaper.project);
    const Picture first = going.picture();
    EXPECT_TRUE(
        going.waitUntil([&] { return going.framesDrawn() > 5 && largestDifference(going.shown(), first) > 0; }));
  }
  EXPECT_GT(staying.picture().width, 0);
}

}  // namespace
}  // namespace zadaradud
