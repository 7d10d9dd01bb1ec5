#include <gmock/gmock.h>

#include <chrono>

#include "Scene/Parse/Layers/AddLayer.h"
#include "Scene/Parse/Layers/BuildLayers.h"
#include "Scene/Parse/Materials/TestMaterials.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

class AddShapeQuadTest : public testing::MaterialTest {
 protected:
  AddShapeQuadTest() {
    ctx_.canvasHeight = 100;
    for (const auto& [name, blending] :
         {std::pair<std::string, std::string>("under", "normal"), {"over", "additive"}}) {
      WriteShader(name, "void main() { gl_FragColor = vec4(1.0); }\n");
      assets_.Write(name + ".json",
                    R"({"passes": [{"shader": ")" + name + R"(", "blending": ")" + blending + R"("}]})");
      assets_.Write("effects/" + name + ".json", R"({"passes": [{"material": ")" + name + R"(.json"}]})");
    }
  }

  const SceneMesh* Build(const std::string& effects) {
    nlohmann::json object;
    EXPECT_TRUE(ParseJson(R"({"shape": "quad", "parallaxDepth": "0.5 0.25", "effects": [)" + effects + "]}", object));
    const EntryPlan plan{.kind = EntryKind::Shape, .mode = EntryMode::NodeOnly, .id = 1, .name = "shape"};
    AddLayer(ctx_, ctx_.layers.size(), object, plan);
    AddShapeQuad(ctx_, object, plan);
    return ctx_.layers.back().node->mesh.get();
  }
};

TEST_F(AddShapeQuadTest, ShowsTheLastEffectThatTheUserLeavesOn) {
  const std::string effects =
      R"({"file": "effects/under.json"}, {"file": "effects/over.json", "visible": {"user": "glow", "value": true}})";
  for (const auto& [glow, shader] : {std::pair(true, "over"), {false, "under"}}) {
    GiveRuntime({{"glow", RuntimeScalarValue::Bool(glow)}});
    const SceneMesh* const mesh = Build(effects);
    ASSERT_TRUE(mesh);
    EXPECT_EQ(mesh->FirstMaterial()->name, shader);
    // What lets others shine through has its place among the layers that are sorted by depth.
    EXPECT_EQ(ctx_.layers.back().node->drawFlags.sortClass, glow ? 1 : 0);
  }
  EXPECT_FALSE(Build(R"({"file": "effects/over.json", "visible": {"user": "glow", "value": true}})"));
}

TEST_F(AddShapeQuadTest, CornersLieWhereTheEffectHasThem) {
  const SceneMesh* const mesh = Build(R"({"file": "effects/under.json", "passes": [{"constantshadervalues":
      {"point0": "0 1", "point1": "1 1", "point2": "0.75 0", "point3": "0.25 0.5"}}]})");
  ASSERT_TRUE(mesh);
  const auto data = mesh->submeshes->front().vertexArrays[0].Data();
  std::vector<std::vector<float>> corners;
  for (int i = 0; i < 4; ++i) corners.push_back({data[i * 8], data[i * 8 + 1], data[i * 8 + 4], data[i * 8 + 5]});
  EXPECT_THAT(corners, ElementsAre(ElementsAre(-50, -50, 0, 1), ElementsAre(-25, 0, 0.25, 0.5),
                                   ElementsAre(50, -50, 1, 1), ElementsAre(25, 50, 0.75, 0)));
}

TEST_F(AddShapeQuadTest, MovesWithThePointerAsPicturesDo) {
  WPShaderValueUpdater updater(*ctx_.scene, std::chrono::system_clock::now);
  ctx_.shaderValueUpdater = &updater;
  ASSERT_TRUE(Build(R"({"file": "effects/under.json"})"));
  EXPECT_EQ(updater.NodeParallaxDepth(ctx_.layers.back().node.get()), (Vector2f{0.5f, 0.25f}));
}

}  // namespace
}  // namespace zadaradud
