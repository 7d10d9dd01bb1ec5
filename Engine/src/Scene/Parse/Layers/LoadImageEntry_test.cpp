#include "Scene/Parse/Layers/LoadImageEntry.h"

#include <gmock/gmock.h>

#include "Scene/Parse/Effects/EffectBuffers.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Materials/TestMaterials.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

class LoadImageEntryTest : public testing::MaterialTest {
 protected:
  LoadImageEntryTest() {
    ctx_.canvasWidth = 200;
    ctx_.canvasHeight = 100;
    ctx_.effectCameraNode = std::make_shared<SceneNode>();
    WriteShader("picture",
                "uniform sampler2D g_Texture0;\nuniform sampler2D g_Texture1;\n"
                "void main() { gl_FragColor = texSample2D(g_Texture0, vec2(0.5, 0.5)) + "
                "texSample2D(g_Texture1, vec2(0.5, 0.5)); }\n");
    WriteMaterial("picture", R"("shader": "picture", "blending": "translucent", "textures": ["util/white"])");
    WriteMaterial("util/effectpassthrough", R"("shader": "picture")");
    assets_.Write("models/picture.json", R"({"material": "materials/picture.json", "width": 60, "height": 40})");
  }

  void WriteMaterial(const std::string& name, const std::string& pass) {
    assets_.Write("materials/" + name + ".json", R"({"passes": [{)" + pass + "}]}");
  }

  // Builds a layer with the model "picture" and these members; null when it fails.
  SceneNode* Build(const std::string& members, std::int32_t id = 7) {
    nlohmann::json object;
    EXPECT_TRUE(ParseJson(
        R"({"image": "models/picture.json", "origin": "100 50 0", "id": )" + std::to_string(id) + ", " + members + "}",
        object));
    EntryPlan plan{.kind = EntryKind::Image, .mode = EntryMode::Build, .id = id, .name = "layer"};
    plan.referenced = needed_;
    return LoadImageEntry(ctx_, ctx_.layers.size(), object, plan, general_) ? ctx_.layers.back().node.get() : nullptr;
  }

  SceneImageEffectLayer& Chain(const SceneNode& node) { return *ctx_.scene->FindCamera(node.camera)->effectLayer; }

  static std::vector<float> Corner(const SceneMesh& mesh, std::size_t corner) {
    const auto data = mesh.submeshes->front().vertexArrays[0].Data();
    return {data[corner * 8], data[corner * 8 + 1], data[corner * 8 + 4], data[corner * 8 + 5]};
  }

  wpscene::WPSceneGeneral general_;
  bool needed_ = false;
};

TEST_F(LoadImageEntryTest, APlainLayerIsAQuadInItsPlace) {
  const SceneNode* node = Build(R"("color": "0.5 1 0.25", "alpha": 0.5, "alignment": "topleft", "scale": "2 1 1")");
  ASSERT_TRUE(node);
  // The authored point is the corner, so the centre lies half a layer to the right and down.
  EXPECT_EQ(node->Translate(), (Vector3f{160, 30, 0}));
  EXPECT_EQ(node->camera, "");
  EXPECT_EQ(node->drawFlags.sortClass, 1);
  EXPECT_THAT(Corner(*node->mesh, 1), ElementsAre(-30, 20, 0, 0));
  EXPECT_THAT(Corner(*node->mesh, 2), ElementsAre(30, -20, 1, 1));
  const SceneMaterial& material = *node->mesh->FirstMaterial();
  EXPECT_EQ(material.blendMode, BlendMode::Translucent);
  EXPECT_EQ(material.constants.at("g_Color4"), (ShaderValue{0.5, 1, 0.25, 0.5}));
}

TEST_F(LoadImageEntryTest, AFullscreenLayerCoversTheCanvasWhereverItIs) {
  assets_.Write("models/picture.json", R"({"material": "materials/picture.json", "fullscreen": true})");
  for (const bool live : {false, true}) {
    if (live) GiveRuntime({});
    const SceneNode* node = Build(R"("origin": "7 8 9", "scale": "3 3 3", "angles": "0 0 1")");
    ASSERT_TRUE(node);
    EXPECT_EQ(node->WorldTrans(), SceneNode::LocalTransOf({100, 50, 0}, {1, 1, 1}, {})) << live;
    EXPECT_EQ(*node->ChildFrame(), SceneNode::LocalTransOf({7, 8, 9}, {3, 3, 3}, {0, 0, 1}));
    EXPECT_THAT(Corner(*node->mesh, 3), ElementsAre(100, 50, 1, 0));
    EXPECT_EQ(node->camera, "fullscreen");
  }
}

