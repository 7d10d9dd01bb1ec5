// Animations, as they blend, end and carry their layer.
#include <gmock/gmock.h>

#include <numbers>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Layers/LayerPuppet.h"
#include "Scene/Parse/Models/MorphImages.h"
#include "Scene/Parse/Models/WPMdlParser.h"
#include "Tests/Puppets/Stage.h"

namespace puppets {
namespace {

using ::testing::ElementsAre;
using Kind = WPPuppetLayer::CompositionKind;

json Puppet(const char* members) {
  json model = R"({"bones": [{}]})"_json;
  model["meshes"] = {Rectangles({{0, 0, 1, 1, 0}})};
  model.update(json::parse(members));
  return model;
}

TEST(Poses, AgreeWithAnIndependentCalculation) {
  Stage stage;
  stage.WriteModel("many", Puppet("{}"));
  const json expected = json::parse(RunFixture("expect_poses.py '" + stage.Path("models/many.mdl") + "'"));
  stage.AddPuppet("many", {{"animationlayers", expected["animationlayers"]}});
  stage.Load();
  const Vector4f point{expected["point"][0], expected["point"][1], expected["point"][2], 1};
  ASSERT_EQ(expected["frames"].size(), 1000u);
  for (const std::vector<float> frame : expected["frames"]) {
    const std::span<const Matrix4f> bones = stage.Puppet("many").lastFrame();
    ASSERT_EQ(bones.size(), 30u);
    for (std::size_t i = 0; i < frame.size(); ++i)
      ASSERT_NEAR((bones[i / 3] * point)[i % 3], frame[i], 1e-3) << "bone " << i / 3 << " at " << stage.scene->runTime;
    stage.Advance(expected["step"]);
  }
}

TEST(Poses, AnimationsEndWhereTheyWrapOrTurnWhicheverWayTheyPlay) {
  Stage stage;
  stage.WriteModel("clock", Puppet(R"({"animations": [{"mode": "loop"}, {"mode": "mirror"}, {"mode": "single"}]})"));
  const struct {
    WPPuppetLayer::AnimationLayer layer;
    bool once;
    std::vector<int> ends;  // in tenths of a second
  } cases[] = {
      {{.animation = 1, .time = 0.05}, false, {10, 20}}, {{.animation = 1, .rate = -1, .time = 0.45}, false, {5, 15}},
      {{.animation = 1, .time = 0.05}, true, {10}},      {{.animation = 2, .time = 0.05}, false, {10, 20}},
      {{.animation = 3, .time = 0.05}, false, {10}},     {{.animation = 3, .rate = -1, .time = 0.45}, false, {}}};
  for (const auto& [layer, once, expected] : cases) {
    WPPuppetLayer puppet = stage.ReadPuppet("clock");
    puppet.prepared({});
    puppet.createLayer(layer, {}, once);
    std::vector<int> ends;
    for (int tenth = 0; tenth < 24; ++tenth) {
      puppet.genFrame(tenth / 10.0);
      for (const auto& finished : puppet.takeFinishedLayers()) ends.push_back(finished.removed == once ? tenth : -1);
      puppet.removeEndedLayers();
    }
    EXPECT_EQ(ends, expected) << layer.animation << " at the rate " << layer.rate;
    EXPECT_EQ(puppet.layerCount(), once ? 0u : 1u);
  }
}

TEST(Poses, ALoopFadesInOnceAndNeverOut) {
  Stage stage;
  stage.WriteModel("lift", Puppet(R"({"animations": [{"tracks": [[[8], [8]]]}]})"));
  WPPuppetLayer puppet = stage.ReadPuppet("lift");
  puppet.prepared({{{.animation = 1, .blendIn = true, .blendOut = true, .blendTime = 9}}});
  std::vector<float> places;
  for (const double time : {0.0, 0.25, 0.125, 0.5, 0.875, 1.125}) places.push_back(puppet.genFrame(time)[0](0, 3));
  EXPECT_THAT(places, ElementsAre(0, 4, 4, 8, 8, 8));  // the fade takes half the loop at most, and time never goes back
}

TEST(Poses, LayersBlendShapesAndBoneAlphaByTheirKind) {
  Stage stage;
  json model = Puppet(R"({"morphs": [{"targets": [{"positions": [[0, 0, 0]]}]}],
    "animations": [{"morphs": [[[0.3, 0.3]]], "boneCurves": [[0.2, 0.2]]}, {"morphs": [[[0.5, 0.5]]]}]})");
  model["meshes"][0]["flags"] = 0x4;
  stage.WriteModel("face", model);
  for (const auto& [kind, weight] : {std::pair(Kind::Image, 0.5f), {Kind::Model, 0.8f}}) {
    WPPuppetLayer puppet = stage.ReadPuppet("face", kind);
    puppet.prepared({{{.animation = 1, .additive = true}, {.animation = 2, .additive = true}}});
    puppet.genFrame(0);
    EXPECT_FLOAT_EQ(puppet.blendShapeWeight(0).value(), weight);

    puppet.prepared({});
    for (const float alpha : {0.6f, 0.2f, 0.2f}) {
      puppet.createLayer({.animation = 1, .blend = 0.5}, {}, false);
      puppet.genFrame(0);
      EXPECT_NEAR(puppet.boneAlpha()[0], alpha, 1e-6);
    }
  }
}

TEST(Poses, ShadersGetTheFirstElevenShapesStrongestFirst) {
  Stage stage;
  json model = Puppet("{}");
  model["morphs"] = {{{"scale", 3}, {"targets", std::vector(14, R"({"positions": [[0, 0, 0], [0, 0, 0]]})"_json)}}};
  stage.WriteModel("face", model);
  WPPuppetLayer puppet = stage.ReadPuppet("face");
  for (int shape = 0; shape < 14; ++shape) puppet.setBlendShapeWeight(shape, shape == 1 ? 1e-8f : 1 + shape % 3);
  const PuppetMorphUniforms& uniforms = *puppet.morphUniforms(0);
  EXPECT_THAT(uniforms.morphOffsets.values(), ElementsAre(11, 4, 10, 16, 22, 8, 14, 20, 0, 6, 12, 18));
  EXPECT_THAT(uniforms.morphWeights.values(), ElementsAre(3, 3, 3, 3, 3, 2, 2, 2, 1, 1, 1, 1));
}

TEST(Poses, TheTopmostHitBoxOnALineIsNamed) {
  Stage stage;
  stage.WriteModel("boxes", Puppet(R"({"bones": [{"name": "body", "hitBoxSize": [10, 10, 1]},
    {"parent": 0, "hitBoxSize": [4, 2, 1]}], "animations": [{"tracks": [[], [[10, 0, 0, 0, 0, 1.5708], [0]]]}]})"));
  WPPuppetLayer puppet = stage.ReadPuppet("boxes");
  const auto at = [&](double x, double y) {
    return puppet.hitBoxName(linalg::Translation({100, 0, 0}), {100 + x, y, 50}, {0, 0, 1}).value_or("none");
  };
  EXPECT_EQ(at(0, 0), "none");  // before the first frame
  puppet.genFrame(0);
  EXPECT_THAT((std::array{at(0, 0), at(9, 3), at(11, 3), at(13, 0)}), ElementsAre("body", "1", "1", "none"));
}

