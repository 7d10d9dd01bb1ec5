#include <gtest/gtest.h>

#include "Scene/Parse/TestWallpaper.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

// Without a runtime context, which plays cameras one after the other, the last visible one stays.
std::shared_ptr<Scene> See(const std::string& projection, const std::string& objects) {
  testing::TestWallpaper garden(ZORVANE_TESTS "/Fixtures/garden");
  garden.request.propertyValues = nullptr;
  return garden.Parse(R"({"general": {"bloom": false, "camerafade": false, "fov": 60, "orthogonalprojection": )" +
                      projection + R"(}, "objects": [)" + objects + "]}");
}

TEST(LoadCameraEntry, ACameraLooksIntoTheScene) {
  const auto scene = See("null", R"({"id": 1, "camera": "default", "fov": 70, "origin": "1 2 3"},
      {"id": 2, "camera": "side", "origin": "4 5 6"}, {"id": 3, "camera": "default", "visible": false})");
  EXPECT_EQ(scene->mainCamera, scene->cameras.at("global_perspective").get()) << "whatever the objects call theirs";
  EXPECT_EQ(scene->mainCamera->projection.fov, 60);
  EXPECT_EQ(scene->mainCamera->GetPosition(), (Vector3d{4, 5, 6}));
}

TEST(LoadCameraEntry, AFlatSceneIsSeenAroundTheCamera) {
  const auto scene =
      See(R"({"width": 800, "height": 600})", R"({"id": 1, "camera": "default", "zoom": 2, "origin": "100 50 0"})");
  const SceneCamera& camera = *scene->mainCamera;
  EXPECT_EQ(camera.Node()->Translate(), (Vector3f{500, 350, 0}));
  EXPECT_EQ(camera.projection.zoom, 2);
}

}  // namespace
}  // namespace zadaradud
