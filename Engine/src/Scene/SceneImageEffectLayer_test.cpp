#include "Scene/SceneImageEffectLayer.h"

#include <gtest/gtest.h>

#include <random>
#include <stdexcept>

namespace zadaradud {
namespace {

const std::string chainInput = "_rt_effect_pingpong_a_7", chainOutput = "_rt_effect_pingpong_b_7";

SceneImageEffectNode Pass(const std::string& target, std::vector<std::string> textures) {
  auto node = std::make_shared<SceneNode>();
  node->AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
  SceneMaterial material;
  material.textures = std::move(textures);
  node->mesh->AddMaterial(std::move(material));
  return {.target = target, .node = std::move(node)};
}

const std::vector<std::string>& TexturesOf(const SceneImageEffectNode& pass) {
  return pass.node->mesh->materials[0]->textures;
}

// Blurs the picture so far into a buffer of its own, and puts both together.
std::shared_ptr<SceneImageEffect> Glow() {
  auto effect = std::make_shared<SceneImageEffect>();
  effect->passes = {Pass("_rt_blur", {chainInput}), Pass(chainOutput, {chainInput, "_rt_blur"})};
  return effect;
}

struct Chain {
  SceneImageEffectLayer layer{"first", "second"};
  SceneMesh quad{MeshUpdate::Static};

  void Resolve() { layer.ResolveEffect(quad, "effect"); }
};

TEST(SceneImageEffectLayer, EachActiveEffectReadsWhatTheOneBeforeWrote) {
  Chain chain;
  chain.layer.finalCamera = "global";
  chain.layer.SetFinalBlend(BlendMode::Additive);
  chain.layer.FinalNode().SetTranslate({1, 2, 3});
  for (int i = 0; i < 5; ++i) chain.layer.AddEffect(Glow());

  std::mt19937 engine(5);
  for (int round = 0; round < 200; ++round) {
    std::vector<SceneImageEffect*> shown;
    for (std::size_t i = 0; i < 5; ++i) {
      SceneImageEffect& effect = *chain.layer.GetEffect(i);
      effect.visible = engine() % 2 == 0;
      if (effect.visible) shown.push_back(&effect);
    }
    for (int again = 0; again < 2; ++again) {
      chain.Resolve();
      std::string picture = "first";
      for (const SceneImageEffect* effect : shown) {
        const SceneImageEffectNode &blur = effect->passes[0], &mix = effect->passes[1];
        const bool last = effect == shown.back();
        EXPECT_EQ(TexturesOf(blur)[0], picture);
        EXPECT_EQ(blur.target, "_rt_blur");
        EXPECT_EQ(TexturesOf(mix), (std::vector<std::string>{picture, "_rt_blur"}));
        EXPECT_EQ(mix.target, last ? "_rt_default" : picture == "first" ? "second" : "first");
        EXPECT_EQ(mix.node->camera, last ? "global" : "effect");
        EXPECT_EQ(mix.node->Translate(), (last ? Vector3f{1, 2, 3} : Vector3f{}));
        EXPECT_EQ(mix.node->mesh->materials[0]->blendMode, last ? BlendMode::Additive : BlendMode::Normal);
        picture = mix.target;
      }
      EXPECT_EQ(chain.layer.ResolvedFinalRenderNode(), shown.empty() ? nullptr : shown.back()->passes[1].node.get());
    }
  }
}

TEST(SceneImageEffectLayer, AFallbackRunsOnlyWhileNothingElseDoes) {
  Chain chain;
  chain.layer.AddEffect(Glow());
  chain.layer.AddEffect(nullptr);
  chain.layer.AddEffect(Glow());
  SceneImageEffect &ordinary = *chain.layer.GetEffect(0), &fallback = *chain.layer.GetEffect(2);
  fallback.fallback = true;
  chain.Resolve();
  EXPECT_TRUE(ordinary.active);
  EXPECT_FALSE(fallback.active);
  ordinary.visible = false;
  chain.Resolve();
  EXPECT_FALSE(ordinary.active);
  EXPECT_TRUE(fallback.active);
  EXPECT_EQ(TexturesOf(ordinary.passes[1])[0], chainInput);  // nothing of the last wiring stays
  EXPECT_THROW(chain.layer.GetEffect(3), std::out_of_range);
}

TEST(SceneImageEffectLayer, ASwapKeepsTheBufferThatItGoesThrough) {
  Chain chain;
  chain.layer.AddEffect(Glow());
  chain.layer.GetEffect(0)->commands = {{.destination = chainInput + "_swap", .source = "_rt_trail"},
                                        {.destination = "_rt_trail", .source = chainInput},
                                        {.destination = chainInput, .source = chainInput + "_swap"}};
  chain.Resolve();
  const std::vector<SceneImageEffect::Command>& commands = chain.layer.GetEffect(0)->commands;
  EXPECT_EQ(commands[0].destination, chainInput + "_swap");
  EXPECT_EQ(commands[1].source, "first");
  EXPECT_EQ(commands[2].destination, "first");
  EXPECT_EQ(commands[2].source, chainInput + "_swap");
}

TEST(SceneImageEffectLayer, TheFinalDrawTakesItsMeshAndDepthFromTheLayer) {
  Chain chain;
  chain.layer.AddEffect(Glow());
  chain.layer.GetEffect(0)->passes.insert(chain.layer.GetEffect(0)->passes.begin(), SceneImageEffectNode{});
  chain.layer.SetFinalMeshDynamic(MeshUpdate::Growing);
  chain.layer.finalDepthOverride = {true, false};
  chain.layer.finalDepthTestOverride = false;
  chain.Resolve();  // the empty pass is left out
  const SceneMesh& mesh = *chain.layer.ResolvedFinalRenderNode()->mesh;
  EXPECT_EQ(mesh.update, MeshUpdate::Growing);
  EXPECT_EQ(mesh.submeshes, chain.layer.FinalMesh().submeshes);
  EXPECT_FALSE(mesh.materials[0]->depthTest);
  EXPECT_FALSE(mesh.materials[0]->depthWrite);
  EXPECT_EQ(chain.layer.GetEffect(0)->passes[1].node->mesh->submeshes, chain.quad.submeshes);
}

}  // namespace
}  // namespace zadaradud
