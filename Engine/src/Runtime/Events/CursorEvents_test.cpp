#include "Runtime/Events/CursorEvents.h"

#include <gmock/gmock.h>

#include <cmath>

#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/TestRuntime.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"

namespace zadaradud {
namespace {

using testing::CallLog;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

constexpr std::uint8_t kAllHandlers = 63;

class CursorEventsTest : public testing::RuntimeTest {
 protected:
  struct Pointer {
    float x, y = 50;
    std::uint32_t pressed = 0, released = 0;
    bool inside = true;
  };

  CallLog Frame(const Pointer& pointer) {
    TakeLog();
    runtime.input->SetCursorWorldPosition({pointer.x, pointer.y, 0});
    runtime.input->SetCursorEnter(pointer.inside);
    runtime.input->SetCursorButtons(0, pointer.pressed, pointer.released);
    wasInside = runtime.cursor->DispatchCursorFrameEvents(wasInside);
    return TakeLog();
  }

  bool wasInside = false;
};

TEST_F(CursorEventsTest, ScriptsHearWhatHappensOverTheirLayers) {
  AddLayer("A", {50, 50, 0}).visible = false;
  AddLayer("B", {150, 50, 0});
  AddValueScript("A").cursorHandlers = kAllHandlers;
  AddValueScript("A");  // handles nothing
  AddListener("B");
  runtime.Tick(0);
  const std::pair<Pointer, CallLog> track[] = {
      {{10}, {}},
      {{30}, {"A: enter", "A: move"}},
      {{30}, {"A: move"}},
      {{.x = 50, .pressed = 2, .released = 2}, {"A: move", "A: down 1", "A: up 1", "A: click 1"}},
      {{.x = 50, .pressed = 1}, {"A: move", "A: down 0"}},
      {{.x = 150, .released = 1}, {"A: leave", "B: enter", "B: move", "A: up 0", "B: up 0"}},
      {{.x = 150, .pressed = 1u << 31}, {"B: move", "B: down 31"}},
      {{.x = 150, .inside = false}, {"B: leave"}},
      {{.x = 150, .pressed = 1, .released = 1u << 31, .inside = false}, {"B: up 31"}},
      {{.x = 150, .released = 1u << 31, .inside = false}, {}},
  };
  for (const auto& step : track) EXPECT_EQ(Frame(step.first), step.second) << "step " << &step - track;
}

TEST_F(CursorEventsTest, AScriptWithoutALayerHearsEverything) {
  AddListener("");
  EXPECT_THAT(Frame({.x = -500, .pressed = 1, .released = 1}),
              ElementsAre(": enter", ": move", ": down 0", ": up 0", ": click 0"));
  EXPECT_THAT(Frame({.x = 0, .released = 1, .inside = false}), ElementsAre(": leave", ": up 0"));
}

TEST_F(CursorEventsTest, OnlyAVisibleSolidLayerInFrontBlocksAndNotWithItsHoles) {
  AddLayer("back", {50, 50, 0});
  SceneNode& group = AddLayer("group");
  AddLayer("front", {50, 50, 0}, &group);
  runtime.layers->RegisterNodeHitMask("front", {2, 1, {16, 15}});
  runtime.cursor->SetNodeCursorTarget("front", true, true, true);
  AddListener("back");

  EXPECT_THAT(Frame({60}), ElementsAre("back: enter", "back: move"));
  EXPECT_THAT(Frame({.x = 40, .pressed = 1}), IsEmpty()) << "blocked, and still hovered";
  group.visible = false;
  EXPECT_THAT(Frame({40}), ElementsAre("back: move"));
  group.visible = true;
  runtime.cursor->SetNodeCursorTarget("front", true, false, true);
  EXPECT_THAT(Frame({40}), ElementsAre("back: move"));
  EXPECT_FALSE(runtime.cursor->CursorHitsLayer("front"));
  runtime.cursor->SetNodeCursorTarget("front", true, true, true);
  EXPECT_EQ(runtime.cursor->VisitCursorLayer("back"), CursorVisit::Blocked);
  runtime.order->SortLayer("front", 0);
  EXPECT_EQ(runtime.cursor->VisitCursorLayer("back"), CursorVisit::Over);
}

TEST_F(CursorEventsTest, AHandlerMayUncoverWhatLiesBehindAndDestroyItsOwnLayer) {
  AddLayer("back", {50, 50, 0});
  AddLayer("front", {50, 50, 0});
  runtime.cursor->SetNodeCursorTarget("front", true, true, true);
  runtime.runtimeLayers->NoteGeneratedLayer("front");
  AddListener("front").onCall = [&](const std::string& call) {
    if (call == "up 0") runtime.runtimeLayers->DestroyLayer("front", nullptr);
  };
  AddListener("back");
  EXPECT_THAT(
      Frame({.x = 50, .pressed = 1, .released = 1}),
      ElementsAre("front: enter", "front: move", "front: down 0", "front: up 0", "front: destroy", "back: up 0"));
}

TEST_F(CursorEventsTest, AScriptFollowsItsLayersTargetAsItComesAndGoes) {
  AddLayer("A", {50, 50, 0});
  runtime.cursor->ForgetLayer("A");
  AddListener("A");
  EXPECT_THAT(Frame({50}), ElementsAre("A: enter", "A: move"));
  runtime.cursor->SetNodeCursorTarget("A", true, false, false);
  EXPECT_THAT(Frame({50}), ElementsAre("A: leave"));
  runtime.cursor->ForgetLayer("A");
  EXPECT_THAT(Frame({50}), ElementsAre("A: enter", "A: move"));
}

TEST_F(CursorEventsTest, AFrameBeforeTheScriptsStartedWaitsForThem) {
  AddLayer("A", {50, 50, 0});
  AddValueScript("A").cursorHandlers = kScriptCursorDown;
  EXPECT_THAT(Frame({.x = 50, .pressed = 1}), IsEmpty());
  runtime.Tick(0);
  EXPECT_THAT(TakeLog(), ElementsAre("A: init", "A: notices", "A: down 0", "A: update"));
  runtime.Tick(0);
  EXPECT_THAT(TakeLog(), ElementsAre("A: update"));
}

TEST_F(CursorEventsTest, ALayerWithEffectsIsHitWhereACameraThatSeesDepthShowsIt) {
  const auto eye = std::make_shared<SceneCamera>(), feeds = std::make_shared<SceneCamera>();
  eye->projection.perspective = true;
  eye->projection.fov = 90;
  eye->AttatchNode(std::make_shared<SceneNode>("", Vector3f{0, 0, 10}));
  feeds->effectLayer = std::make_shared<SceneImageEffectLayer>("a", "b");
  scene.cameras = {{"eye", eye}, {"chain", feeds}};
  scene.mainCamera = eye.get();
  AddLayer("A", {5, 0, 0}).SetCamera("chain");
  runtime.layers->RegisterNodeSize("A", {2, 2});

  for (const char* const last : {"", "eye"}) {
    feeds->effectLayer->finalCamera = last;
    Frame({150});
    EXPECT_TRUE(runtime.cursor->CursorHitsLayer("A")) << last;
    Frame({5, 0});
    EXPECT_FALSE(runtime.cursor->CursorHitsLayer("A")) << last;
  }
}

TEST_F(CursorEventsTest, AModelIsHitOnItsBoxFromAnySide) {
  const auto eye = std::make_shared<SceneCamera>();
  eye->projection.perspective = true;
  eye->projection.fov = 90;
  eye->AttatchNode(std::make_shared<SceneNode>("", Vector3f{0, 0, 10}));
  scene.cameras = {{"eye", eye}};
  scene.mainCamera = eye.get();
  SceneNode& model = AddLayer("A");
  runtime.layers->RegisterNodeBox("A", {{-1, -1, 4}, {7, 1, 6}});  // beside its origin, and away from its plane
  EXPECT_EQ(runtime.layers->NodeSize("A"), (Vector2f{8, 2}));

  struct {
    float angle, x;
    bool hits;
  } const cases[] = {{0, 160, true}, {0, 80, true}, {0, 65, false}, {3.14159265f, 60, true}, {3.14159265f, 125, false}};
  for (const auto& [angle, x, hits] : cases) {
    model.SetRotation({0, angle, 0});
    Frame({x});
    EXPECT_EQ(runtime.cursor->CursorHitsLayer("A"), hits) << angle << " " << x;
  }
  model.SetTranslate({0, 0, 30});
  Frame({100});
  EXPECT_FALSE(runtime.cursor->CursorHitsLayer("A")) << "behind the eye";
}

TEST_F(CursorEventsTest, WhatHasNoPlaceIsNotHit) {
  AddLayer("A", {190, 50, 0});
  Frame({195, 55});
  EXPECT_EQ(runtime.cursor->CursorEventForLayer("A", true).position, (Vector3f{25, 5, 0}));
  EXPECT_FALSE(runtime.cursor->CursorHitsLayer("none"));
  Frame({205});
  EXPECT_FALSE(runtime.cursor->CursorHitsLayer("A")) << "beyond the picture";
  Frame({145});
  runtime.layers->RegisterNodeSize("A", {0, 0});
  EXPECT_TRUE(runtime.cursor->CursorHitsLayer("A")) << "100 x 100 without a size";
  for (const float scale : {0.0f, NAN}) {
    scene.sceneGraph->SetChildFrame(SceneNode::LocalTransOf({}, {scale, 1, 1}, {}));
    EXPECT_FALSE(runtime.cursor->CursorPointInLayer("A")) << scale;
  }

  const NodeHitMask mask{2, 1, {15, 16}};
  EXPECT_TRUE(mask.covers(1, 1));
  EXPECT_FALSE(mask.covers(1.01f, 0.5f));
  EXPECT_FALSE(mask.covers(NAN, 0.5f));
}

}  // namespace
}  // namespace zadaradud
