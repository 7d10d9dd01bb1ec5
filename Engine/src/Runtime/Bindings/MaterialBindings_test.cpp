#include "Runtime/Bindings/MaterialBindings.h"

#include <gtest/gtest.h>

#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Scene/SceneMaterial.h"

namespace zadaradud {
namespace {

struct MaterialBindingsTest : ::testing::Test {
  SceneRuntimeContext context{{}};
  MaterialBindings& bindings = *context.materials;
  std::shared_ptr<SceneMaterial> material = std::make_shared<SceneMaterial>();
};

ScalarAnimation Ramp() { return {.fps = 10, .keyframes = {{0, 0, {}, {}}, {10, 10, {}, {}}}}; }

TEST_F(MaterialBindingsTest, AConstantHasTheComponentsOfItsValue) {
  const struct {
    DynamicValue value;
    ShaderValue constant;
  } cases[] = {
      {DynamicValue(Vector4f{1, 2, 3, 4}), {1, 2, 3, 4}},
      {DynamicValue(Vector3i{1, 2, 3}), {1, 2, 3}},
      {DynamicValue(Vector2f{1, 2}), {1, 2}},
      {DynamicValue(true), {1}},
      {DynamicValue(std::string("1 -2.5\t3e1 x 4")), {1, -2.5f, 30}},
      {DynamicValue(std::string("x 1")), {0}},
      {DynamicValue(std::string("1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17")),
       {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}},
      {DynamicValue(), {0}},
  };
  for (const auto& c : cases) {
    bindings.RegisterMaterialConstant(material, c.value.toString(), std::make_unique<DynamicValue>(c.value), nullptr);
    EXPECT_EQ(material->constants[c.value.toString()], c.constant) << c.value.toString();
  }
}

TEST_F(MaterialBindingsTest, ABoundConstantWinsOverWhoeverElseWritesIt) {
  auto owned = std::make_unique<DynamicValue>(2.0f);
  DynamicValue& value = *owned;
  bindings.RegisterMaterialConstant(material, "g_Size", std::move(owned), nullptr);
  material->constants["g_Size"] = {7, 7};
  context.Tick(0.1);
  EXPECT_EQ(material->constants["g_Size"], ShaderValue(2));
  value.update(3.0f);
  context.Tick(0.1);
  EXPECT_EQ(material->constants["g_Size"], ShaderValue(3));

  bindings.ForgetMaterials({material.get()});
  material->constants["g_Size"] = 9;
  context.Tick(0.1);
  EXPECT_EQ(material->constants["g_Size"], ShaderValue(9));
}

TEST_F(MaterialBindingsTest, AnAnimatedConstantHasACurvePerComponent) {
  auto constant = std::make_shared<MaterialConstantAnimation>();
  constant->clock = context.clocks->RegisterScalarAnimation("layer", Ramp());
  constant->curves = {Ramp(), Ramp()};
  constant->curves[1].fps = 0;
  constant->count = 2;
  bindings.RegisterMaterialConstant(material, "g_Wave", std::make_unique<DynamicValue>(), constant);
  EXPECT_TRUE(bindings.ConstantsChangeByThemselves());
  context.Tick(0.5);
  EXPECT_EQ(material->constants["g_Wave"], (ShaderValue{5, 0}));
}

TEST_F(MaterialBindingsTest, TintBrightnessAndAlphaKeepEachOther) {
  material->constants["g_Color4"] = {9, 9, 9, 0.5f};
  bindings.BindMaterialBrightness({material, nullptr}, std::make_unique<DynamicValue>(2.0f));
  bindings.BindMaterialColor("layer", {nullptr, material}, std::make_unique<DynamicValue>(Vector3f{0.5f, 0.25f, 1}),
                             true);
  EXPECT_EQ(material->constants["g_Color"], (ShaderValue{0.5f, 0.25f, 1}));
  EXPECT_EQ(material->constants["g_Color4"], (ShaderValue{1, 0.5f, 2, 0.5f}));

  bindings.BindMaterialBrightness({material}, std::make_unique<DynamicValue>(std::numeric_limits<float>::infinity()));
  bindings.LayerColorValue("layer")->update(Vector3f{1, 1, 1});
  EXPECT_EQ(material->constants["g_Color4"], (ShaderValue{2, 2, 2, 0.5f}));

  EXPECT_FALSE(material->constants.contains("g_Alpha"));
  material->ownUserAlpha = true;
  material->constants["g_Alpha"] = 1;
  context.layers->RegisterNodeAlpha("layer", {material}, 1, std::make_unique<DynamicValue>(0.25f));
  EXPECT_EQ(material->constants["g_Color4"], (ShaderValue{2, 2, 2, 0.25f}));
  EXPECT_EQ(material->constants["g_Alpha"], ShaderValue(0.25f));
  EXPECT_FALSE(material->constants.contains("g_UserAlpha"));
}

}  // namespace
}  // namespace zadaradud
