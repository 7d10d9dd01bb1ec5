// Puppets of image layers, on the screen.
#include <gmock/gmock.h>

#include <set>

#include "Scripting/Engine/TestPatience.h"
#include "Tests/Puppets/Stage.h"

namespace puppets {
namespace {

// An upper arm of 30 units from the layer's origin, and a forearm of 20. At rest both point to the right.
json Arm(double shoulder, double elbow, const std::string& material = "white") {
  json arm = R"({"bones": [{"name": "shoulder"}, {"name": "elbow", "parent": 0, "at": [30, 0]}],
                 "attachments": [{"name": "hand", "bone": 1, "at": [20, 0]}]})"_json;
  arm["meshes"] = {Rectangles({{0, -4, 24, 4, 0}, {30, -4, 50, 4, 1}}, material)};
  const json upper{0, 0, 0, 0, 0, shoulder}, fore{30, 0, 0, 0, 0, elbow};
  arm["animations"] = {{{"tracks", {{upper, upper}, {fore, fore}}}}};
  return arm;
}

Expected ArmPicture(double shoulder, double elbow, Colour upper, Colour fore, Colour behind) {
  return [=](double x, double y) -> std::optional<Colour> {
    const auto on = [&](double fromX, double fromY, double angle, double length) {
      const double right = x - fromX, up = y - fromY;
      return Inside(right * std::cos(angle) + up * std::sin(angle), up * std::cos(angle) - right * std::sin(angle),
                    {0, -4, length, 4});
    };
    const auto onUpper = on(64, 48, shoulder, 24);
    const auto onFore = on(64 + 30 * std::cos(shoulder), 48 + 30 * std::sin(shoulder), shoulder + elbow, 20);
    if (!onUpper || !onFore) return std::nullopt;
    return *onFore ? fore : *onUpper ? upper : behind;
  };
}

TEST(PuppetPictures, APosedArmLandsOnItsPixels) {
  const json effects = {{{"file", "effects/swap.json"}}};
  const Colour grey{102, 102, 102}, halfBlue{51, 51, 179};
  const struct {
    const char* what;
    json members;
    Colour upper;
  } cases[] = {
      {"directly", {{"color", "1 0 0"}}, kRed},
      {"after an effect", {{"color", "1 0 0"}, {"effects", effects}}, kBlue},
      {"half seen after an effect", {{"color", "1 0 0"}, {"alpha", 0.5}, {"effects", effects}}, halfBlue},
      {"multiplied with what lies behind", {{"color", "1 0.5 0"}, {"colorBlendMode", 2}}, {102, 51, 0}},
      {"added to it", {{"color", "0 0.5 0"}, {"colorBlendMode", 31}}, {102, 230, 102}},
  };
  for (const auto& [what, members, colour] : cases) {
    Stage stage;
    stage.document["general"]["clearcolor"] = "0.4 0.4 0.4";
    stage.WriteModel("arm", Arm(0.5, 1.1));
    stage.AddPuppet("arm", members);
    EXPECT_EQ(stage.Shows(ArmPicture(0.5, 1.1, colour, colour, grey)), "") << what;
  }
}

TEST(PuppetPictures, ABoneFadesWhatItCarries) {
  Stage stage;
  json arm = Arm(-0.3, 0.8);
  arm["meshes"][0]["flags"] = 0x4;
  arm["animations"][0]["boneCurves"] = {{1, 1}, {0.2, 0.2}};
  stage.WriteModel("arm", arm);
  stage.AddPuppet("arm");
  EXPECT_EQ(stage.Shows(ArmPicture(-0.3, 0.8, kWhite, {51, 51, 51}, kBlack)), "");
}

