// What a script writes shows as it would if the scene file said it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Tests/Scripts/Menagerie.h"
#include "Tests/Scripts/Performance.h"

namespace scripts {
namespace {

using nlohmann::json;
using wallpapers::Picture;
using namespace nlohmann::literals;

constexpr int kCell = 64, kColumns = 8;

// A layer in a cell of its own, what the file changes of it, and the script that does the same to `it`. Without a
// script the members are assigned as the file has them.
struct Change {
  const json& layer;
  const char* members;
  const char* script = nullptr;
};

const json kPlain = R"({"image": "models/picture.json", "size": "24 16", "color": "0.5 0.4 0.3"})"_json;
const json kShaded = R"({"image": "models/picture.json", "size": "24 16",
  "effects": [{"file": "effects/shade.json", "passes": [{"constantshadervalues": {"color": "1 0.5 0"}}]}]})"_json;
const json kText = R"({"text": "ab c\nd", "pointsize": 3, "font": "systemfont_arial", "padding": 2})"_json;
const json kArm = R"({"image": "models/arm.json", "size": "32 32", "scale": "0.5 0.5 1", "animationlayers": [
  {"animation": 1}, {"animation": 3, "name": "bent"}]})"_json;

const Change kChanges[] = {
    {kPlain, R"({"visible": false})"},
    {kPlain, R"({"scale": "2 0.5 1"})"},
    {kPlain, R"({"angles": "0 0 0.5"})", "it.angles = new Vec3(0, 0, 0.5 * WEMath.rad2deg)"},
    {kPlain, R"({"angles": "0 1 0"})", "it.rotateObjectSpace('0 1 0')"},
    {kPlain, R"({"size": "10 30"})"},
    {kPlain, R"({"color": "0 0.5 1"})"},
    {kPlain, R"({"alpha": 0.25})"},
    // A script's alignment leaves the layer where it is, and holds the corner from then on.
    {kPlain, R"({"alignment": "topleft", "scale": "1.25 2 1"})",
     "it.origin = it.origin.add(new Vec2(12, -8)); it.alignment = 'topleft'; it.scale = '1.25 2 1'"},
    {kShaded, R"({"color": "0.5 1 1"})"},
    {kShaded, R"({"alpha": 0.5})"},
    {kShaded, R"({"size": "10 30"})"},
    {kShaded, R"({"effects": [{"file": "effects/shade.json", "visible": false}]})", "it.getEffect(0).visible = false"},
    {kShaded,
     R"({"effects": [{"file": "effects/shade.json", "passes": [{"constantshadervalues": {"color": "0 1 1"}}]}]})",
     "it.getEffect(0).getMaterial(0).color = '0 1 1'"},
    {kShaded, R"({"effects": [], "size": "30 10"})", "it.getEffect(0).visible = false; it.size = '30 10'"},
    {kArm, R"({"animationlayers": [{"animation": 1}]})", "it.getAnimationLayer('bent').visible = false"},
    {kArm, R"({"animationlayers": [{"animation": 1}, {"animation": 3, "blend": 0.5}]})",
     "it.getAnimationLayer(1).blend = 0.5"},
    {kText, R"({"text": "Zo"})"},
    {kText, R"({"color": "1 0 0", "alpha": 0.75})"},
    {kText, R"({"font": "systemfont_consolas"})"},
    {kText, R"({"pointsize": 4})"},
    {kText, R"({"horizontalalign": "right"})"},
    {kText, R"({"verticalalign": "top"})"},
    {kText, R"({"spacing": "3 2"})"},
    {kText, R"({"limitwidth": true, "maxwidth": 18, "blockalign": true})"},
    {kText, R"({"limitrows": true, "maxrows": 1, "limituseellipsis": true})"},
    {kText,
     R"({"opaquebackground": true, "backgroundcolor": "0 0.5 1", "backgroundbrightness": 0.5, "padding": "5 3"})"},
    {kText, R"({"msdf": true, "outline": true, "outlinecolor": "1 0 0", "outlinethickness": 1.5})"},
    {kText, R"({"msdf": true, "blur": true, "blursize": 2})"},
    {kText, R"({"msdf": true, "dropshadow": true, "dropshadowcolor": "0 1 0", "dropshadowoffset": "2 -2",
                "dropshadowsize": 1, "dropshadowopacity": 0.75})"},
};
constexpr int kCount = std::size(kChanges), kRows = (kCount + kColumns - 1) / kColumns;

