// Bones that reach, hang and swing.
#include <gmock/gmock.h>

#include <numbers>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Models/ParseBoneSimulation.h"
#include "Scene/Puppet/PoseMath.h"
#include "Tests/Puppets/Stage.h"

namespace puppets {
namespace {

constexpr double kFrame = 1 / 60.0;

struct Rig : Stage {
  explicit Rig(json model, const json& general = json::object()) {
    model["meshes"] = {Rectangles({{0, 0, 1, 1, 0}})};
    document["general"].update(general);
    WriteModel("rig", model);
    AddPuppet("rig");
    Load();
  }

  Matrix4f Bone(int index) const { return Puppet("rig").modelBones()[index]; }
  Vector3d At(int bone) const { return PositionOf(Bone(bone)); }
  double Angle(int bone) const { return std::atan2(Bone(bone)(1, 0), Bone(bone)(0, 0)); }
  void MoveLayer(const Vector3f& to) { scene->runtime->layers->SetNodeTranslate(LayerName("rig"), to); }
};

// A body, and on it a shoulder, an elbow 30 units on and a hand 20 further. The elbow is a little bent at rest.
json Arm(const json& target, const json& pole = nullptr) {
  json arm = R"({"bones": [{}, {"parent": 0, "flags": 2}, {"parent": 1, "flags": 2, "at": [29.85, 2.9962]},
                           {"parent": 2, "flags": 2, "at": [20, 0]}],
                 "chains": [{"targets": [0], "links": [{"path": [1, 2, 3], "flags": 1}]}]})"_json;
  arm["targets"] = {{{"bone", 3}, {"at", target}, {"angle", 0.4}}};
  if (!pole.is_null()) arm["targets"].push_back({{"bone", 3}, {"flags", 1}, {"at", pole}});
  return arm;
}

double Direction(const Vector3d& v) { return std::atan2(v.y(), v.x()); }

TEST(InverseKinematics, AnArmNearsItsTargetAsFarAsTenRoundsBringIt) {
  // The last but one lies so near the arm's full length that ten rounds are too few, and the last one beyond it.
  for (const Vector3d target :
       {Vector3d{20, 25, 0}, {-10, -20, 0}, {30, 20, 15}, {11, 1, 0}, {0, 49.5, 0}, {60, -80, 0}}) {
    Vector3d elbow{29.85, 2.9962, 0}, hand;
    for (int round = 0; round < 10 && (round == 0 || SquaredNorm(hand - target) > 0.1); ++round) {
      elbow = Norm(target) < 50 ? target + Normalized(elbow - target) * 20 : target;
      elbow = Normalized(elbow) * 30;
      hand = elbow + Normalized(target - elbow) * 20;
    }
    const Rig rig(Arm(target.data));
    EXPECT_LT(Norm(rig.At(1)) + Norm(rig.At(2) - elbow) + Norm(rig.At(3) - hand), 0.01) << json(target.data);
    // The skin goes with the joints, and the hand is turned like its target.
    const std::span<const Matrix4f> skin = rig.Puppet("rig").lastFrame();
    EXPECT_LT(Norm(Transformed(Widened(skin[1]), {29.85, 2.9962, 0}) - elbow), 0.01);
    EXPECT_LT(Norm(Transformed(Widened(skin[2]), {49.85, 2.9962, 0}) - hand), 0.01);
    EXPECT_NEAR(rig.Angle(3), 0.4, 1e-5);
  }
}

TEST(InverseKinematics, FollowsAnAnimatedTargetAndBendsTowardsItsPole) {
  for (const double side : {-1, 1}) {
    json arm = Arm({45, 0}, {20, 40 * side});
    arm["animations"] = R"([{"mode": "single", "targetTracks": [[[45, 0], [30, 0]]]}])"_json;
    Rig rig(arm);
    rig.Advance(0.1, 12);
    EXPECT_LT(Norm(rig.At(3) - Vector3d{30, 0, 0}), 0.32);
    EXPECT_GT(rig.At(2).y() * side, 15);
  }
}

TEST(InverseKinematics, KeepsAngleLimitsAndItsSmallestReach) {
  json arm = Arm({15, 5});
  arm["bones"][2]["settings"] = {{"ikce", true}, {"ikrminl", -0.2}, {"ikrmaxl", 0.7}};
  const Rig limited(arm);
  const double bend = Direction(limited.At(3) - limited.At(2)) - Direction(limited.At(2));
  EXPECT_NEAR(bend, 0.7, 1e-4);

  arm = Arm({6, 8});
  arm["chains"][0]["links"][0]["minReach"] = 35;
  arm["bones"][3]["settings"] = {{"ik", true}, {"ikr", true}, {"ikrd", 10}};
  const Rig keptAway(arm);
  EXPECT_LT(Norm(keptAway.At(3) - Vector3d{21, 28, 0}), 0.1);
  EXPECT_NEAR(keptAway.Angle(3), Direction({-6, -8, 0}), 0.01);  // it points at what it can't reach
}