TEST(PuppetPictures, BlendFollowsASlider) {
  Stage stage;
  stage.project["general"]["properties"]["reach"] = {{"type", "slider"}, {"value", 0.5}, {"min", 0}, {"max", 1}};
  stage.WriteModel("arm", Arm(0.6, 1.2));
  stage.AddPuppet("arm", R"({"animationlayers": [{"animation": 1, "blend": {"user": "reach", "value": 0}}]})"_json);
  const auto player = stage.Play();
  ASSERT_EQ(Difference(player->picture(1), ArmPicture(0.3, 0.6, kWhite, kWhite, kBlack)), "");
  player->preview(R"({"reach": 1})");
  EXPECT_TRUE(player->waitFor(
      [](const auto& picture) { return Difference(picture, ArmPicture(0.6, 1.2, kWhite, kWhite, kBlack)).empty(); }));
}

// The arm whirls, and its white hand would show beside the glove in any frame in which that came late.
TEST(PuppetPictures, AnAttachedLayerFollowsInTheSameFrame) {
  Stage stage;
  json arm = Arm(0, 0);
  arm["meshes"] = {Rectangles({{46, -4, 54, 4, 1}})};
  arm["animations"] = R"([{"fps": 21, "frameCount": 3, "tracks": [[],
    [[30, 0, 0, 0, 0, 0], [30, 0, 0, 0, 0, 2.1], [30, 0, 0, 0, 0, 4.2], [30, 0, 0, 0, 0, 6.28]]]}])"_json;
  stage.WriteModel("arm", arm);
  stage.AddPuppet("arm");
  stage.Add(R"({"image": "models/util/solidlayer.json", "parent": 1, "attachment": "hand", "origin": "0 0 0",
                "size": "10 10", "color": "1 0 0"})"_json);
  const auto player = stage.Play();
  std::set<std::ptrdiff_t> places;
  int uncovered = 0;
  ASSERT_TRUE(player->waitFor([&](const wallpapers::Picture& picture) {
    if (picture.width == 0) return false;
    for (std::size_t i = 0; i < picture.rgba.size(); i += 4) uncovered += picture.rgba[i + 1] != 0;
    const std::uint8_t red[] = {255, 0, 0, 255};
    places.insert(std::ranges::search(picture.rgba, red).begin() - picture.rgba.begin());
    return places.size() >= 8;
  }));
  EXPECT_EQ(uncovered, 0);
}

// Two rectangles; the right one's right edge has entries in the morphs, and the rest has none.
json Morphing(const std::string& material) {
  json model = R"({"bones": [{}, {"at": [5, 7]}],
    "morphs": [{"scale": 16, "targets": [
      {"name": "Wide", "positions": [[12, 0, 0], [12, 0, 0]], "modifier": [1, 2, 0.25, 0.75]},
      {"name": "Unused", "positions": [[16, 16, 0], [16, 16, 0]]},
      {"name": "Wider", "positions": [[-8, 0, 0], [-8, 0, 0]]}]}],
    "animations": [{"tracks": [[[0, 0, 0, 0, 0, 0, 2], [0, 0, 0, 0, 0, 0, 2]]],
                    "morphs": [[[0.5, 0.5], [], [-0.25, -0.25]]]}]})"_json;
  json mesh = Rectangles({{-20, -10, -10, 10, 0}, {0, -10, 10, 10, 0}}, material);
  for (int i = 0; i < 8; ++i) {
    mesh["positions4"].push_back(mesh["positions"][i]);
    mesh["positions4"][i].push_back(i == 5 ? 1 : i == 6 ? 2 : 0);
  }
  mesh.erase("positions");
  mesh["flags"] = 0x3000;
  model["meshes"] = {mesh};
  return model;
}

TEST(PuppetPictures, MorphsMoveVerticesByTheirDeltasBeforeTheBones) {
  for (const json& effects : {json::array(), json{{{"file", "effects/swap.json"}}}}) {
    Stage stage;
    stage.WriteModel("face", Morphing("white"));
    stage.AddPuppet("face", {{"effects", effects}});
    EXPECT_EQ(stage.Shows([](double x, double y) {
      return *Inside(x, y, {24, 38, 44, 58}) || *Inside(x, y, {64, 38, 64 + 2 * (10 + 6 + 2), 58}) ? kWhite : kBlack;
    }),
              "")
        << effects;
  }
}

