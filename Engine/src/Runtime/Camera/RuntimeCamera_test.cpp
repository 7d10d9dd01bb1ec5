#include "Runtime/Camera/RuntimeCamera.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Camera/GlobalCameraPath.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneMesh.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

struct RuntimeCameraTest : ::testing::Test {
  RuntimeCameraTest() {
    context.AttachScene(&scene);
    for (const auto& [name, camera] : {std::pair{"global", global}, {"global_perspective", perspective}}) {
      scene.cameras[name] = camera;
      camera->AttatchNode(std::make_shared<SceneNode>());
    }
    perspective->projection.perspective = true;
    scene.mainCamera = global.get();
  }
  // A flight from the canvas's centre to 100 units beside it.
  void Fly() {
    GlobalCameraPath path{10, {{0, {}}, {10, {}}}};
    path.keys[1].pose = {{100, 0, 0}, {100, 0, -1}, {0, 1, 0}, 3};
    camera.RegisterGlobalCameraPaths(global.get(), global->Node(),
                                     std::make_unique<GlobalCameraPlayback>(std::vector{path}));
  }
  float Beside() const { return global->Node()->Translate().x() - 960; }

  Scene scene;
  SceneRuntimeContext context{{}};
  RuntimeCamera& camera = *context.runtimeCamera;
  std::shared_ptr<SceneCamera> global = std::make_shared<SceneCamera>();
  std::shared_ptr<SceneCamera> perspective = std::make_shared<SceneCamera>();
};

TEST_F(RuntimeCameraTest, ScriptsMoveTheCameraPartByPart) {
  const StaticCameraTransforms wanted{7, 8, 1, 7, 8, 0, 0, 1, 0, 2};
  EXPECT_TRUE(camera.SetStaticCameraTransforms(wanted, RuntimeCamera::kEye));
  EXPECT_EQ(global->Node()->Translate(), (Vector3f{}));  // not before the first frame
  context.Tick(0.1);

  StaticCameraTransforms unusable = wanted;
  unusable[1] = NAN;
  unusable[9] = 0;
  EXPECT_FALSE(camera.SetStaticCameraTransforms(wanted, 0));
  EXPECT_FALSE(camera.SetStaticCameraTransforms(unusable, RuntimeCamera::kEye));
  EXPECT_FALSE(camera.SetStaticCameraTransforms(unusable, RuntimeCamera::kZoom));
  EXPECT_TRUE(camera.SetStaticCameraTransforms(unusable, RuntimeCamera::kUp));

  EXPECT_TRUE(camera.SetStaticCameraTransforms(wanted, RuntimeCamera::kEye | RuntimeCamera::kCenter));
  EXPECT_EQ(global->Node()->Translate(), (Vector3f{967, 548, 1}));
  EXPECT_LT(linalg::Norm(global->Node()->Rotation()), 1e-6f);
  EXPECT_EQ(camera.staticCameraTransforms()[9], 1);
  EXPECT_TRUE(camera.SetStaticCameraTransforms(wanted, RuntimeCamera::kZoom));
  EXPECT_EQ(global->projection.width, 960);

  scene.usesPerspectiveCamera = true;
  EXPECT_TRUE(camera.SetStaticCameraTransforms({1, 2, 3}, RuntimeCamera::kEye));
  EXPECT_EQ(perspective->Node()->Translate(), (Vector3f{1, 2, 3}));
  scene.cameras.erase("global_perspective");
  EXPECT_FALSE(camera.SetStaticCameraTransforms({4, 5, 6}, RuntimeCamera::kEye));
}

TEST_F(RuntimeCameraTest, AFlightWaitsWhileACameraObjectHasTheView) {
  global->Node()->SetTranslate({960, 540, 0});
  Fly();
  context.Tick(5);
  context.Tick(0.001);
  EXPECT_FLOAT_EQ(Beside(), 50);
  EXPECT_EQ(global->projection.zoom, 2);

  const auto shot = std::make_shared<SceneNode>("shot", Vector3f{-20, 0, 0});
  context.cameras->RegisterCameraShot(shot.get(), std::make_unique<DynamicValue>(4.0f), false);
  context.Tick(5);
  EXPECT_EQ(Beside(), -20);
  EXPECT_EQ(global->projection.zoom, 4);

  shot->visible = false;
  context.Tick(0.001);
  EXPECT_NEAR(Beside(), 50, 0.1);
  EXPECT_NEAR(global->projection.zoom, 2, 0.01);
}

TEST_F(RuntimeCameraTest, ThePictureFadesWhereFlightsBegin) {
  const auto node = std::make_shared<SceneNode>();
  node->mesh = std::make_shared<SceneMesh>(MeshUpdate::Static);
  node->mesh->AddMaterial({});
  const ShaderValueMap& constants = node->mesh->FirstMaterial()->constants;
  Fly();
  camera.RegisterCameraFadeNode(node);
  EXPECT_TRUE(node->visible);
  EXPECT_EQ(constants.at("g_Alpha"), ShaderValue(1));
  context.Tick(0.25);
  EXPECT_EQ(constants.at("g_Alpha"), ShaderValue(0.5f));
  camera.SetCameraFadeEnabled(false);
  EXPECT_FALSE(node->visible);
  camera.SetCameraFadeEnabled(true);
  EXPECT_TRUE(node->visible);

  const auto shot = std::make_shared<SceneNode>();
  context.cameras->RegisterCameraShot(shot.get(), std::make_unique<DynamicValue>(1.0f), false);
  context.Tick(0.01);
  EXPECT_FALSE(node->visible) << "while a camera object has the view";
  shot->visible = false;
  context.Tick(0.01);
  EXPECT_TRUE(node->visible);
  context.Tick(1);
  EXPECT_FALSE(node->visible);
}

}  // namespace
}  // namespace zadaradud
