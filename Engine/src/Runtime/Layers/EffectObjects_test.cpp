#include "Runtime/Layers/EffectObjects.h"

#include <gmock/gmock.h>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/LayerRegistration.h"
#include "Runtime/TestRuntime.h"
#include "Scene/SceneImageEffect.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using Floats = std::vector<float>;

class EffectObjectsTest : public testing::RuntimeTest {
 protected:
  EffectObjectsTest() {
    AddLayer("layer");
    runtime.nodes->RegisterLayerAlias("alias", "layer");
    material->shader = std::make_shared<SceneShader>();
    material->shader->defaultUniforms = {{"g_Tint", {1, 1, 1, 1}}, {"g_Angle", 0.0f}};
    const EffectMaterialPass pass{nullptr, material, {{"tint", "g_Tint"}, {"angle", "g_Angle"}}, "glow", {"angle"}};
    id = effects.RegisterEffectObject("alias", effect, "shine", {pass, {.name = "glow"}, {}}, true);
  }

  EffectObjects& effects = *runtime.effects;
  const std::shared_ptr<SceneImageEffect> effect = std::make_shared<SceneImageEffect>();
  const std::shared_ptr<SceneMaterial> material = std::make_shared<SceneMaterial>();
  std::string id;
};

TEST_F(EffectObjectsTest, EffectsAreFoundThroughTheirLayerForAsLongAsItIsThere) {
  const std::string unlisted = effects.RegisterEffectObject("layer", effect, "shine", {}, false);
  EXPECT_EQ(effects.LayerEffectReferenceByName("layer", "shine"), "effect:1");
  EXPECT_EQ(effects.RegisterEffectObject("layer", effect, "shine", {}, true), "effect:3");
  EXPECT_EQ(effects.LayerEffectReferenceByName("alias", "shine"), "effect:3");
  EXPECT_EQ(effects.LayerEffectReference("layer", 2), "");
  EXPECT_EQ(effects.EffectMaterialIndexByName(id, ""), 2);
  EXPECT_EQ(effects.EffectMaterialIndexByName(id, "glow"), 1);
  EXPECT_EQ(effects.EffectMaterialIndexByName(id, "blur"), -1);

  SceneNode failed;
  const auto memo = runtime.registration->CaptureNodeRegistration("layer");
  runtime.nodes->RegisterNode("layer", &failed);
  const std::string ofFailed = effects.RegisterEffectObject("layer", effect, "", {}, true);
  runtime.registration->RollbackNodeRegistration("layer", &failed, memo);
  EXPECT_EQ(effects.LayerEffectCount("layer"), 2u);
  EXPECT_TRUE(effects.HasEffectObject(unlisted));
  EXPECT_FALSE(effects.HasEffectObject(ofFailed));
  runtime.registration->UnregisterNode("layer");
  EXPECT_FALSE(effects.HasEffectObject(unlisted));
  EXPECT_FALSE(effects.SetEffectObjectVisible(id, true));
}

TEST_F(EffectObjectsTest, ConstantsTakeAsManyNumbersAsTheyHave) {
  EXPECT_THAT(effects.EffectMaterialConstant(id, 0, "tint"), ElementsAre(1, 1, 1, 1));
  EXPECT_TRUE(effects.SetEffectMaterialConstant(id, 0, "tint", Floats{1, 2, 3, 4, 5, 6}));
  EXPECT_TRUE(effects.SetEffectMaterialConstant(id, 0, "g_Tint", Floats{7, 8}));
  EXPECT_THAT(effects.EffectMaterialConstant(id, 0, "tint"), ElementsAre(7, 8, 3, 4));
  EXPECT_TRUE(effects.SetEffectMaterialProperty(id, "angle", Floats{180}, true));
  EXPECT_FLOAT_EQ(material->constants["g_Angle"][0], 3.1415927f);

  EXPECT_FALSE(effects.SetEffectMaterialProperty(id, "tint", Floats(5), false));
  EXPECT_FALSE(effects.SetEffectMaterialConstant(id, 0, "other", Floats{1}));
  for (const std::size_t pass : {1, 3}) {
    EXPECT_FALSE(effects.SetEffectMaterialConstant(id, pass, "tint", Floats{1}));
    EXPECT_THAT(effects.EffectMaterialConstant(id, pass, "tint"), IsEmpty());
  }
}

TEST_F(EffectObjectsTest, AWriteHoldsUntilWhatIsBoundChangesAgain) {
  auto angle = std::make_unique<DynamicValue>(1.0f), shown = std::make_unique<DynamicValue>(true);
  DynamicValue &boundAngle = *angle, &boundShown = *shown;
  runtime.materials->RegisterMaterialConstant(material, "g_Angle", std::move(angle), nullptr);
  boundAngle.update(2.0f);
  effects.SetEffectMaterialConstant(id, 0, "angle", Floats{5});
  runtime.Tick(0.1);
  EXPECT_EQ(material->constants["g_Angle"], 5.0f);
  boundAngle.update(3.0f);
  runtime.Tick(0.1);
  EXPECT_EQ(material->constants["g_Angle"], 3.0f);

  EXPECT_TRUE(effects.SetEffectObjectVisible(id, true));
  EXPECT_FALSE(Mutated());
  runtime.cards->RegisterEffectVisibility(effect, std::move(shown));
  EXPECT_TRUE(effects.SetEffectObjectVisible(id, false));
  EXPECT_FALSE(boundShown.getBool() || effects.EffectObjectVisible(id));
  EXPECT_TRUE(Mutated());
}

TEST_F(EffectObjectsTest, AFunctionQueuesItsClears) {
  effect->functions = {{"wipe", {{"_rt_trail", {0, 1, 0, 1}}}}};
  EXPECT_FALSE(effects.RunEffectFunction(id, "other"));
  EXPECT_TRUE(effects.RunEffectFunction(id, "wipe") && effects.RunEffectFunction(id, "wipe"));
  ASSERT_EQ(scene.effectClears.size(), 1u);
  EXPECT_EQ(scene.effectClears[0].target, "_rt_trail");
}

}  // namespace
}  // namespace zadaradud