TEST(PuppetPictures, AShaderHearsOfTheBonesAndRulesOfMorphs) {
  Stage stage;
  stage.WriteMaterial("rules", {{"shader", "rules"}});
  stage.Write("shaders/rules.vert", R"(
    attribute vec3 a_Position;
    uniform mat4 g_ModelViewProjectionMatrix;
    uniform float g_MorphOffsets[12];
    uniform mat4 g_MorphBoneTransform[11];
    uniform vec3 g_MorphBoneRules[11];
    varying vec3 v_Colour;
    void main() {
      gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
      v_Colour = vec3(0.0, 0.0, 0.0);
    #if MORPHING_MODIFIERS
      v_Colour = a_Position.x < -5.0 ? g_MorphBoneRules[0]
          : vec3(mul(vec4(0.0, 0.0, 0.0, 1.0), g_MorphBoneTransform[0]).xy, -g_MorphOffsets[2]) * -0.1;
    #endif
    })");
  stage.Write("shaders/rules.frag", "varying vec3 v_Colour;\nvoid main() { gl_FragColor = vec4(v_Colour, 1.0); }");
  stage.WriteModel("face", Morphing("rules"));
  stage.AddPuppet("face");
  EXPECT_EQ(stage.Shows([](double x, double y) {
    return *Inside(x, y, {44, 38, 54, 58})   ? Colour{255, 64, 191}
           : *Inside(x, y, {64, 38, 74, 58}) ? Colour{128, 179, 102}
                                             : kBlack;
  }),
            "");
}

// Three parts, each half seen and added to the others, so that a pixel's grey counts those that show there. A window
// lets a bar be seen, and the bar a post. The masks have half the resolution, so their edges are two pixels soft.
TEST(PuppetPictures, MasksHideWhatLiesOutsideThem) {
  const zadaradud::testing::PatientScripts patient;
  const std::array<double, 4> window{34, 28, 94, 68}, leftHalf{34, 28, 64, 68}, rightHalf{64, 28, 94, 68};
  const std::array<double, 4> bar{14, 56, 114, 84}, post{44, 8, 84, 92};
  const struct {
    const char* what;
    const char* masks;
    std::array<double, 4> open;
    bool nested;
    bool widened = false;  // half as wide in its file
  } cases[] = {
      {"plain", R"([{"inner": [0], "outer": [1]}])", window, false},
      {"with a picture", R"([{"inner": [0], "outer": [1], "name": "left"}])", leftHalf, false},
      {"inverted", R"([{"inner": [0], "outer": [1], "name": "left", "tag": 2}])", rightHalf, false},
      {"one inside another", R"([{"inner": [0], "outer": [1]}, {"inner": [1], "outer": [2]}])", window, true},
      {"and resized", R"([{"inner": [0], "outer": [1]}, {"inner": [1], "outer": [2]}])", window, true, true},
  };
  for (const auto& each : cases) {
    Stage stage;
    stage.WritePicture("left", "-size 30x8 xc:white xc:black +append");
    stage.WriteMaterial("glow",
                        R"({"shader": "genericimage2", "blending": "additive", "textures": ["util/white"]})"_json);
    json model = R"({"bones": [{}], "animations": [{"tracks": [[[10, 0], [10, 0]]]}]})"_json;
    model["meshes"] = {Rectangles({{-40, -20, 20, 20, 0}, {-60, 8, 40, 36, 0}, {-30, -40, 10, 44, 0}}, "glow")};
    json members{{"alpha", 0.2}};
    if (each.widened) {
      model["meshes"] = {Rectangles({{-25, -20, 5, 20, 0}, {-35, 8, 15, 36, 0}, {-20, -40, 0, 44, 0}}, "glow")};
      members["size"] = "50 84";
      members["visible"] = {
          {"value", true}, {"script", "export function update() { thisLayer.size = new Vec2(100, 84); return true; }"}};
    }
    model["meshes"][0]["masks"] = json::parse(each.masks);
    stage.WriteModel("masked", model);
    stage.AddPuppet("masked", members);
    const wallpapers::Picture picture = stage.Play()->picture(1);
    EXPECT_EQ(Difference(picture,
                         [&](double x, double y) -> std::optional<Colour> {
                           const auto open = Inside(x, y, each.open, 2), onBar = Inside(x, y, bar, 2);
                           if (!open || !onBar) return std::nullopt;
                           const bool barShows = *open && *onBar,
                                      postShows = *Inside(x, y, post) && (barShows || !each.nested);
                           const int grey = 51 * (*Inside(x, y, window) + barShows + postShows);
                           return Colour{grey, grey, grey};
                         }),
              "")
        << each.what;
    if (each.open != window) continue;
    // Half a pixel within the window's edge the mask is three quarters open.
    EXPECT_NEAR(picture.at(93, kHeight - 62)[0], 51 + 51 * 0.75, 2) << each.what;
  }
}

