#include "Runtime/Layers/LayerRegistration.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

class LayerRegistrationTest : public ::testing::Test {
 protected:
  void Add(const std::string& name, SceneNode& node, float x) {
    context.nodeBindings->RegisterNodeTranslate(name, &node, std::make_unique<DynamicValue>(Vector3f{x, 0, 0}),
                                                nullptr);
  }

  std::vector<std::string> Order() const {
    std::vector<std::string> names;
    while (names.size() < context.order->LayerCount()) names.push_back(context.order->LayerNameAt(names.size()));
    return names;
  }

  SceneNode first, second, third;
  SceneRuntimeContext context{{}};
};

TEST_F(LayerRegistrationTest, AForgottenLayerLeavesNothingAndItsNeighboursGoOn) {
  auto gone = std::make_unique<SceneNode>();
  Add("first", first, 1);
  Add("gone", *gone, 2);
  Add("third", third, 3);
  context.names->RegisterLayerId(7, "gone");
  context.names->DeclareLayerName("gone", "Lamp");
  context.layers->RegisterNodeSize("gone", {4, 4});

  context.registration->UnregisterNode(*context.order->FirstLayerOf({"gone"}));
  gone.reset();
  context.layers->SetNodeTranslate("third", {9, 0, 0});
  context.Tick(0.1);

  EXPECT_THAT(Order(), ElementsAre("first", "third"));
  EXPECT_EQ(first.Translate().x(), 1);
  EXPECT_EQ(third.Translate().x(), 9);
  context.nodes->RegisterNode("gone", &second);
  EXPECT_EQ(context.names->LayerNameForId(7), "");
  EXPECT_EQ(context.nodes->ResolveLayerName("Lamp"), "Lamp");
  EXPECT_EQ(context.layers->NodeSize("gone"), Vector2f{});
}

TEST_F(LayerRegistrationTest, ARollbackBringsBackWhoBoreTheNameBefore) {
  SceneNode failed;
  Add("first", first, 1);
  Add("second", second, 2);
  Add("third", third, 3);
  context.layers->RegisterNodeSize("second", {4, 4});
  LayerRegistration& registration = *context.registration;
  const std::size_t values = registration.RuntimeListLength(RuntimeList::OwnedValues);

  const auto memo = registration.CaptureNodeRegistration("second");
  Add("second", failed, 50);
  context.layers->RegisterNodeSize("second", {8, 8});
  context.properties->FollowProperty("unknown", DynamicValue(1.0f));
  registration.RollbackNodeRegistration("second", &third, memo);
  EXPECT_EQ(context.nodes->FindNode("second"), &failed);
  registration.RollbackNodeRegistration("second", &failed, memo);

  EXPECT_THAT(Order(), ElementsAre("first", "second", "third"));
  EXPECT_EQ(context.layers->NodeSize("second"), (Vector2f{4, 4}));
  EXPECT_EQ(registration.RuntimeListLength(RuntimeList::OwnedValues), values);
  EXPECT_EQ(context.properties->FollowProperty("unknown", DynamicValue(2.0f))->getFloat(), 2);
  context.nodeBindings->TransformValue(NodeBindings::Component::Translate, "second")->update(Vector3f{6, 0, 0});
  context.Tick(0.1);
  EXPECT_EQ(second.Translate().x(), 6);
  EXPECT_EQ(failed.Translate().x(), 50);
}

}  // namespace
}  // namespace zadaradud
