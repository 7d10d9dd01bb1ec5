#include "Runtime/Bindings/SceneUniforms.h"

#include <gtest/gtest.h>

#include "Runtime/DynamicValue.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/SceneMaterial.h"

namespace zadaradud {
namespace {

TEST(SceneUniforms, ReachTheMaterialsThatDeclareThemWhenTheirInputsChange) {
  SceneRuntimeContext context({});
  SceneUniforms& uniforms = *context.uniforms;
  std::vector<std::unique_ptr<DynamicValue>> values;
  values.push_back(std::make_unique<DynamicValue>(1.0f));
  values.push_back(std::make_unique<DynamicValue>(2.0f));
  DynamicValue& second = *values[1];
  int composed = 0;
  uniforms.RegisterSceneUniform("g_Fog", std::move(values), [&](std::span<const DynamicValue* const> inputs) {
    ++composed;
    return ShaderValue{inputs[0]->getFloat(), inputs[1]->getFloat()};
  });
  std::vector<std::unique_ptr<DynamicValue>> incomplete(2);
  incomplete[0] = std::make_unique<DynamicValue>();
  uniforms.RegisterSceneUniform("g_Other", std::move(incomplete), [](auto) { return ShaderValue(1); });

  auto declares = std::make_shared<SceneMaterial>(), gone = std::make_shared<SceneMaterial>();
  const auto silent = std::make_shared<SceneMaterial>();
  declares->constants = {{"g_Fog", 0}, {"g_Other", 0}};
  gone->constants = {{"g_Fog", 0}};
  for (const auto& material : {declares, declares, silent, gone}) uniforms.AddSceneUniformMaterial(material);
  gone.reset();
  EXPECT_EQ(declares->constants["g_Fog"], (ShaderValue{1, 2}));
  EXPECT_EQ(declares->constants["g_Other"], ShaderValue(0));

  declares->constants["g_Fog"] = 7;
  context.Tick(0.1);
  EXPECT_EQ(declares->constants["g_Fog"], ShaderValue(7));
  EXPECT_EQ(composed, 1);
  second.update(3.0f);
  context.Tick(0.1);
  EXPECT_EQ(declares->constants["g_Fog"], (ShaderValue{1, 3}));
  EXPECT_TRUE(silent->constants.empty());
}

}  // namespace
}  // namespace zadaradud