TEST(InverseKinematics, LinksDrawBonesAndTargetsToOtherBones) {
  const struct {
    int flags;
    Vector3d hand;
    double angle;
  } cases[] = {{0, {15, 17, 0}, 0.2}, {1, {15, 17, 0}, 0.4}, {2, {20, 17, 0}, 0.4}, {0x10000, {20, 17, 0}, 0.2}};
  for (const auto& [flags, hand, angle] : cases) {
    json arm = Arm({20, 24});
    arm["bones"].push_back({{"at", {10, 10}}});
    arm["bones"].push_back({{"at", {50, 10}}, {"angle", 1}});
    arm["links"] = {{3, 0, 4, flags, 0, 1}, {5, 1, 4, 0}};
    arm["animations"] = R"([{"linkCurves": [[0.5, 0.5], [0.25, 0.25]]}])"_json;
    Rig rig(arm);
    rig.Advance(kFrame, 3);
    EXPECT_LT(Norm(rig.At(3) - hand), 0.32) << flags;
    EXPECT_NEAR(rig.Angle(3), angle, 1e-5) << flags;
    EXPECT_LT(Norm(rig.At(5) - Vector3d{40, 10, 0}), 1e-4);
    EXPECT_NEAR(rig.Angle(5), 0.75, 1e-5);
  }
}

// Four pieces of ten units, which stick out to the right at rest.
json Rope() {
  json rope = R"({"bones": [{}], "chains": [{"links": [{"path": [0, 1, 2, 3, 4], "flags": 4}]}]})"_json;
  for (int i = 0; i < 4; ++i) rope["bones"].push_back({{"parent", i}, {"flags", 2}, {"at", {10, 0}}});
  rope["bones"][4]["settings"] = {{"ik", true}, {"ikfe", true}, {"ge", true}, {"m", 300}, {"tf", 25}};
  return rope;
}

TEST(Ropes, HangDownAndSettle) {
  Rig rig(Rope());
  EXPECT_LT(Norm(rig.At(4) - Vector3d{40, 0, 0}), 1e-4);
  rig.Advance(kFrame, 900);
  for (int frame = 0; frame < 60; ++frame, rig.Advance(kFrame))
    ASSERT_LT(Norm(rig.At(4) - Vector3d{0, -40, 0}), 1) << json(rig.At(4).data);
  EXPECT_NEAR(rig.Angle(2), -std::numbers::pi / 2, 0.03);

  rig.MoveLayer({74, 48, 0});
  rig.Advance(kFrame);
  EXPECT_LT(rig.At(4).x(), -5);  // it trails behind
}

TEST(Ropes, StayOnTheirBoneHoweverLongAFrameTakes) {
  json rope = Rope();
  rope["bones"].push_back({{"parent", 0}, {"flags", 2}, {"at", {-10, 0}}, {"settings", rope["bones"][4]["settings"]}});
  rope["chains"][0]["links"].push_back({{"path", {0, 5}}, {"flags", 4}});
  Rig rig(rope);
  EXPECT_LT(Norm(rig.At(5) - Vector3d{-10, 0, 0}), 1e-4);  // the second rope on a bone starts at rest too
  rig.Advance(0.25, 20);
  EXPECT_LT(Norm(rig.At(0)), 1e-4);
  EXPECT_NEAR(Norm(rig.At(5)), 10, 0.01);
}

TEST(Ropes, SwingInTheWind) {
  Rig rig(Rope(), {{"windenabled", true}, {"winddirection", "-1 0 0"}, {"windstrength", 400}});
  rig.Advance(kFrame, 300);
  double left = 40, right = -40;
  for (int frame = 0; frame < 900; ++frame, rig.Advance(kFrame)) {
    left = std::min(left, rig.At(4).x());
    right = std::max(right, rig.At(4).x());
  }
  EXPECT_LT(left, -10);
  EXPECT_GT(right, left + 8);
  EXPECT_LT(right, -left / 2);
}

json Spring(const char* settings) {
  return {{"bones", {json::object(), {{"parent", 0}, {"settings", json::parse(settings)}}}}};
}

