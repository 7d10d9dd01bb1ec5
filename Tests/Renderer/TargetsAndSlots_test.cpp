// What becomes of the pictures in targets, and of those in a shader's slots, when they are not what was planned for.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "Scripting/Engine/TestPatience.h"
#include "Tests/Renderer/SteppedPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"

namespace wallpapers {
namespace {

class TargetsAndSlots : public ::testing::Test {
 protected:
  static constexpr int kSide = 32;

  // A material with that shader for its pixels.
  std::string materialOf(const std::string& fragment, const std::vector<std::string>& textures = {}) {
    const std::string name = folder.path() + "/shaders/own";
    std::filesystem::copy_file(folder.path() + "/shaders/tint.vert", name + ".vert");
    std::ofstream(name + ".frag") << "varying vec2 v_TexCoord;\n" << fragment << "\n";
    return folder.material("own", "normal", textures);
  }

  static int green(const SteppedPlayer::Pixels& pixels) { return int(pixels[1]); }  // in the top left corner

  const zadaradud::testing::LogCapture quiet_;
  const zadaradud::testing::PatientScripts patient_;
  WallpaperFolder folder{kSide, kSide};
  const std::string picture = folder.borrow("afterglow/materials/lamp.png");
};

// A clock with an effect needs targets of another size whenever its digits get wider.
TEST_F(TargetsAndSlots, AFeedbackBufferGoesOnWhileATextWithAnEffectGrows) {
  const std::string brighter = materialOf(R"(uniform sampler2D g_Texture0; // {"hidden":true}
void main() { gl_FragColor = vec4(texSample2D(g_Texture0, v_TexCoord).rgb + 10.0 / 255.0, 1.0); })");
  const auto from = [](const char* name) { return Json::array({{{"name", name}, {"index", 0}}}); };
  const auto buffer = [](const char* name) {
    return Json{{"name", name}, {"format", "rgba_backbuffer"}, {"unique", true}};
  };
  const std::string white = folder.material("tint", "normal", {}, {{"color", "1 1 1"}});
  const Json passes = Json::array({{{"material", brighter}, {"bind", from("before")}, {"target", "now"}},
                                   {{"command", "copy"}, {"source", "now"}, {"target", "before"}},
                                   {{"material", white}, {"bind", from("now")}}});
  const std::string feedback = folder.effect(passes, Json::array({buffer("before"), buffer("now")}));
  folder.addPicture(picture, kSide, kSide)["effects"].push_back({{"file", feedback}});
  folder.scene["objects"].push_back(
      {{"id", 2},
       {"name", "Counter"},
       {"origin", "16 -200 0"},
       {"font", "systemfont_arial"},
       {"pointsize", 4},
       {"text", {{"value", "0"}, {"script", "export function update(text) { return text + '0'; }"}}},
       {"effects", Json::array({{{"file", folder.effectOf("tint")}}})}});

  SteppedPlayer player({folder.project(), kSide, kSide});
  for (int frame = 1; frame <= 8; ++frame) EXPECT_EQ(green(player.frame()), 10 * frame);
}

// Their buffers have one name and size, and yet each finds there what it has drawn.
TEST_F(TargetsAndSlots, StillLayersWithOneEffectAreDrawnOnce) {
  const std::string blur = folder.material("blur");
  const Json passes = Json::array({{{"material", blur}, {"target", "soft"}},
                                   {{"material", blur}, {"bind", Json::array({{{"name", "soft"}, {"index", 0}}})}}});
  const std::string effect = folder.effect(passes, Json::array({{{"name", "soft"}, {"format", "rgba8888"}}}));
  for (int layer = 0; layer < 2; ++layer)
    folder.addPicture(picture, kSide, kSide)["effects"].push_back({{"file", effect}});
  folder.addPicture(picture, 8, 8)["origin"] = keyframes({0, 0, 0}, {30, 30, 0}, 0, 900);

  SteppedPlayer player({folder.project(), kSide, kSide});
  for (int frame = 0; frame < 5; ++frame) player.frame();
  EXPECT_EQ(player.renderer().LastFrameWork().renderPasses, 1u);
}

TEST_F(TargetsAndSlots, AShaderThatComparesWithAPictureWithoutDepthFindsNoShadow) {
  const std::string lit = materialOf(R"(uniform sampler2DComparison g_Texture0; // {"hidden":true}
void main() { gl_FragColor = vec4(CAST3(texSample2DCompare(g_Texture0, v_TexCoord, 0.5)), 1.0); })",
                                     {picture});
  folder.addLayer(folder.model(lit, kSide, kSide));
  SteppedPlayer player({folder.project(), kSide, kSide});
  EXPECT_EQ(green(player.frame()), 255);
}

}  // namespace
}  // namespace wallpapers