TEST_F(LoadImageEntryTest, AnEffectBindsItsBufferAndSwapsIt) {
  WriteMaterial("trail", R"("shader": "picture")");
  assets_.Write("effects/trail/effect.json", R"({
    "fbos": [{"name": "last", "format": "rgba8888", "scale": 2}],
    "passes": [{"material": "materials/trail.json", "target": "last",
                "bind": [{"name": "previous", "index": 0}, {"name": "last", "index": 1},
                         {"name": "last", "index": -1}, {"name": "last", "index": 13}]},
               {"command": "swap", "target": "previous", "source": "last"},
               {"material": "materials/trail.json", "bind": [{"name": "last", "index": 0}]}]})");
  const SceneNode* node = Build(R"("effects": [{"file": "effects/trail/effect.json"}])");
  ASSERT_TRUE(node);

  const std::string buffer = EffectBufferName("last", 7, 0);
  EXPECT_EQ(ctx_.scene->renderTargets.at(buffer).width, 30);
  const PingPong pictures("__effect_layer_7");
  SceneImageEffectLayer& chain = Chain(*node);
  ASSERT_EQ(chain.EffectCount(), 1u);
  const SceneImageEffect& effect = *chain.GetEffect(0);
  ASSERT_EQ(effect.passes.size(), 2u);
  EXPECT_EQ(effect.passes[0].target, buffer);
  EXPECT_EQ(effect.passes[1].target, pictures.write);
  EXPECT_THAT(effect.passes[0].node->mesh->FirstMaterial()->textures, ElementsAre(pictures.read, buffer));
  std::vector<std::string> copies;
  for (const auto& copy : effect.commands) copies.push_back(copy.destination + " < " + copy.source);
  EXPECT_THAT(copies, ElementsAre(pictures.read + "_swap < " + buffer, buffer + " < " + pictures.read,
                                  pictures.read + " < " + pictures.read + "_swap"));

  // The layer draws itself plainly into the chain, and the chain's end blends with the scene.
  EXPECT_EQ(node->mesh->FirstMaterial()->blendMode, BlendMode::Normal);
  chain.ResolveEffect(ctx_.scene->quad, "effect");
  EXPECT_EQ(effect.passes[1].node->mesh->FirstMaterial()->blendMode, BlendMode::Translucent);
  EXPECT_EQ(*node->renderOverride, Matrix4d::Identity());
}

TEST_F(LoadImageEntryTest, ALayerWithoutItsLightIsNotDrawn) {
  WriteMaterial("picture", R"("shader": "picture", "combos": {"LIGHTING": 1})");
  const SceneNode* node = Build(R"("colorBlendMode": 2)");
  ASSERT_TRUE(node);
  const SceneMaterial& lit = *Chain(*node).GetEffect(0)->passes[0].node->mesh->FirstMaterial();
  EXPECT_THAT(lit.defines, ::testing::IsSupersetOf({"LIGHTING", "PRELIGHTING", "BLENDMODE"}));
  EXPECT_THAT(node->mesh->FirstMaterial()->defines, ::testing::Not(Contains("LIGHTING")));

  // The layer's shader goes while its effects are built, so that it can't be lit any more.
  WriteMaterial("absent", R"("shader": "absent")");
  assets_.Write("effects/absent.json", R"({"passes": [{"material": "materials/absent.json"}]})");
  const fs::MissingFileObserver removeShader = [this](std::string_view path) {
    if (path.ends_with("absent.vert")) std::filesystem::remove(assets_.folder() / "shaders/picture.frag");
  };
  const fs::MissingFileObserver* const before = std::exchange(fs::t_missing_file_observer, &removeShader);
  EXPECT_FALSE(Build(R"("effects": [{"file": "effects/absent.json"}])", 8));
  fs::t_missing_file_observer = before;
  ASSERT_EQ(ctx_.layers.size(), 2u);
  EXPECT_EQ(ctx_.layers.back().node->mesh, nullptr);
}