TEST(SpringBones, LagBehindTheirLayerAndReturn) {
  Rig rig(Spring(R"({"se": true, "t": true, "ts": 100, "tf": 6})"));
  rig.MoveLayer({74, 48, 0});
  double offset = -10, speed = 0;
  for (int frame = 0; frame < 240; ++frame) {
    rig.Advance(kFrame);
    rig.Puppet("rig").invalidatePose();  // asking again for the same time takes no second step
    rig.Puppet("rig").genFrame(rig.scene->runTime);
    speed -= offset * 100 * kFrame;
    offset += speed * kFrame;
    speed *= 1 - 6 * kFrame;
    ASSERT_NEAR(rig.At(1).x(), offset, 1e-3) << frame;
  }
  EXPECT_LT(Norm(rig.At(1)), 0.01);
}

TEST(SpringBones, TurnWithinTheirLimits) {
  const struct {
    const char* more;
    double least, most;  // of the furthest angle
  } cases[] = {{"{}", 0.1, 1},
               {R"({"la": true, "lamin": "0 0 -0.05", "lamax": "0 0 0.02"})", 0.0499, 0.0501},
               {R"({"lt": true, "ltmax": 0.1})", 0.001, 0.05},
               {R"({"rax": true, "ray": true, "raz": false})", 0, 0}};
  for (const auto& [more, least, most] : cases) {
    json model = Spring(R"({"se": true, "r": true, "tp": "20 0 0", "rs": 200, "rf": 8})");
    model["bones"][1]["settings"].update(json::parse(more));
    Rig rig(model);
    rig.MoveLayer({64, 58, 0});
    double furthest = 0;
    for (int frame = 0; frame < 600; ++frame, rig.Advance(kFrame)) furthest = std::max(furthest, -rig.Angle(1));
    EXPECT_GE(furthest, least) << more;
    EXPECT_LE(furthest, most) << more;
    EXPECT_NEAR(rig.Angle(1), 0, 1e-3) << more;
  }
}

TEST(SpringBones, FreeOnesSagAndArePushed) {
  Rig rig(Spring(R"({"re": true, "r": true, "tp": "20 0 0", "rf": 8, "ge": true, "gd": "0 -1 0", "m": 5})"));
  rig.Advance(kFrame, 900);
  EXPECT_NEAR(rig.Angle(1), -std::numbers::pi / 2, 0.2);

  Rig slider(Spring(R"({"re": true, "t": true, "tm": 7, "tax": true, "tay": false, "taz": true})"));
  PuppetLayers& puppets = *slider.scene->runtime->puppets;
  EXPECT_FALSE(puppets.ApplyPuppetBoneImpulse(slider.LayerName("rig"), 0, {60, 60, 0}, {}));
  EXPECT_TRUE(puppets.ApplyPuppetBoneImpulse(slider.LayerName("rig"), 1, {60, 60, 0}, {}));
  slider.Advance(kFrame, 3);
  EXPECT_LT(Norm(slider.At(1) - Vector3d{3, 0, 0}), 1e-4);
  slider.Advance(kFrame, 30);
  EXPECT_LT(Norm(slider.At(1) - Vector3d{7, 0, 0}), 1e-4);
}

TEST(BoneSettings, AreReadOnlyWhereTheyCount) {
  BoneSimulation bone;
  for (const char* text : {"", "[]", "{}", "no JSON", R"({"r": true, "m": 3})", R"({"se": 1, "r": true})"}) {
    EXPECT_FALSE(ParseBoneSimulation(text, bone)) << text;
    EXPECT_EQ(bone.flags + bone.mass, 1000) << text;
  }
  ASSERT_TRUE(ParseBoneSimulation(R"({"se": true, "r": true, "ri": 150, "gd": "0   -2", "tp": [1, 2, 3], "tf": 50,
                                      "rax": false, "ikfe": true, "lamin": "1 1 1"})",
                                  bone));
  EXPECT_EQ(bone.flags, BoneSimulation::SpringMode | BoneSimulation::Turns);
  EXPECT_EQ(bone.gravityDirection, (Vector3f{0, -2, 0}));
  EXPECT_THAT((std::array{bone.rotationInertia, bone.translationDamping, Norm(bone.tipPoint), Norm(bone.angleMin)}),
              ::testing::ElementsAre(-0.5, 50, 0, 0));
  ASSERT_TRUE(ParseBoneSimulation(R"({"ik": true, "tf": 50, "ikd": 0, "ikr": true, "ikrd": 0.5})", bone));
  EXPECT_THAT((std::array<float, 3>{bone.translationDamping, float(bone.ikDepth), bone.ikAimDistance}),
              ::testing::ElementsAre(0.25, 1, 1));
}

}  // namespace
}  // namespace puppets