// Seen through a window, a bar; before both a label with a picture of its own, which effects leave alone.
TEST(PuppetPictures, MasksHideTheSameWhateverBecomesOfTheLayer) {
  const std::array<double, 4> window{34, 28, 94, 68}, label{54, 38, 74, 48};
  const json swapped = R"([{"file": "effects/swap.json"}])"_json;
  const struct {
    const char* what;
    json members, effectsAround;  // of a composition that holds it
    Colour colour = kRed, label = kWhite;
  } cases[] = {
      {"plain", json::object(), {}},
      {"with an effect", {{"effects", swapped}}, {}, kBlue},
      {"with a blend mode", {{"colorBlendMode", 6}}, {}},
      {"half seen with one", {{"colorBlendMode", 6}, {"alpha", 0.5}}, {}, {128, 0, 0}, {128, 128, 128}},
      {"in a composition", {{"parent", 90}, {"origin", "0 0 0"}}, swapped, kBlue},
      {"in one, with an effect", {{"parent", 90}, {"origin", "0 0 0"}, {"effects", swapped}}, swapped},
      {"in another skin", {{"instance", {{"textures", {"paint"}}}}}, {}, kBlue},
      {"in another skin, with an effect", {{"instance", {{"textures", {"paint"}}}}, {"effects", swapped}}, {}},
      {"in a skin of the user's", {{"instance", {{"usertextures", {"chosen"}}}}}, {}, kBlue},
      {"in the user's, with an effect", {{"instance", {{"usertextures", {"chosen"}}}}, {"effects", swapped}}, {}},
  };
  for (const auto& each : cases) {
    Stage stage;
    stage.WritePicture("skin", "-size 8x8 xc:red");
    stage.WritePicture("paint", "-size 8x8 xc:blue");
    stage.project["general"]["properties"]["chosen"] = {{"type", "scenetexture"}, {"value", "paint"}};
    stage.WriteMaterial("skin", R"({"shader": "genericimage2", "blending": "translucent", "textures": ["skin"]})"_json);
    json model = R"({"bones": [{}], "animations": [{"tracks": [[[10, 0], [10, 0]]]}]})"_json;
    model["meshes"] = {Rectangles({{-40, -20, 20, 20, 0}, {-60, 8, 40, 36, 0}}, "skin"),
                       Rectangles({{-20, -10, 0, 0, 0}}, "white")};
    model["meshes"][0]["masks"] = R"([{"inner": [0], "outer": [1]}])"_json;
    stage.WriteModel("eye", model);
    if (!each.effectsAround.is_null())
      stage.Add({{"id", 90},
                 {"image", "models/util/composelayer.json"},
                 {"size", "128 96"},
                 {"copybackground", false},
                 {"effects", each.effectsAround}});
    stage.AddPuppet("eye", each.members);
    const auto expected = [&](double x, double y) -> std::optional<Colour> {
      const auto open = Inside(x, y, window, 2), onLabel = Inside(x, y, label);
      if (!open || !onLabel) return std::nullopt;
      return *onLabel ? each.label : *open ? each.colour : kBlack;
    };
    EXPECT_EQ(stage.Shows(expected), "") << each.what;
  }
}