TEST_F(LoadImageEntryTest, ACompositionHoldsItsChildrenAndWhatOthersRead) {
  WriteMaterial("util/composelayer", R"("shader": "picture")");
  assets_.Write("models/util/composelayer.json", R"({"material": "materials/util/composelayer.json"})");
  const std::string compose = R"("image": "models/util/composelayer.json", "size": "50 30")";
  EXPECT_TRUE(Build(compose)->suppressOwnDraw);

  needed_ = true;
  ctx_.textureReferencedIds = {9};
  const SceneNode* holder = Build(compose + R"(, "copybackground": false)", 9);
  ASSERT_TRUE(holder);
  const SceneCamera& camera = *ctx_.scene->FindCamera(holder->camera);
  EXPECT_TRUE(camera.compositeCamera && !camera.noParallax && camera.Node().get() == holder);
  EXPECT_TRUE(holder->hasLayerComposite && holder->suppressOwnDraw);
  EXPECT_EQ(ctx_.scene->renderTargets.at("_rt_imageLayerComposite_9").width, 50);
  ASSERT_EQ(camera.effectLayer->EffectCount(), 1u);
  EXPECT_TRUE(camera.effectLayer->GetEffect(0)->fallback);
}

TEST_F(LoadImageEntryTest, EffectsOfAnEndlessLayerWorkOnAPictureThatATextureCanHold) {
  for (const auto& [size, width, height] :
       {std::tuple{"1e8 10", 16384, 1}, {"1e30 1e30", 8192, 8192}, {"9000 10", 9000, 10}}) {
    const SceneNode* layer = Build(R"("colorBlendMode": 4, "size": ")" + std::string(size) + "\"");
    ASSERT_TRUE(layer) << size;
    const SceneRenderTarget& target = ctx_.scene->renderTargets.at(PingPong(layer->camera).read);
    EXPECT_EQ(std::pair(target.width, target.height), std::pair(width, height)) << size;
  }
}

TEST_F(LoadImageEntryTest, LayersOfOneIdHaveTheirOwnEffects) {
  const SceneNode* first = Build(R"("colorBlendMode": 4)");
  const SceneImageEffectLayer* chain = &Chain(*first);
  const SceneNode* second = Build(R"("colorBlendMode": 4)");
  EXPECT_EQ(&Chain(*first), chain);
  EXPECT_NE(&Chain(*second), chain);
}

TEST_F(LoadImageEntryTest, BlendingModesEndTheChain) {
  EXPECT_EQ(Build(R"("colorBlendMode": 31)")->mesh->FirstMaterial()->blendMode, BlendMode::Additive);
  const SceneNode* blended = Build(R"("colorBlendMode": 4)");
  ASSERT_TRUE(blended);
  EXPECT_THAT(Chain(*blended).GetEffect(0)->passes[0].node->mesh->FirstMaterial()->defines, Contains("BLENDMODE"));
}

TEST(EffectBuffers, TakeTheirSizeFromTheLayerUnlessTheySayOtherwise) {
  using Fbo = wpscene::WPEffectFbo;
  const auto extent = [](Fbo buffer, float width, float height) { return FixedEffectFboExtent(buffer, width, height); };
  EXPECT_EQ(extent(Fbo{}, 800, 600), std::nullopt);
  EXPECT_EQ(extent(Fbo{.width = 5000}, 800, 600), std::nullopt);
  EXPECT_EQ(extent(Fbo{.width = 1024}, 800, 600), (Vector2i{1024, 600}));
  EXPECT_EQ(extent(Fbo{.fit = 512}, 2000, 1000), (Vector2i{512, 256}));
  EXPECT_EQ(extent(Fbo{.fit = 512}, 100, 200), (Vector2i{100, 200}));
  EXPECT_EQ(extent(Fbo{.scale = 2, .width = 6, .height = 6}, 800, 600), (Vector2i{4, 4}));
  EXPECT_EQ(EffectBufferName("blur", 7, 2), "_rt_blur_7_2_named");
  EXPECT_EQ(EffectBufferName("_rt_x", 7, 2), "_rt_x_7_2");
}

}  // namespace
}  // namespace zadaradud
