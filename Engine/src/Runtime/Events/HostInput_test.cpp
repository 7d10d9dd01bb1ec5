#include "Runtime/Events/HostInput.h"

#include <gtest/gtest.h>

#include <limits>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextScreenAnchor.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

SceneRuntimeBootstrap Canvas(int width, int height) {
  SceneRuntimeBootstrap bootstrap;
  bootstrap.width = width;
  bootstrap.height = height;
  return bootstrap;
}

// The camera that looks at the whole canvas.
SceneCamera& AddCanvasCamera(Scene& scene, double width, double height) {
  const auto camera = std::make_shared<SceneCamera>();
  camera->projection = {.width = width, .height = height, .nearZ = -5000, .farZ = 5000};
  camera->AttatchNode(std::make_shared<SceneNode>("", Vector3f{float(width) / 2, float(height) / 2, 0}));
  scene.cameras["global"] = camera;
  scene.mainCamera = camera.get();
  return *camera;
}

TEST(HostInput, TheCursorIsWhereTheSurfaceShowsIt) {
  Scene scene;
  SceneRuntimeContext context(Canvas(200, 100));
  HostInput& input = *context.input;
  const ScriptHostContext& host = input.hostContext();
  EXPECT_EQ(host.cursorWorldPosition, (Vector3f{100, 50, 0}));

  context.AttachScene(&scene);
  SceneCamera& camera = AddCanvasCamera(scene, 200, 100);
  scene.surface = {.origin = {-0.5, 0.25}, .size = {2, 0.5}};  // cut off on both sides, with bars above and below
  struct Case {
    float x, y;
    Vector2f normalised, inScene;
    bool inPicture = true;
  };
  constexpr float inf = std::numeric_limits<float>::infinity();
  for (const Case& c : {Case{0.5f, 0.5f, {0.5f, 0.5f}, {100, 50}}, Case{1.5f, 0.25f, {1, 0.25f}, {150, 100}},
                        Case{inf, 0.75f, {0, 0.75f}, {50, 0}}, Case{0.5f, -0.2f, {0.5f, 0}, {100, 150}, false}}) {
    input.SetCursorInput(c.x, c.y);
    EXPECT_EQ(host.cursorPosition, c.normalised);
    EXPECT_TRUE(linalg::IsApprox(host.cursorWorldPosition, {c.inScene.x(), c.inScene.y(), 0}, 1e-5f)) << c.x;
    EXPECT_EQ(scene.pointer->inScene, host.cursorWorldPosition);
    EXPECT_EQ(input.CursorInPicture(), c.inPicture) << c.x;
  }

  camera.Node()->SetRotation({0, 0, 1.5707963f});
  input.SetCursorInput(0.75f, 0.5f);
  EXPECT_TRUE(linalg::IsApprox(host.cursorWorldPosition, {100, 75, 0}, 1e-5f)) << "the camera lies on its side";
}

TEST(HostInput, InASceneWithDepthScriptsSeeThePointerWhereTheCameraLooks) {
  Scene scene;
  SceneRuntimeContext context(Canvas(1000, 1000));
  context.AttachScene(&scene);
  const auto camera = std::make_shared<SceneCamera>(), layers = std::make_shared<SceneCamera>();
  camera->projection.perspective = true;
  camera->projection.fov = 90;
  camera->AttatchNode(std::make_shared<SceneNode>("", Vector3f{0, 1, 5}));
  layers->projection.viewDistanceBias = 4;
  scene.cameras = {{"global_perspective", camera}, {"global_perspective_layer", layers}};
  scene.mainCamera = camera.get();
  scene.usesPerspectiveCamera = true;

  context.input->SetCursorInput(1, 0.25f);
  const Vector3f& place = context.input->hostContext().cursorWorldPosition;
  EXPECT_NEAR(place.x(), 4, 1e-5);
  EXPECT_NEAR(place.y(), 3, 1e-5);
  EXPECT_NEAR(place.z(), 1, 1e-5);
  EXPECT_EQ(scene.pointer->inScene, place);
}

TEST(HostInput, TextsKeepToTheSideOfTheScreenThatTheyAreAnchoredTo) {
  Scene scene;
  SceneRuntimeContext context(Canvas(1920, 1080));
  context.AttachScene(&scene);
  SceneCamera& camera = AddCanvasCamera(scene, 1920, 1080);
  SceneNode node, plain;
  context.nodes->RegisterNode("clock", &node);
  context.nodes->RegisterNode("plain", &plain);
  context.nodes->FindLayer("clock")->alignment.screenAnchor = TextScreenAnchor::TopRight;

  const auto moved = [&](const SurfaceView& surface) {
    scene.surface = surface;
    context.input->UpdatePresentedMargins();
    return node.drawOffset;
  };
  EXPECT_EQ(moved({.origin = {-240 / 1440.0, -30 / 1040.0}, .size = {1920 / 1440.0, 1080 / 1040.0}}),
            (Vector3f{-240, -30, 0}));
  EXPECT_EQ(moved({.origin = {0.25, 0.1}, .size = {0.5, 0.8}}), Vector3f{}) << "not into the bars";
  camera.projection.zoom = 0.5;
  EXPECT_EQ(moved({}), (Vector3f{960, 540, 0})) << "the camera shows more than the canvas";
  EXPECT_EQ(plain.drawOffset, Vector3f{});
}

TEST(HostInput, SmallChangesOfTheResolutionAreNoResize) {
  SceneRuntimeContext context(Canvas(1920, 1080));
  HostInput& input = *context.input;
  input.SetScreenResolution({1920.4f, 1080.3f});
  EXPECT_FALSE(input.TakeResize());
  input.SetScreenResolution({1921, 1080});
  EXPECT_TRUE(input.TakeResize());
  EXPECT_FALSE(input.TakeResize());
  input.SetScreenResolution({0, 1080});
  EXPECT_FALSE(input.TakeResize());
}

TEST(HostInput, ButtonsAndLanguageChangeOnce) {
  SceneRuntimeContext context({});
  HostInput& input = *context.input;
  const ScriptHostContext& host = input.hostContext();
  for (const int button : {0, 3, 40, -1}) input.SetCursorButton(button, true);
  EXPECT_EQ(host.buttonsDown, 9u);
  input.BeginFrame();
  input.SetCursorButton(0, true);
  input.SetCursorButton(3, false);
  EXPECT_EQ(host.buttonsPressed, 0u);
  EXPECT_EQ(host.buttonsReleased, 8u);

  input.SetLanguage("EN_us");
  input.SetLanguage("");
  EXPECT_FALSE(input.TakeLanguageChange());
  input.SetLanguage("pt_BR");
  EXPECT_EQ(input.Language(), "pt-br");
  EXPECT_TRUE(input.TakeLanguageChange());
}

}  // namespace
}  // namespace zadaradud
