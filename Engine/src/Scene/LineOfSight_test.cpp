#include "Scene/LineOfSight.h"

#include <gtest/gtest.h>

#include <memory>

#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

TEST(LineOfSight, MeetsATiltedThingWhereTheCameraShowsIt) {
  const Vector2d place{1.5, -0.75};  // on the thing
  const auto thing = [](float z) { return SceneNode::LocalTransOf({1, -2, z}, {2, 3, 1}, {0.6f, -0.4f, 0.2f}); };
  const Vector4d world = thing(5) * Vector4d{place.x(), place.y(), 0, 1};
  for (const bool perspective : {false, true}) {
    SceneCamera camera;
    camera.projection = {.perspective = perspective, .width = 30, .height = 20};
    camera.AttatchNode(std::make_shared<SceneNode>("", Vector3f{3, 2, 40}, Vector3f{1, 1, 1}, Vector3f{0, 0.1f, 0.4f}));
    const Vector4d shown = camera.GetViewProjectionMatrix() * world;
    const auto line = LookThrough(camera, {shown.x() / shown.w(), shown.y() / shown.w()});
    ASSERT_TRUE(line);
    const auto met = MeetPlane(*line, thing(5));
    ASSERT_TRUE(met) << perspective;
    EXPECT_TRUE(linalg::IsApprox(*met, place, 1e-7));

    EXPECT_FALSE(MeetPlane(*line, thing(100))) << "behind the camera";
    EXPECT_FALSE(MeetPlane(*line, Matrix4d{})) << "nothing to meet";
    camera.SetViewProjectionOverride(Matrix4d{});
    EXPECT_FALSE(LookThrough(camera, {})) << "it shows nothing";
  }
}

}  // namespace
}  // namespace zadaradud
