#include "Runtime/Camera/CameraBindings.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "Runtime/CameraPath.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

std::unique_ptr<DynamicValue> Live(auto value) { return std::make_unique<DynamicValue>(value); }

struct CameraBindingsTest : ::testing::Test {
  CameraBindingsTest() {
    context.AttachScene(&scene);
    scene.cameras["global"] = global;
    scene.mainCamera = global.get();
    global->AttatchNode(std::make_shared<SceneNode>());
  }
  Vector2f Offset() const {
    const Vector3f& place = global->Node()->Translate();
    return {place.x() - 960, place.y() - 540};
  }

  Scene scene;
  SceneRuntimeContext context{{}};
  CameraBindings& cameras = *context.cameras;
  std::shared_ptr<SceneCamera> global = std::make_shared<SceneCamera>();
};

TEST_F(CameraBindingsTest, TheZoomNarrowsTheViewOfTheSceneAndOfLinkedCameras) {
  const auto linked = std::make_shared<SceneCamera>();
  scene.cameras["linked"] = linked;
  scene.linkedCameras["global"] = {"linked"};
  auto owned = Live(2.0f);
  DynamicValue& zoom = *owned;
  cameras.RegisterSceneZoom(std::move(owned));
  EXPECT_EQ(global->projection.width, 960);
  EXPECT_EQ(linked->projection.height, 540);
  // What lies half-way to the canvas's corner fills the view's corner.
  global->Node()->SetTranslate({960, 540, 0});
  const Vector4d corner = global->GetViewProjectionMatrix() * Vector4d{1440, 810, 0, 1};
  EXPECT_NEAR(corner.x() / corner.w(), 1, 1e-9);
  EXPECT_NEAR(corner.y() / corner.w(), 1, 1e-9);
  constexpr float infinity = std::numeric_limits<float>::infinity();
  for (const auto& [value, width] : {std::pair{4.0f, 480.0},
                                     {0.0f, 1920.0},
                                     {4000.0f, 1.0},
                                     {-2.0f, 1920.0},
                                     {8.0f, 240.0},
                                     {infinity, 1920.0},
                                     {NAN, 1920.0}}) {
    zoom.update(value);
    EXPECT_EQ(global->projection.width, width) << value;
  }
}

TEST_F(CameraBindingsTest, TheLastVisibleShotHasTheView) {
  const auto first = std::make_shared<SceneNode>("first", Vector3f{10, 20, 0});
  const auto second = std::make_shared<SceneNode>("second", Vector3f{-30, 5, 0});
  const auto group = std::make_shared<SceneNode>("group");
  group->AppendChild(second);
  cameras.RegisterCameraShot(first.get(), Live(2.0f), true);
  EXPECT_EQ(global->projection.zoom, 2);
  EXPECT_EQ(Offset(), (Vector2f{}));  // its origin is not known before the first frame
  context.Tick(0.1);
  EXPECT_EQ(Offset(), (Vector2f{10, 20}));

  cameras.RegisterCameraShot(second.get(), Live(3.0f), false);
  EXPECT_EQ(global->projection.zoom, 3);
  EXPECT_EQ(Offset(), (Vector2f{-30, 5}));

  group->visible = false;
  context.Tick(0.1);
  EXPECT_EQ(Offset(), (Vector2f{10, 20}));
  EXPECT_TRUE(cameras.ShotActive());
  first->visible = false;
  context.Tick(0.1);
  EXPECT_EQ(global->projection.zoom, 1);
  EXPECT_FALSE(cameras.ShotActive());
}