// An eye that shows through a window, and a closed lid over it. Faded to half over grey, none shines through another.
TEST(PuppetPictures, OverlappingPartsFadeAsOnePicture) {
  const std::array<double, 4> window{34, 28, 94, 68}, lid{54, 38, 74, 78};
  const json swapped = R"([{"file": "effects/swap.json"}])"_json, held{{"parent", 90}, {"origin", "0 0 0"}};
  const Colour halfRed{179, 51, 51}, halfBlue{51, 51, 179}, halfWhite{179, 179, 179}, grey{102, 102, 102};
  const struct {
    const char* what;
    json members;
    bool composed = false;
    Colour colour;
  } cases[] = {
      {"plain", json::object(), false, halfRed},
      {"with an effect", {{"effects", swapped}}, false, halfBlue},
      {"in a composition", held, true, halfRed},
      {"bound to a slider", {{"alpha", {{"user", "there"}, {"value", 1}}}}, false, halfRed},
      {"with an effect, bound to one",
       {{"alpha", {{"user", "there"}, {"value", 1}}}, {"effects", swapped}},
       false,
       halfBlue},
  };
  for (const auto& each : cases) {
    Stage stage;
    stage.document["general"]["clearcolor"] = "0.4 0.4 0.4";
    stage.project["general"]["properties"]["there"] = {{"type", "slider"}, {"value", 0.5}, {"min", 0}, {"max", 1}};
    stage.WritePicture("skin", "-size 8x8 xc:red");
    stage.WriteMaterial("skin", R"({"shader": "genericimage2", "blending": "translucent", "textures": ["skin"]})"_json);
    json model = R"({"bones": [{}], "animations": [{"tracks": [[[10, 0], [10, 0]]]}]})"_json;
    model["meshes"] = {Rectangles({{-40, -20, 20, 20, 0}, {-60, 8, 40, 36, 0}}, "skin"),
                       Rectangles({{-20, -10, 0, 30, 0}}, "white")};
    model["meshes"][0]["masks"] = R"([{"inner": [0], "outer": [1]}])"_json;
    stage.WriteModel("eye", model);
    if (each.composed)
      stage.Add({{"id", 90},
                 {"image", "models/util/composelayer.json"},
                 {"size", "128 96"},
                 {"copybackground", false},
                 {"effects", json::array()}});
    json members{{"alpha", 0.5}};
    members.update(each.members);
    stage.AddPuppet("eye", members);
    const auto faded = [&](Colour skin, Colour label, Colour behind) {
      return [=](double x, double y) -> std::optional<Colour> {
        const auto open = Inside(x, y, window, 2), onLid = Inside(x, y, lid);
        if (!open || !onLid) return std::nullopt;
        return *onLid ? label : *open ? skin : behind;
      };
    };
    const auto player = stage.Play();
    EXPECT_EQ(Difference(player->picture(1), faded(each.colour, halfWhite, grey)), "") << each.what;
    if (!each.members.contains("alpha")) continue;
    const Colour whole = each.colour == halfRed ? kRed : kBlue;
    for (const bool there : {true, false}) {
      player->preview(there ? R"({"there": 1})" : R"({"there": 0.5})");
      const auto expected = there ? faded(whole, kWhite, grey) : faded(each.colour, halfWhite, grey);
      EXPECT_TRUE(player->waitFor([&](const auto& picture) { return Difference(picture, expected).empty(); }))
          << each.what << there;
    }
  }
}

