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

TEST(HostInput, TheCursorIsWhereTheSurfaceShowsIt) {
  Scene scene;
  SceneRuntimeContext context(Canvas(-5, 720));
  HostInput& input = *context.input;
  const ScriptHostContext& host = input.hostContext();
  EXPECT_EQ(host.canvasSize, (Vector2f{0, 720}));
  EXPECT_EQ(host.cursorWorldPosition, (Vector3f{0, 360, 0}));

  context.AttachScene(&scene);
  const CursorViewport cropped{{100, 50}, {800, 600}, {0, 0}, {1000, 700}};
  input.SetCursorViewport(cropped);
  input.SetCursorViewport({{}, {0, 600}, {}, {1, 1}});  // shows nothing
  struct Case {
    float x, y;
    Vector2f normalised, inScene;
  };
  constexpr float inf = std::numeric_limits<float>::infinity();
  for (const Case& c : {Case{0.5f, 0.25f, {0.5f, 0.25f}, {500, 500}}, Case{1.5f, -0.2f, {1, 0}, {900, 650}},
                        Case{inf, 0.5f, {0, 0.5f}, {100, 350}}}) {
    input.SetCursorInput(c.x, c.y);
    EXPECT_EQ(host.cursorPosition, c.normalised);
    EXPECT_EQ(host.cursorWorldPosition, (Vector3f{c.inScene.x(), c.inScene.y(), 0}));
    EXPECT_EQ(scene.cursorInScene, c.inScene);
  }
  EXPECT_EQ(CursorWorldToNdc(cropped, {750, 0, 0}), (Vector2d{0.5, -1}));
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
  EXPECT_EQ(scene.cursorInScene, (Vector2f{place.x(), place.y()}));
}

TEST(HostInput, TextsKeepToTheSideOfTheScreenThatTheyAreAnchoredTo) {
  SceneRuntimeContext context(Canvas(1920, 1080));
  SceneNode node, plain;
  context.nodes->RegisterNode("clock", &node);
  context.nodes->RegisterNode("plain", &plain);
  context.nodes->FindLayer("clock")->alignment.screenAnchor = TextScreenAnchor::TopRight;

  // The surface cuts 240 off each side, 30 off the top and 10 off the bottom.
  context.input->SetCursorViewport({{240, 10}, {1440, 1040}, {}, {1920, 1080}});
  EXPECT_EQ(node.drawOffset, (Vector3f{-240, -30, 0}));
  EXPECT_EQ(plain.drawOffset, Vector3f{});
  context.input->SetCursorViewport({{0, 0}, {1920, 1080}, {}, {1920, 1080}});
  EXPECT_EQ(node.drawOffset, (Vector3f{0, 0, 0}));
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
