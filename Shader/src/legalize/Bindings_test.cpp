#include "legalize/Bindings.h"

#include "legalize/TestProgram.h"

namespace xlat::legalize::bindings {
namespace {

const std::string kVertex = "uniform float u_Size;\nvoid main() { gl_Position = CAST4(u_Size); }\n";
const std::string kFragment = "\nvoid main() { gl_FragColor = CAST4(1); }\n";

std::vector<std::uint32_t> numbers(const ProgramLayout& layout) {
  std::vector<std::uint32_t> all = {layout.block ? layout.block->binding : 99};
  for (const TexturePlan& texture : layout.textures) {
    all.push_back(texture.binding.texture);
    all.push_back(texture.binding.sampler);
  }
  return all;
}

TEST(Bindings, SlotsKeepTheirNumberAndTheRestFillsTheGaps) {
  const std::string fragment = "uniform sampler2D g_Texture0, g_Texture2, mask;\nuniform float u_Size;" + kFragment;
  EXPECT_EQ(numbers(legal(kVertex, fragment).layout), (std::vector<std::uint32_t>{1, 0, 3, 2, 4, 5, 6}));
  EXPECT_EQ(numbers(legalize_stage(request::StageKind::Fragment, fragment)->second),
            (std::vector<std::uint32_t>{1, 0, 4, 2, 5, 3, 6}));
  EXPECT_EQ(numbers(legal(kVertex, "uniform sampler2D g_Texture40;" + kFragment).layout),
            (std::vector<std::uint32_t>{0, 40, 1}));
}

TEST(Bindings, AuthorsMayAskForOne) {
  const std::string both = "layout(binding = 5) uniform float a;\nlayout(std140, binding=+5) uniform float b;";
  EXPECT_EQ(numbers(legal(kVertex, both + kFragment).layout), (std::vector<std::uint32_t>{5}));

  const struct {
    std::string declarations;
    const char* message;
  } cases[] = {
      {"layout(binding = 5) uniform float a;\nlayout(binding = 6) uniform float b;",
       "conflicting explicit GlobalUniforms descriptor bindings: `a` asks for 5 and `b` for 6"},
      {"uniform sampler2D g_Texture1;\nlayout(binding = 1) uniform samplerCube env;",
       "descriptor binding 1: two incompatible resources claim it, texture `g_Texture1` and sampler uniform `env`"},
      {"uniform sampler2D g_Texture01;",
       "texture `g_Texture01` has a non-canonical slot suffix: write `g_TextureN` with N in plain decimal digits, "
       "without leading zeros"},
  };
  for (const auto& each : cases)
    EXPECT_EQ(refusal({.vertex = kVertex, .fragment = each.declarations + kFragment}), each.message);
  EXPECT_EQ(refusal({.fragment = "uniform sampler2D g_Texture40;" + kFragment}),
            "descriptor binding 40 of texture `g_Texture40` is above the highest binding 31");
}

}  // namespace
}  // namespace xlat::legalize::bindings
