#include "Scene/MetalRender/Draws/ResourcePlan.h"

#include <gtest/gtest.h>

#include <array>

namespace zadaradud::metal {
namespace {

TEST(CustomShaderTextureSlot, KnowsThirteenSlotsByOneNameEach) {
  EXPECT_EQ(render::CustomShaderTextureSlot("g_Texture0"), 0u);
  EXPECT_EQ(render::CustomShaderTextureSlot("g_Texture12"), 12u);
  for (const char* name : {"g_Texture", "g_Texture13", "g_Texture01", "g_Texture+1", "g_Texture1x", "g_Texture-0",
                           "g_Texture99999999999999999999", "Texture1"})
    EXPECT_FALSE(render::CustomShaderTextureSlot(name)) << name;
}

TEST(ResourcePlan, SaysWhatAProgramMayNotBind) {
  MetalShaderReflection reflection;
  reflection.uniformBlocks = {{.name = "GlobalUniforms", .size = 16}};
  reflection.activeTextureSlots = {0, 4};
  MetalResourcePlan plan;
  std::string error;
  const auto bind = [&](SceneMetalBinding binding) {
    const SceneMetalStage stage{.fragment = true, .source = "", .bindings = {std::move(binding)}};
    error.clear();
    return BuildMetalResourcePlan(std::array{stage}, reflection, 4, plan, error);
  };

  EXPECT_TRUE(bind({.name = "g_Texture0", .kind = MetalSlotKind::Texture, .slot = 7}));
  EXPECT_EQ(plan.slots[0].texture.fragment, 7);
  EXPECT_EQ(plan.slots[0].texture.vertex, -1);
  EXPECT_TRUE(bind({.name = "g_Texture5", .kind = MetalSlotKind::Texture})) << "it never samples that slot";
  EXPECT_TRUE(bind({.name = "g_Lookup", .kind = MetalSlotKind::Texture, .slot = 2}));
  EXPECT_EQ(plan.unknownTextures["g_Lookup"].fragment, 2);

  const struct {
    SceneMetalBinding binding;
    const char* error;
  } refused[] = {
      {{.name = "g_Texture0", .set = 1}, "a shader binds a resource outside descriptor set 0"},
      {{.name = "GlobalUniforms", .kind = MetalSlotKind::Texture},
       "a shader binds its uniform block as something other than a buffer"},
      {{.name = "g_Texture4", .kind = MetalSlotKind::Texture},
       "a shader samples texture slot 4, which the material does not have"},
      {{.name = "g_Texture0", .kind = MetalSlotKind::Buffer}, "a shader binds a texture as a buffer"},
      {{.name = "g_Lookup", .kind = MetalSlotKind::Buffer},
       "a shader binds a resource the native renderer does not recognise: g_Lookup"},
  };
  for (const auto& [binding, text] : refused) {
    EXPECT_FALSE(bind(binding));
    EXPECT_EQ(error, text);
  }
}

}  // namespace
}  // namespace zadaradud::metal
