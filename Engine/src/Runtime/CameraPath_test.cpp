#include "Runtime/CameraPath.h"

#include <gtest/gtest.h>

#include <cmath>
#include <nlohmann/json.hpp>

#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using nlohmann::json;

json Lanes(float x, float y, float z) {
  const auto lane = [](float value) { return json::array({{{"frame", 0}, {"value", value}}}); };
  return {{"c0", lane(x)}, {"c1", lane(y)}, {"c2", lane(z)}};
}

json Path(float length) {
  return {{"options", {{"fps", 10}, {"length", length}}},
          {"eye", Lanes(0, 0, 10)},
          {"center", Lanes(0, 0, 0)},
          {"up", Lanes(0, 1, 0)}};
}

std::vector<CameraPath> Paths(std::initializer_list<json> paths) { return ParseCameraPaths({{"paths", paths}}); }

json With(json path, const char* pointer, json value) {
  path[json::json_pointer(pointer)] = std::move(value);
  return path;
}

TEST(CameraPath, WhatIsHiddenOrIncompleteIsLeftOut) {
  EXPECT_EQ(Paths({Path(30)}).at(0).duration, 3);
  EXPECT_TRUE(Paths({With(Path(30), "/visible", false), With(Path(30), "/visible", 1), Path(0),
                     With(Path(30), "/options/fps", "30"), With(Path(30), "/up", nullptr), With(Path(30), "/eye/c2", 1),
                     json(3)})
                  .empty());
  EXPECT_TRUE(ParseCameraPaths(json::array()).empty());
}

TEST(CameraPath, OnePathFollowsTheOtherWhateverTheStep) {
  CameraPathPlayback inOrder(Paths({Path(30), Path(30)}), "");
  inOrder.Advance(4);
  inOrder.Advance(-1);
  inOrder.Advance(NAN);
  EXPECT_EQ(inOrder.Index(), 1u);
  EXPECT_DOUBLE_EQ(inOrder.Time(), 1);

  CameraPathPlayback looping(Paths({With(Path(30), "/options/mode", "loop"), Path(30)}), "");
  looping.Advance(7.5);
  EXPECT_EQ(looping.Index(), 0u);
  EXPECT_DOUBLE_EQ(looping.Time(), 1.5);

  CameraPathPlayback tiny(Paths({Path(0.01f), Path(0.01f)}), "");
  tiny.Advance(1e6);
  EXPECT_LT(tiny.Time(), 0.001);

  CameraPathPlayback random(Paths({Path(10), Path(10), Path(10)}), "random");
  for (int i = 0; i < 50; ++i) {
    const std::size_t before = random.Index();
    random.Advance(1);
    ASSERT_NE(random.Index(), before);
  }
}

TEST(CameraPath, TheCameraLooksAtTheCentre) {
  SceneNode node("", {}, {1, 1, 1}, {1, 1, 1});
  SceneCamera camera;
  const auto apply = [&](const json& path) { CameraPathPlayback(Paths({path}), "").Apply(node, camera); };
  apply(With(Path(10), "/fov", json::array({{{"frame", 0}, {"value", 60}}})));
  EXPECT_EQ(node.Translate(), (Vector3f{0, 0, 10}));
  EXPECT_LT(linalg::Norm(node.Rotation()), 1e-6f);
  EXPECT_EQ(camera.projection.fov, 60);

  apply(With(Path(10), "/eye", Lanes(3, 0, 0)));
  const Vector4d ahead = SceneNode::LocalTransOf(node.Translate(), {1, 1, 1}, node.Rotation()) * Vector4d{0, 0, -3, 1};
  EXPECT_LT(std::abs(ahead.x()) + std::abs(ahead.y()) + std::abs(ahead.z()), 1e-5);

  // Along its up direction there is no view.
  apply(With(Path(10), "/eye", Lanes(0, 10, 0)));
  EXPECT_EQ(node.Translate(), (Vector3f{3, 0, 0}));
}

}  // namespace
}  // namespace zadaradud