struct Walk {
  Stage stage;

  // The root goes through the frames of the track in a second, from the layer's place at the scene's origin.
  // It may stand below another layer.
  Walk(const json& track, int axes, const char* mode, double rate, const json& parent = {}) {
    json model{{"meshes", {Rectangles({{0, 0, 1, 1, 0}}, "solid")}}, {"bones", {json::object()}}};
    const json cycle{{"mode", mode}, {"fps", track.size() - 1}, {"frameCount", track.size() - 1}};
    model["animations"] = {cycle, cycle};
    model["animations"][0]["tracks"] = {track};
    model["animations"][1].update({{"flags", axes}, {"clip", {0, 0, track.size() - 1, 0, 0}}});
    stage.WriteModel("walker", model);
    stage.AddModel("walker", {{"origin", "0 0 0"},
                              {"scale", "2 2 2"},
                              {"rootmotion", true},
                              {"animationlayers", {{{"animation", 2}, {"rate", rate}}}},
                              {"parent", parent.is_null() ? 0 : 2}});
    if (!parent.is_null()) stage.Add(parent);
    stage.Load();
  }

  Matrix4d Layer() { return stage.scene->runtime->layers->NodeTransformMatrix(stage.LayerName("walker")); }
  Vector3d Root() { return PositionOf(stage.Puppet("walker").modelBones()[0]); }
};

