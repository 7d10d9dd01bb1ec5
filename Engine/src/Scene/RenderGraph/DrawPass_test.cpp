#include "Scene/RenderGraph/DrawPass.h"

#include <gmock/gmock.h>

namespace zadaradud::rg {
namespace {

TEST(DrawPass, RebindsOnlySlotsThatTheDrawHas) {
  DrawPass pass({});
  pass.desc.textures = {"a", ""};
  pass.setDescTex(1, "b");
  pass.setDescTex(2, "c");
  EXPECT_THAT(pass.desc.textures, ::testing::ElementsAre("a", "b"));
}

TEST(DrawPass, TakesAnImpossibleSampleCountAsOne) {
  for (const std::uint32_t count : {2u, 4u, 8u, 16u, 32u, 64u}) EXPECT_EQ(NormalizeSampleCount(count), count);
  for (const std::uint32_t count : {0u, 1u, 3u, 6u, 128u}) EXPECT_EQ(NormalizeSampleCount(count), 1u);
}

}  // namespace
}  // namespace zadaradud::rg
