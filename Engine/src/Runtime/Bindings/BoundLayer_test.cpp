// A layer whose settings follow the user's sliders, from the choice to what a draw reads.
#include <gtest/gtest.h>

#include <cmath>
#include <nlohmann/json.hpp>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/NodeTransformSettings.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Scene.h"
#include "Scene/SceneMaterial.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

TEST(BoundLayer, SlidersMoveAndDimItAndWithoutThemItRests) {
  SceneRuntimeBootstrap bootstrap;
  bootstrap.projectProperties = {{"place", RuntimeScalarValue::String("100 50 0")},
                                 {"size", RuntimeScalarValue::Float(1)},
                                 {"light", RuntimeScalarValue::Float(1)},
                                 {"tint", RuntimeScalarValue::String("1 1 1")},
                                 {"speed", RuntimeScalarValue::Float(0.5f)}};
  Scene scene;
  scene.runtime = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
  SceneRuntimeContext& context = *scene.runtime;
  context.AttachScene(&scene);
  const auto setting = [](const char* property) { return nlohmann::json{{"value", 0}, {"user", property}}; };

  const auto group = std::make_shared<SceneNode>("group", Vector3f{10, 0, 0});
  const auto node = std::make_shared<SceneNode>("layer", Vector3f{}, Vector3f{1, 1, 1}, Vector3f{0, 0, 0.5f});
  const auto material = std::make_shared<SceneMaterial>();
  scene.sceneGraph->AppendChild(group);
  group->AppendChild(node);
  RegisterNodeTransformSettings(context, node.get(), "layer", setting("place"), setting("size"), 0, false);
  context.layers->RegisterNodeAlpha("layer", {material}, 1, ResolveFloatSetting(context, setting("light"), "layer"));
  context.materials->BindMaterialColor("layer", {material}, ResolveVec3Setting(context, setting("tint"), "layer"),
                                       true);
  context.materials->RegisterMaterialConstant(material, "g_Speed",
                                              ResolveFloatSetting(context, setting("speed"), "layer"), nullptr);

  const auto expectDrawn = [&](Vector2d place, double size, const ShaderValue& colour, float speed) {
    const double sin = std::sin(0.5), cos = std::cos(0.5);
    const Vector4d corner = node->WorldTrans() * Vector4d{3, 4, 0, 1};
    EXPECT_NEAR(corner.x(), 10 + place.x() + size * (3 * cos - 4 * sin), 1e-4);
    EXPECT_NEAR(corner.y(), place.y() + size * (3 * sin + 4 * cos), 1e-4);
    EXPECT_EQ(material->constants["g_Color4"], colour);
    EXPECT_EQ(material->constants["g_Speed"], ShaderValue(speed));
  };
  context.Tick(1 / 60.0);
  expectDrawn({100, 50}, 1, {1, 1, 1, 1}, 0.5f);

  context.changes->ConsumeSceneGraphMutationFlag();
  const ShaderValueMap constants = material->constants;
  for (int i = 0; i < 100; ++i) {
    context.Tick(1 / 60.0);
    ASSERT_FALSE(node->TransDirty() || group->TransDirty());
  }
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
  EXPECT_EQ(material->constants, constants);
  EXPECT_EQ(context.DescribeTimeAdvancingWork(), 0u);

  context.properties->PreviewProjectPropertyOverride({{"place", RuntimeScalarValue::String("-20 30 0")},
                                                      {"size", RuntimeScalarValue::Float(2)},
                                                      {"light", RuntimeScalarValue::Float(0.25f)},
                                                      {"tint", RuntimeScalarValue::String("1 0.5 0")},
                                                      {"speed", RuntimeScalarValue::Float(3)}});
  context.Tick(1 / 60.0);
  expectDrawn({-20, 30}, 2, {1, 0.5f, 0, 0.25f}, 3);
}

}  // namespace
}  // namespace zadaradud