TEST(PuppetPictures, AnAnimatedChannelFadesItsPatchIn) {
  Stage stage;
  stage.project["general"]["properties"]["speed"] = {{"type", "slider"}, {"value", 0}, {"min", 0}, {"max", 9}};
  stage.WritePicture("skin", "-size 64x64 xc:red");
  stage.WritePicture("blush", "-size 4x4 xc:blue");
  stage.WriteMaterial("skin", R"({"shader": "genericimage2", "blending": "translucent", "textures": ["skin"]})"_json);
  stage.WriteMaterial("blush", R"({"shader": "puppettexturechannels", "blending": "translucent", "textures": ["blush"],
                                   "combos": {"BLENDROWCOUNT": 4}})"_json);
  json model = R"({"bones": [{}], "animations": [{"mode": "single", "tracks": [[[20, 0], [20, 0]]],
                                                  "channels": [[0, 0], [], [], [], [], [0.25, 1]]}]})"_json;
  // Patches lie in the picture's pixels, from its lower left; they have a channel in place of a bone.
  model["meshes"] = {Rectangles({{-16, -16, 16, 16, 0}}, "skin"),
                     Rectangles({{8, 32, 32, 56, 5}, {40, 8, 56, 24, 0}}, "blush")};
  stage.WriteModel("face", model);
  stage.AddPuppet("face", R"({"animationlayers": [{"animation": 1, "rate": {"user": "speed", "value": 1}}]})"_json);
  const auto with = [](Colour patch) {
    return [patch](double x, double y) {
      return *Inside(x, y, {72, 48, 84, 60}) ? patch : *Inside(x, y, {68, 32, 100, 64}) ? kRed : kBlack;
    };
  };
  const auto player = stage.Play();
  ASSERT_EQ(Difference(player->picture(1), with({191, 0, 64})), "");
  player->preview(R"({"speed": 9})");
  EXPECT_TRUE(player->waitFor([&](const auto& picture) { return Difference(picture, with(kBlue)).empty(); }));
}

TEST(PuppetPictures, MoreBonesThanAShaderHoldsLeaveThePuppetAtRest) {
  Stage stage;
  json arm = Arm(0.5, 1.1);
  while (arm["bones"].size() < 1024) arm["bones"].push_back(json::object());
  stage.WriteModel("arm", arm);
  stage.AddPuppet("arm");
  EXPECT_THAT(stage.Load().shaderFailures, ::testing::Contains(::testing::HasSubstr("more than 65536 bytes")));
  EXPECT_EQ(stage.Shows(ArmPicture(0, 0, kWhite, kWhite, kBlack)), "");
}

TEST(PuppetPictures, FlawsCostAtMostThePuppet) {
  Stage stage;
  const auto add = [&stage](const char* name, const json& mesh, const json& track, int x) {
    stage.WriteModel(name, {{"meshes", {mesh}}, {"bones", {json::object()}}, {"animations", {{{"tracks", {track}}}}}});
    stage.Write("models/" + std::string(name) + ".json",
                json{{"material", "materials/white.json"}, {"puppet", "models/" + std::string(name) + ".mdl"}}.dump());
    stage.AddPuppet(name, {{"origin", std::to_string(x) + " 48 0"}, {"size", "8 8"}});
  };
  const json lifted = R"([[0, 20], [0, 20]])"_json;
  add("missing", Rectangles({{-4, -4, 4, 4, 0}}), lifted, 10);
  std::filesystem::remove(stage.Path("models/missing.mdl"));
  add("unpainted", Rectangles({{-4, -4, 4, 4, 0}}, "gone"), lifted, 30);
  add("farBone", Rectangles({{-4, -4, 4, 4, 4e9}}), lifted, 50);
  add("noNumber", Rectangles({{-4, -4, 4, 4, 0}}), R"([[0, 20], [0, 20, 0, "nan"]])"_json, 70);
  add("bare", {{"positions", json::array()}}, lifted, 90);

  zadaradud::testing::LogCapture log;
  EXPECT_EQ(stage.Shows([](double x, double y) {
    const auto at = [&](double middle, double height) {
      return *Inside(x, y, {middle - 4, height - 4, middle + 4, height + 4});
    };
    return at(10, 48) || at(30, 68) || at(50, 68) || at(70, 48) ? kWhite : kBlack;
  }),
            "");
  EXPECT_THAT(log.Take(), ::testing::IsSupersetOf({"1 layer 1: the puppet 'models/missing.mdl' cannot be used",
                                                   "1 puppet mesh names no usable material ('materials/gone.json')"}));
}

}  // namespace
}  // namespace puppets
