// What scripts do with the attachments and the hit boxes of a puppet.
#include <gmock/gmock.h>

#include <numbers>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerParents.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/SceneNode.h"
#include "Tests/Puppets/Stage.h"

namespace puppets {
namespace {

using ::testing::FloatNear;
using ::testing::Pointwise;

// The arm lies to the right of (64, 48), with its forearm raised: the hand is at (94, 68), and points upwards.
class Attachments : public ::testing::Test {
 protected:
  SceneRuntimeContext& Load(const json& armMembers = json::object()) {
    json arm =
        R"({"bones": [{"name": "shoulder"}, {"name": "elbow", "parent": 0, "at": [30, 0], "hitBoxSize": [9, 3, 1]}],
                   "attachments": [{"name": "hand", "bone": 1, "at": [20, 0]}, {"name": "sleeve", "bone": 0, "at": [5, 0]}]})"_json;
    const json raised{30, 0, 0, 0, 0, std::numbers::pi / 2};
    arm["meshes"] = {Rectangles({{0, -4, 24, 4, 0}})};
    arm["animations"] = {{{"tracks", {json::array(), {raised, raised}}}}};
    stage.WriteModel("arm", arm);
    stage.AddPuppet("arm", armMembers);
    stage.Add(
        R"({"name": "card", "image": "models/util/solidlayer.json", "size": "100 50", "origin": "84 58 0"})"_json);
    return *stage.Load().runtime;
  }

  Stage stage;
};

TEST_F(Attachments, ALayerIsHungOnThemAndTakenOffWhereItIs) {
  SceneRuntimeContext& runtime = Load();
  const auto hang = [&](const char* parent, const char* attachment) {
    EXPECT_TRUE(
        runtime.parents->SetNodeParent("card", parent, runtime.parents->NodeAttachmentIndex(parent, attachment), true));
    return runtime.changes->ConsumeSceneGraphMutationFlag();
  };
  const auto place = [&] {
    stage.Advance(0.1);
    return runtime.layers->NodeTransformMatrix("card");
  };
  const Matrix4d hand = SceneNode::LocalTransOf({94, 68, 0}, {1, 1, 1}, {0, 0, std::numbers::pi_v<float> / 2});
  EXPECT_TRUE(linalg::IsApprox(runtime.parents->NodeAttachmentMatrix("arm", 0), hand, 1e-5));
  EXPECT_EQ(runtime.parents->NodeAttachmentMatrix("arm", 7), runtime.layers->NodeTransformMatrix("arm"));

  EXPECT_TRUE(hang("arm", "sleeve"));
  EXPECT_TRUE(linalg::IsApprox(place(), linalg::Translation({69, 48, 0}), 1e-5));
  EXPECT_FALSE(hang("arm", "hand")) << "the parent is the same";
  EXPECT_TRUE(linalg::IsApprox(place(), hand, 1e-5));
  EXPECT_TRUE(hang("", "none"));
  runtime.layers->SetNodeTranslate("arm", {});
  EXPECT_TRUE(linalg::IsApprox(place(), hand, 1e-5));
}

TEST_F(Attachments, AreFoundInTheTextureOfAnotherLayer) {
  SceneRuntimeContext& runtime = Load();
  const auto inCard = [&] { return runtime.parents->AttachmentToTexture("card", "arm", 0).value().Cast<float>(); };
  EXPECT_THAT(inCard().data,
              Pointwise(FloatNear(1e-4f), std::array{0.f, -1.f, 0.f, -1.f, 0.f, 0.f, 0.595f, 0.31f, 1.f}));
  runtime.layers->SetNodeRotation("card", {0, std::numbers::pi_v<float> / 2, 0});
  EXPECT_THAT(inCard().data, Pointwise(FloatNear(1e-4f), std::array{0.f, 0.f, 0.f, 0.f, 0.f, 0.f, 0.495f, 0.51f, 1.f}))
      << "seen edge-on";
  EXPECT_FALSE(runtime.parents->AttachmentToTexture("none", "arm", 0));
}

class HitBoxes : public Attachments, public ::testing::WithParamInterface<bool> {};

TEST_P(HitBoxes, AreNamedWhileTheFirstButtonIsInvolved) {
  SceneRuntimeContext& runtime = Load({{"perspective", GetParam()}});
  const auto boxAt = [&](float x, float y, std::uint32_t buttons) {
    runtime.input->SetCursorWorldPosition({x, y, 0});
    runtime.input->SetCursorButtons(buttons, 0, 0);
    return runtime.cursor->CursorEventForLayer("arm", false).hitBox.value_or("none");
  };
  EXPECT_EQ(boxAt(95, 52, 1), "elbow");
  EXPECT_EQ(boxAt(95, 52, 2), "none");
  EXPECT_EQ(boxAt(98, 49, 1), "none");

  IShaderValueUpdater& uniforms = *stage.scene->shaderValueUpdater;
  uniforms.cameraParallax = true;
  uniforms.cameraParallaxDelay = 0;
  uniforms.MouseInput(0.25, 0.5);
  uniforms.FrameBegin();  // moves the arm by 8 to the right
  EXPECT_EQ(boxAt(95, 52, 1), "none");
  EXPECT_EQ(boxAt(103, 52, 1), "elbow");
}

INSTANTIATE_TEST_SUITE_P(FlatAndInPerspective, HitBoxes, ::testing::Bool());

}  // namespace
}  // namespace puppets
