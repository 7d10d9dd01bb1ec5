#include "Scene/Parse/Materials/MaterialCombos.h"

#include <gmock/gmock.h>

#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/Materials/TestMaterials.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::Pair;

using MaterialCombosTest = testing::MaterialTest;

TEST_F(MaterialCombosTest, TellTheShaderOfTheScene) {
  const auto record = Record(R"("shader": "plain", "combos": {"HDR": 7, "OWN": -3, "REVERSEDEPTH": 5})");
  EXPECT_THAT(MaterialCombos(ctx_, record, {}, BlendMode::Normal),
              ElementsAre(Pair("HDR", "0"), Pair("OWN", "-3"), Pair("REVERSEDEPTH", "5"), Pair("SCENE_ORTHO", "1")));

  Scene& scene = *ctx_.scene;
  scene.hdr = true;
  scene.lightConfig = {.spot = 2, .spotShadowCookie = 1};
  scene.renderTargets["_rt_default"].sampleCount = 4;
  ctx_.orthographic = false;
  ctx_.shadowCasting = true;
  const ShaderTextMap lit = MaterialCombos(ctx_, record, {}, BlendMode::AlphaToCoverage);
  EXPECT_THAT(lit,
              ElementsAre(Pair("ALPHATOCOVERAGE", "1"), Pair("BACKBUFFER_MS", "1"), Pair("HDR", "1"),
                          Pair("LIGHTS_COOKIE", "1"), Pair("LIGHTS_DIRECTIONAL", "0"), Pair("LIGHTS_POINT", "0"),
                          Pair("LIGHTS_SHADOW_MAPPING", "1"), Pair("LIGHTS_SHADOW_MAPPING_QUALITY", "2"),
                          Pair("LIGHTS_SPOT", "2"), Pair("LIGHTS_SPOT_SHADOW_COOKIE", "1"), Pair("LIGHTS_TUBE", "0"),
                          Pair("OWN", "-3"), Pair("REVERSEDEPTH", "1"), Pair("SCENE_ORTHO", "0")));
  EXPECT_EQ(MaterialCombos(ctx_, record, {.reverseDepth = false}, BlendMode::Normal).at("REVERSEDEPTH"), "0");
}

}  // namespace
}  // namespace zadaradud