// Writes once the scene has been drawn as it was loaded.
std::string InALaterFrame(const std::string& work) {
  return "let frame = 0; export function update() { if (++frame == 3) {" + work + "} }";
}

Picture Still(const Menagerie& menagerie) {
  const Picture picture = Performance(menagerie).PictureAfter(3);
  EXPECT_THAT(Performance::Errors(), ::testing::IsEmpty());
  return picture;
}

int DifferenceInCell(const Picture& a, const Picture& b, int cell) {
  int largest = 0;
  for (int y = 0; y < kCell; ++y) {
    const int left = cell % kColumns * kCell, row = cell / kColumns * kCell + y;
    for (int i = 0; i < 4 * kCell; ++i)
      if (i % 4 != 3) largest = std::max(largest, std::abs(a.at(left, row)[i] - b.at(left, row)[i]));
  }
  return largest;
}

TEST(Pictures, OfLayersAreThoseOfTheSameValuesInAFile) {
  Menagerie menagerie;
  menagerie.document["general"]["orthogonalprojection"] = {{"width", kColumns * kCell}, {"height", kRows * kCell}};
  const auto lay = [&](bool changed) {
    menagerie.document["objects"].clear();
    for (int cell = 0; cell < kCount; ++cell) {
      json layer = kChanges[cell].layer;
      layer["origin"] = {cell % kColumns * kCell + kCell / 2, (kRows - cell / kColumns) * kCell - kCell / 2, 0};
      if (changed) layer.update(json::parse(kChanges[cell].members));
      menagerie.Add(layer);
    }
  };
  lay(true);
  const Picture written = Still(menagerie);
  lay(false);
  const Picture unchanged = Still(menagerie);

  std::string work = "let it;";
  for (int cell = 0; const auto& [layer, members, script] : kChanges)
    work += "it = thisScene.getLayer(" + std::to_string(cell++) + ");" +
            (script ? script : "Object.assign(it, " + std::string(members) + ")") + ";";
  menagerie.AddScript(InALaterFrame(work));
  const Performance performance(menagerie);
  performance.PictureAfter(1);
  // Texts are set on another thread.
  performance.Await([&] { return wallpapers::largestDifference(performance.Shown(), written) <= 2; });

  const Picture scripted = performance.Shown();
  for (int cell = 0; cell < kCount; ++cell) {
    EXPECT_GT(DifferenceInCell(unchanged, written, cell), 20) << kChanges[cell].members;
    EXPECT_LE(DifferenceInCell(scripted, written, cell), 2)
        << kChanges[cell].members << wallpapers::keep("members", scripted, written);
  }
}

TEST(Pictures, OfLightsAndGeneralSettingsAreThoseOfTheSameValuesInAFile) {
  const json lamp = R"({"origin": "50 40 60", "angles": "0 0 0", "color": "1 0.6 0.3", "intensity": 1.5, "radius": 150,
                        "exponent": 1.5})"_json;
  const json general =
      R"({"clearcolor": "0.2 0 0.3", "ambientcolor": "0 0.1 0.2", "skylightcolor": "0 0.1 0.2", "zoom": 1.5,
                           "bloom": true, "bloomstrength": 1.5, "bloomthreshold": 0.4, "bloomtint": "1 1 0.5"})"_json;
  Menagerie menagerie;
  menagerie.WriteMaterial("lit",
                          R"({"shader": "genericimage2", "textures": ["util/white"], "combos": {"LIGHTING": 1}})"_json);
  menagerie.Write("models/lit.json", R"({"material": "materials/lit.json", "width": 80, "height": 60})");
  menagerie.document["objects"].clear();
  menagerie.Add({{"image", "models/lit.json"}});
  menagerie.Add({{"light", "lpoint"}, {"radius", 40}});
  const json before = menagerie.document;

  menagerie.document["objects"][1].update(lamp);
  menagerie.document["general"].update(general);
  const Picture written = Still(menagerie);
  menagerie.document = before;
  menagerie.AddScript(InALaterFrame("Object.assign(thisScene.getLayer(1), " + lamp.dump() +
                                    "); Object.assign(thisScene, " + general.dump() + ");"));
  const Performance performance(menagerie);
  EXPECT_TRUE(performance.Await([&] { return wallpapers::largestDifference(performance.Shown(), written) <= 2; }))
      << wallpapers::keep("lights", performance.Shown(), written);
}

}  // namespace
}  // namespace scripts