TEST(RootMotion, CarriesTheLayerWithoutAJumpAtTheLoop) {
  const json stride = R"([[1, 0], [6, 3], [11, 0]])"_json;
  const auto there = [](double t) { return t; };
  const auto andBack = [](double t) { return 1 - std::abs(std::fmod(t, 2) - 1); };
  const struct {
    const char* mode;
    double rate;
    double (*strides)(double);
  } cases[] = {{"loop", 1, there}, {"loop", -1, there}, {"mirror", 1, andBack}};
  for (const auto& [mode, rate, strides] : cases) {
    Walk walk(stride, 0x800, mode, rate);
    for (int frame = 1; frame <= 60; ++frame) {
      walk.stage.Advance(0.07);
      const double gone = strides(rate * 0.07 * frame);
      ASSERT_LT(Norm(PositionOf(walk.Layer()) - Vector3d{2 * 10 * gone, 0, 0}), 1e-3) << mode << rate << " " << frame;
      // The root stays over its first place, and still bobs.
      ASSERT_LT(Norm(walk.Root() - Vector3d{1, 6 * std::abs(gone - std::round(gone)), 0}), 1e-4);
    }
  }
}

TEST(RootMotion, GoesAsFarAsTheLegsBelowAScaledAndTurnedParent) {
  Walk walk(
      R"([[0], [10]])"_json, 0x800, "loop", 1,
      {{"image", "models/util/solidlayer.json"}, {"origin", "0 0 0"}, {"scale", "3 3 1"}, {"angles", "0 0 1.5707963"}});
  walk.stage.Advance(0.5);
  EXPECT_LT(Norm(PositionOf(walk.Layer()) - Vector3d{0, 3 * 2 * 5, 0}), 1e-3);
}

TEST(RootMotion, AClipThatIsStartedAgainGoesOnFromWhereItEnded) {
  Walk walk(R"([[0], [10]])"_json, 0x800, "single", 1);
  walk.stage.Advance(0.3, 5);
  walk.stage.Puppet("walker").play(0);
  walk.stage.Advance(0.3);
  EXPECT_NEAR(walk.Layer()(0, 3), 2 * 13, 1e-4);
}

TEST(RootMotion, ALayerThatWasCoveredDoesNotMakeUpForIt) {
  Walk walk(R"([[0], [10]])"_json, 0x800, "loop", 1);
  WPPuppetLayer puppet = walk.stage.Puppet("walker");
  puppet.createLayer({.animation = 1}, {}, false);
  walk.stage.Advance(0.1, 6);
  puppet.destroyLayer(1);
  walk.stage.Advance(0.1);
  EXPECT_NEAR(walk.Layer()(0, 3), 2 * 1, 1e-4);
}