TEST_F(CameraBindingsTest, ADestroyedShotGivesTheViewBack) {
  auto node = std::make_shared<SceneNode>("shot", Vector3f{10, 20, 0});
  auto layer = std::make_shared<SceneNode>("layer");
  layer->AppendChild(node);
  cameras.RegisterCameraShot(node.get(), Live(2.0f), false);
  cameras.RegisterPerspectiveCameraShot(node, Live(60.0f), nullptr);
  EXPECT_TRUE(cameras.IsCameraLayer("shot"));
  EXPECT_EQ(global->Node(), node);

  context.runtimeLayers->RetireLayer(layer);
  const std::weak_ptr<SceneNode> gone = node;
  node.reset();
  layer.reset();
  context.Tick(0.1);
  EXPECT_FALSE(cameras.IsCameraLayer("shot"));
  EXPECT_EQ(global->projection.zoom, 1);
  EXPECT_TRUE(gone.expired());
}

TEST_F(CameraBindingsTest, PerspectiveCamerasTakeTurnsAndComeHome) {
  const std::shared_ptr<SceneNode> base = global->Node();
  const auto early = std::make_shared<SceneNode>(), late = std::make_shared<SceneNode>();
  global->projection.fov = 45;
  cameras.RegisterPerspectiveCameraShot(early, Live(60.0f), nullptr);
  cameras.RegisterPerspectiveCameraShot(late, Live(70.0f), nullptr);
  EXPECT_EQ(global->Node(), late);
  EXPECT_EQ(global->projection.fov, 70);
  late->visible = false;
  context.Tick(0.1);
  EXPECT_EQ(global->Node(), early);
  EXPECT_EQ(global->projection.fov, 60);
  early->visible = false;
  context.Tick(0.1);
  EXPECT_EQ(global->Node(), base);
  EXPECT_EQ(global->projection.fov, 45);
}

TEST_F(CameraBindingsTest, LayersWithPerspectiveAreSeenFromWhereTheSceneIs) {
  const auto layers = std::make_shared<SceneCamera>();
  layers->AttatchNode(std::make_shared<SceneNode>());
  layers->projection.viewDistance = 2000;
  scene.cameras["global_perspective_layer"] = layers;
  scene.usesPerspectiveCamera = true;
  const auto shot = std::make_shared<SceneNode>();
  cameras.RegisterPerspectiveCameraShot(shot, Live(60.0f), nullptr);
  global->projection.farZ = 77;
  context.Tick(0.1);
  EXPECT_EQ(layers->Node(), shot);
  EXPECT_EQ(layers->projection.fov, 60);
  EXPECT_EQ(layers->projection.farZ, 77);
  EXPECT_EQ(layers->projection.viewDistance, 2000);

  cameras.RegisterCameraShake(Live(true), Live(2.0f), Live(3.0f), Live(1.0f));
  context.Tick(0.1);
  EXPECT_NE(global->offset, Vector3d{});
  EXPECT_EQ(layers->offset, global->offset);
}

TEST_F(CameraBindingsTest, TheShakeFollowsTheRunTime) {
  auto owned = Live(true);
  DynamicValue& enabled = *owned;
  global->offset = {9, 9, 9};
  context.Tick(0);
  EXPECT_EQ(global->offset, (Vector3d{9, 9, 9}));

  cameras.RegisterCameraShake(std::move(owned), Live(2.0f), Live(3.0f), Live(1.0f));
  context.Tick(0.5);
  const double amplitude = 2 * 0.1 * 1080 * 0.1;
  EXPECT_NEAR(global->offset.x(), amplitude * std::cos(4.5), 1e-4);
  EXPECT_NEAR(global->offset.y(), amplitude * std::sin(1.333 * 4.5), 1e-4);
  EXPECT_EQ(global->offset.z(), 0);
  EXPECT_TRUE(cameras.AnimationRuns());

  const auto layers = scene.cameras["global_perspective"] = std::make_shared<SceneCamera>();
  context.Tick(0);
  EXPECT_EQ(layers->offset, global->offset);
  global->projection.perspective = true;
  context.Tick(0.5);
  EXPECT_NEAR(global->offset.z(), 0.2 * std::sin(9), 1e-6);
  enabled.update(false);
  context.Tick(0.5);
  EXPECT_EQ(global->offset, Vector3d{});
  EXPECT_FALSE(cameras.AnimationRuns());
}

}  // namespace
}  // namespace zadaradud