TEST(RootMotion, AQuarterCircleForEachLoopGoesRound) {
  constexpr double kRadius = 20, kQuarter = std::numbers::pi / 2;
  json arc;
  for (int i = 0; i <= 50; ++i) {
    const double angle = kQuarter * i / 50;
    arc.push_back({kRadius * (1 - std::cos(angle)), 0, kRadius * std::sin(angle), 0, angle});
  }
  Walk walk(arc, 0x800 | 0x2000 | 0x8000, "loop", 1);
  for (int frame = 1; frame <= 600; ++frame) {
    walk.stage.Advance(0.007);
    const double angle = kQuarter * 0.007 * frame;
    const Vector3d onCircle = Vector3d{1 - std::cos(angle), 0, std::sin(angle)} * (2 * kRadius);
    ASSERT_LT(Norm(PositionOf(walk.Layer()) - onCircle), 1.5)
        << frame;  // each step is taken with the heading before it
    ASSERT_LT(Norm(AxisOf(walk.Layer(), 2) - Vector3d{std::sin(angle), 0, std::cos(angle)} * 2), 1e-3) << frame;
    ASSERT_LT(Norm(walk.stage.Puppet("walker").modelBones()[0] - Matrix4f::Identity()), 1e-3) << frame;
  }
}

// The file has everything that one can have. Whatever is left of it, or a wrong byte makes of it, poses finitely.
TEST(DamagedModels, AreRefusedOrPosed) {
  Stage stage;
  stage.Write("models/tube.mdl", "");
  RunFixture("write_mdl.py '" + stage.Path("models/tube.mdl") + "'");
  const std::string tube = zadaradud::testing::ReadFile(stage.Path("models/tube.mdl"));
  stage.WriteModel("rig", Puppet(R"({"bones": [{}, {"parent": 0, "at": [9], "flags": 2, "settings": {"ikce": true}},
      {"parent": 1, "at": [9], "flags": 2}, {"parent": 0, "at": [0, 9], "flags": 2, "settings": {"ik": true, "ikfe": true}},
      {"parent": 2, "settings": {"se": true, "r": true, "t": true, "tp": "1 0 0"}}],
    "targets": [{"bone": 2, "at": [9, 9]}], "links": [[2, 0, 4, 65536], [4, 1, 1, 0]],
    "chains": [{"targets": [0], "links": [{"path": [0, 1, 2], "flags": 1}, {"path": [0, 3], "flags": 4}]}],
    "animations": [{"tracks": [[[0], [4]]], "linkCurves": [[1, 0], [0, 1]]}, {"flags": 34816, "clip": [0, 0, 1, 1, 0]}]})"));
  const std::string rig = zadaradud::testing::ReadFile(stage.Path("models/rig.mdl"));

  const zadaradud::testing::LogCapture quiet;
  int posed = 0;
  const auto play = [&](const std::string& bytes) {
    stage.Write("models/damaged.mdl", bytes);
    WPMdl model;
    if (!WPMdlParser::Parse("models/damaged.mdl", stage.wallpaper.vfs, model) || !model.puppet) return true;
    for (const bool imageMode : {false, true}) BuildPuppetMorphImage(model, 0, imageMode, "morphs");
    ModelCollisionBoxes(model);
    WPPuppetLayer puppet(model.puppet, Kind::Image);
    puppet.prepared({{{.animation = 1}, {.animation = 2, .blend = 0.5}}});
    puppet.setRootMotion(true);
    for (const double time : {0.0, 0.04, 0.7}) puppet.genFrame(time);
    puppet.morphUniforms(0);
    ++posed;
    return std::ranges::all_of(puppet.lastFrame(), [](const Matrix4f& bone) { return AllFinite(bone); });
  };
  for (std::size_t size = 0; size < tube.size(); ++size) ASSERT_TRUE(play(tube.substr(0, size))) << size;
  for (std::size_t at = rig.find("MDLS"); at < rig.size(); ++at) {
    std::string wrong = rig;
    wrong[at] = at % 2 ? '\xFF' : '\x7F';
    wrong[at - 1] = at % 3 ? wrong[at - 1] : '\xFF';
    ASSERT_TRUE(play(wrong)) << at;
  }
  EXPECT_GT(posed, 2000);
}

}  // namespace
}  // namespace puppets
