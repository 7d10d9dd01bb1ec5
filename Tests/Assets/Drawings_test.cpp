// What the shared shaders draw, beside numbers that were worked out by hand or from the published formulas.
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <map>

#include "Platform/Gpu/TestValidation.h"
#include "Tests/Translation/Effect.h"
#include "preprocess/Preprocess.h"
#include "source/Source.h"

namespace translation {
namespace {

using Combos = std::vector<xlat::request::Combo>;
using Paint = std::function<Colour(float u, float v)>;

class SharedFiles : public xlat::source::IncludeSource {
 public:
  xlat::source::ReadResult read(std::string_view path) override {
    std::ifstream file(ZORVANE_TESTS "/../Assets/shaders/" + std::string(path), std::ios::binary);
    if (!file) return xlat::include::IncludeError{std::string(path), xlat::include::NotFound{}};
    return std::make_shared<const std::string>(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
  }
};

Effect sharedEffect(const std::string& name, const Combos& combos) {
  SharedFiles files;
  const auto stage = [&](xlat::request::StageKind kind, const char* extension) {
    return xlat::preprocess::preprocess_stage_with(kind, **files.read(name + extension), combos, files)->text;
  };
  return Effect(gpu::systemDevice(), stage(xlat::request::StageKind::Vertex, ".vert"),
                stage(xlat::request::StageKind::Fragment, ".frag"));
}

Paint plain(Colour colour) {
  return [colour](float, float) { return colour; };
}

Colour ramp(float u, float v) { return {u, v, 0.25f, 1}; }
Colour rampTimes(float u, float v, float factor) { return {u * factor, v * factor, 0.25f * factor, 1}; }

// One column of a 32 texels wide picture is white.
Colour line(float u, float) {
  const float on = int(u * 32) == 16;
  return {on, on, on, 1};
}

// How much of a texel's light the blur hands to the one so many steps away.
float bell(int steps) {
  constexpr float kShares[] = {0.2270f, 0.1946f, 0.1216f, 0.0541f, 0.0162f};
  return std::abs(steps) < 5 ? kShares[std::abs(steps)] : 0;
}

struct Drawing {
  std::string shader;
  Combos combos;
  std::map<std::string, std::vector<float>> uniforms;
  std::vector<Paint> textures;
  Paint expected;
};

void PrintTo(const Drawing& drawing, std::ostream* out) { *out << drawing.shader; }

const std::vector<float> kIdentity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
const std::vector<float> kHalf = {0.5f, 0, 0, 0, 0, 0.5f, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
const std::vector<float> kDouble = {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
const std::vector<float> kAround = {-0.1f, -0.1f, 0.1f, 0.1f};  // four samples whose mean is the middle

class Drawings : public testing::TestWithParam<Drawing> {};

TEST_P(Drawings, AreWhatTheirNamesSay) {
  const Drawing& drawing = GetParam();
  Effect effect = sharedEffect(drawing.shader, drawing.combos);
  for (const auto& [name, values] : drawing.uniforms) effect.set(name, values);
  for (size_t i = 0; i < drawing.textures.size(); ++i)
    if (drawing.textures[i]) effect.bind("g_Texture" + std::to_string(i), painted(32, 32, drawing.textures[i]));
  const Picture drawn = effect.draw(32, 32);
  // Near the border, samples fall outside the picture.
  for (uint32_t y = 6; y < 26; ++y)
    for (uint32_t x = 6; x < 26; ++x) {
      const Colour expected = drawing.expected((float(x) + 0.5f) / 32, (float(y) + 0.5f) / 32);
      for (size_t i = 0; i < 4; ++i)
        ASSERT_NEAR(drawn.at(x, y)[i], expected[i], 1.0f / 255) << x << ',' << y << " channel " << i;
    }
}

const Drawing kLayers[] = {
    {"genericimage2",
     {},
     {{"g_ModelViewProjectionMatrix", kIdentity}, {"g_Color4", {0.5f, 1, 0.4f, 0.5f}}},
     {ramp},
     [](float u, float v) {
       return Colour{u / 2, v, 0.1f, 0.5f};
     }},
    {"genericimage2",
     {{"SPRITESHEET", "1"}},  // the second of two frames that stand beside each other
     {{"g_ModelViewProjectionMatrix", kIdentity},
      {"g_Color4", {1, 1, 1, 1}},
      {"g_Texture0Resolution", {32, 32, 32, 32}},
      {"g_Texture0Translation", {0.5f, 0}},
      {"g_Texture0Rotation", {0.5f, 0, 0, 1}}},
     {ramp},
     [](float u, float v) { return ramp(0.5f + u / 2, v); }},
    {"genericimage2",
     {{"TEX0FORMAT", "9"}},  // a grey picture
     {{"g_ModelViewProjectionMatrix", kIdentity}, {"g_Color4", {1, 1, 0.5f, 1}}},
     {[](float u, float) {
       return Colour{u, 0, 0, 1};
     }},
     [](float u, float) {
       return Colour{u, u, u / 2, 1};
     }},
    {"genericimage2",
     {{"TEX0FORMAT", "8"}},  // a grey picture with its opacity
     {{"g_ModelViewProjectionMatrix", kIdentity}, {"g_Color4", {1, 1, 1, 1}}},
     {[](float u, float v) {
       return Colour{u, v, 0, 1};
     }},
     [](float u, float v) {
       return Colour{u, u, u, v};
     }},
    {"solidlayer",
     {},
     {{"g_ModelViewProjectionMatrix", kIdentity}, {"g_Color4", {0.2f, 0.4f, 0.6f, 0.5f}}},
     {plain({1, 1, 1, 1})},
     plain({0.2f, 0.4f, 0.6f, 0.5f})},
    {"util/effectpassthrough",
     {},
     {{"g_ModelViewProjectionMatrix", kIdentity}, {"g_Color4", {1, 1, 1, 1}}},
     {ramp},
     ramp},
    {"composelayer",  // a layer of half the screen's size sees its middle
     {},
     {{"g_ModelViewProjectionMatrix", kHalf}},
     {ramp},
     [](float u, float v) { return ramp(0.25f + u / 2, 0.25f + v / 2); }},
    {"passthrough",  // one that fills the screen, and the picture that its effects work on
     {},
     {{"g_EffectModelViewProjectionMatrixInverse", kDouble}},
     {ramp},
     ramp},
    {"util/fade", {}, {{"color", {0.1f, 0.2f, 0.3f}}, {"g_Alpha", {0.7f}}}, {}, plain({0.1f, 0.2f, 0.3f, 0.7f})},
};

const Drawing kBloom[] = {
    {"util/downsample_quarter_bloom",  // a quarter of the light is above the threshold
     {},
     {{"g_Texture0Resolution", {32, 32, 32, 32}},
      {"g_BloomStrength", {2}},
      {"g_BloomThreshold", {0.6f}},
      {"g_BloomTint", {1, 0.5f, 1}}},
     {plain({0.8f, 0.4f, 0.2f, 1})},
     plain({0.4f, 0.1f, 0.1f, 1})},
    {"util/downsample_quarter_bloom",
     {},
     {{"g_Texture0Resolution", {32, 32, 32, 32}},
      {"g_BloomStrength", {2}},
      {"g_BloomThreshold", {0.9f}},
      {"g_BloomTint", {1, 1, 1}}},
     {plain({0.8f, 0.4f, 0.2f, 1})},
     plain({0, 0, 0, 1})},
    {"util/blur_h_bloom",
     {},
     {{"g_Texture0Resolution", {32, 32, 32, 32}}, {"g_GlowStep", {1.0f / 32, 1.0f / 32, 0, 0}}},
     {line},
     [](float u, float) {
       const float light = bell(int(u * 32) - 16);
       return Colour{light, light, light, 1};
     }},
    {"util/blur_h_bloom",  // on a picture twice as large: twice as many texels, of which each gets half as much
     {},
     {{"g_Texture0Resolution", {32, 32, 32, 32}}, {"g_GlowStep", {2.0f / 32, 2.0f / 32, 0, 0}}},
     {line},
     [](float u, float) {
       const int away = int(u * 32) - 16;
       const float light = (bell(away / 2) + bell((away + away % 2) / 2)) / 4;
       return Colour{light, light, light, 1};
     }},
    {"util/downsample_eighth_blur_v",
     {},
     {{"g_Texture0Resolution", {64, 64, 64, 64}}, {"g_GlowStep", {1.0f / 32, 1.0f / 32, 0, 0}}},
     {ramp},
     ramp},
    {"util/combine_ldr",
     {},
     {},
     {ramp, plain({0.1f, 0.2f, 0.3f, 1})},
     [](float u, float v) {
       return Colour{std::min(u + 0.1f, 1.0f), std::min(v + 0.2f, 1.0f), 0.55f, 1};
     }},
    {"util/hdr_downsample", {}, {{"g_RenderVar0", {-0.1f, -0.1f, 0.1f, 0.1f}}}, {ramp}, ramp},
    {"util/hdr_downsample_bloom",  // well above the knee
     {},
     {{"g_RenderVar0", kAround},
      {"g_BloomStrength", {2}},
      {"g_BloomBlendParams", {0.6f, 0.5f, 0.2f, 2.5f}},
      {"g_BloomTint", {1, 1, 0.5f}}},
     {plain({0.8f, 0.4f, 0.2f, 1})},
     plain({0.4f, 0.2f, 0.05f, 1})},
    {"util/hdr_downsample_bloom",  // at the threshold, in the middle of the knee: 0.1 * 0.1 * 2.5
     {},
     {{"g_RenderVar0", kAround},
      {"g_BloomStrength", {6}},
      {"g_BloomBlendParams", {0.6f, 0.5f, 0.2f, 2.5f}},
      {"g_BloomTint", {1, 1, 1}}},
     {plain({0.6f, 0.3f, 0, 1})},
     plain({0.15f, 0.075f, 0, 1})},
    {"util/hdr_upsample",
     {},
     {{"g_RenderVar0", kAround}, {"g_BloomScatter", {0.5f}}},
     {ramp},
     [](float u, float v) { return rampTimes(u, v, 0.5f); }},
    {"util/hdr_upsample_cubic",
     {},
     {{"g_Texture0Resolution", {32, 32, 32, 32}}, {"g_BloomScatter", {0.5f}}},
     {ramp},
     [](float u, float v) { return rampTimes(u, v, 0.5f); }},
};

// 0.5 is 0.2140 in linear light, 0.7 is 0.4480, and 0.02 is 0.0015.
const Drawing kOutput[] = {
    {"util/combine_srgb", {}, {}, {plain({0.5f, 0.7f, 0.02f, 1})}, plain({0.2140f, 0.4480f, 0.0015f, 1})},
    {"util/combine_hdr_upsample",  // white stays white
     {},
     {},
     {plain({0.4f, 0.6f, 0.7f, 1}), plain({0.1f, 0.1f, 0.3f, 1})},
     plain({0.2140f, 0.4480f, 1, 1})},
    {"util/combine_hdr_upsample",  // 0.3 too much red: a third of it lights each colour
     {},
     {},
     {plain({0.4f, 0.6f, 0.3f, 1}), plain({0.9f, 0.1f, 0.1f, 1})},
     plain({1, 0.6038f, 0.2140f, 1})},
    {"util/combine_dhdr_upsample",  // the same up to white, whatever room there is above
     {},
     {{"g_RenderVar0", {0, 1, 0, 0}}},
     {plain({0.4f, 0.6f, 0.7f, 1}), plain({0.1f, 0.1f, 0.3f, 1})},
     plain({0.2140f, 0.4480f, 1, 1})},
};

constexpr float kRootOfTwo = 1.4142136f;
const Drawing kSliders[] = {
    {"util/ccsimple", {}, {}, {ramp}, ramp},
    {"util/ccsimple", {{"COL", "1"}}, {{"g_Params", {1, 1, 1, 0}}}, {ramp}, ramp},
    {"util/ccsimple",
     {{"COL", "1"}},
     {{"g_Params", {0.5f, 1, 1, 0}}},
     {ramp},
     [](float u, float v) { return rampTimes(u, v, 0.5f); }},
    {"util/ccsimple",  // twice as far from the middle
     {{"COL", "1"}},
     {{"g_Params", {1, kRootOfTwo, 1, 0}}},
     {plain({0.4f, 0.5f, 0.7f, 1})},
     plain({0.3f, 0.5f, 0.9f, 1})},
    {"util/ccsimple",
     {{"COL", "1"}},
     {{"g_Params", {1, 1, 0, 0}}},
     {plain({1, 0, 0, 1})},
     plain({0.299f, 0.299f, 0.299f, 1})},
    {"util/ccsimple",  // a third of the circle: red becomes green
     {{"COL", "1"}},
     {{"g_Params", {1, 1, 1, 1.0f / 3}}},
     {plain({0.8f, 0.2f, 0.1f, 1})},
     plain({0.1f, 0.8f, 0.2f, 1})},
    {"util/ccsimple",  // 0.4, 0.5 and 0.7 as linear light become 0.3, 0.5 and 0.9
     {{"COL", "1"}, {"LINEAR", "1"}},
     {{"g_Params", {1, kRootOfTwo, 1, 0}}},
     {plain({0.1329f, 0.2140f, 0.4480f, 1})},
     plain({0.0732f, 0.2140f, 0.7874f, 1})},
};

// A colour of (0.25, 0.5, 0.8) behind one of (0.6, 0.25, 0.9).
std::vector<Drawing> blendModes() {
  const struct {
    int mode;
    float red, green, blue;
  } modes[] = {
      {1, 0.25f, 0.25f, 0.8f},
      {2, 0.15f, 0.125f, 0.72f},
      {3, 0, 0, 0.7778f},
      {4, 0, 0, 0.7f},
      {5, 0.6f, 0.25f, 0.9f},
      {6, 0.6f, 0.5f, 0.9f},
      {7, 0.7f, 0.625f, 0.98f},
      {8, 0.625f, 0.6667f, 1},
      {9, 0.85f, 0.75f, 1},
      {10, 0.25f, 0.5f, 0.8f},
      {11, 0.3f, 0.25f, 0.96f},
      {12, 0.2875f, 0.375f, 0.928f},
      {13, 0.4f, 0.25f, 0.96f},
      {14, 0.3125f, 0, 1},
      {15, 0.45f, 0, 1},
      {16, 0.25f, 0.5f, 0.8f},
      {17, 0, 0, 1},
      {18, 0.35f, 0.25f, 0.1f},
      {19, 0.55f, 0.5f, 0.26f},
      {20, 0, 0.25f, 0},
      {99, 0.6f, 0.25f, 0.9f},
  };
  std::vector<Drawing> drawings;
  for (const float alpha : {1.0f, 0.5f}) {
    for (const auto& [mode, red, green, blue] : modes) {
      const auto mixed = [alpha](float behind, float blended) { return behind + (blended - behind) * alpha; };
      drawings.push_back({"genericimage2",
                          {{"BLENDMODE", std::to_string(mode)}},
                          {{"g_ModelViewProjectionMatrix", kIdentity}, {"g_Color4", {1, 1, 1, alpha}}},
                          {plain({0.6f, 0.25f, 0.9f, 1}), {}, {}, {}, plain({0.25f, 0.5f, 0.8f, 1})},
                          plain({mixed(0.25f, red), mixed(0.5f, green), mixed(0.8f, blue), 1})});
    }
  }
  // White is not burnt, and black is not dodged.
  for (const auto& [mode, behind, top] : {std::array{3.0f, 1.0f, 0.0f}, {8.0f, 0.0f, 1.0f}})
    drawings.push_back({"genericimage2",
                        {{"BLENDMODE", std::to_string(int(mode))}},
                        {{"g_ModelViewProjectionMatrix", kIdentity}, {"g_Color4", {1, 1, 1, 1}}},
                        {plain({top, top, top, 1}), {}, {}, {}, plain({behind, behind, behind, 1})},
                        plain({behind, behind, behind, 1})});
  return drawings;
}

INSTANTIATE_TEST_SUITE_P(OfLayers, Drawings, testing::ValuesIn(kLayers));
INSTANTIATE_TEST_SUITE_P(OfBloom, Drawings, testing::ValuesIn(kBloom));
INSTANTIATE_TEST_SUITE_P(OfOutput, Drawings, testing::ValuesIn(kOutput));
INSTANTIATE_TEST_SUITE_P(OfSliders, Drawings, testing::ValuesIn(kSliders));
INSTANTIATE_TEST_SUITE_P(OfBlendModes, Drawings, testing::ValuesIn(blendModes()));

// Each row of the larger picture, the upper and the lower one of a pair, fades away to both sides.
TEST(Bloom, SpreadsTheLightOfEachRowEvenly) {
  Effect effect = sharedEffect("util/downsample_eighth_blur_v", {});
  effect.set("g_Texture0Resolution", {64, 64, 64, 64});
  effect.set("g_GlowStep", {1.0f / 32, 1.0f / 32, 0, 0});
  for (const int lit : {30, 31}) {
    effect.bind("g_Texture0", painted(64, 64, [lit](float, float v) {
                  const float on = int(v * 64) == lit;
                  return Colour{on, on, on, 1};
                }));
    const Picture drawn = effect.draw(32, 32);
    for (int y = 8; y < 24; ++y)
      EXPECT_NEAR(drawn.at(16, uint32_t(y))[0], bell(y - 15) / 2, 1.0f / 255) << "row " << lit << " at " << y;
  }
}

TEST(LookupTable, ReplacesColoursAsFarAsTheUserWants) {
  const auto device = gpu::systemDevice();
  const auto table = device->makeTexture(
      {.type = gpu::TexType::D3, .format = gpu::Format::RGBA8, .width = 2, .height = 2, .depth = 2});
  const std::vector<std::array<uint8_t, 4>> orange(8, {255, 102, 0, 255});
  table->write({.width = 2, .height = 2, .depth = 2}, 0, orange.data(), 8, 16);
  Effect effect = sharedEffect("util/ccsimple", {{"LUT", "1"}});
  effect.set("g_LutParams", {0.5f});
  effect.bind("g_Texture0", painted(4, 4, plain({0.2f, 0.2f, 0.2f, 1})));
  effect.bind("g_Texture1", table);
  const Colour shown = effect.draw(4, 4).at(2, 2);
  EXPECT_NEAR(shown[0], 0.6f, 0.004f);
  EXPECT_NEAR(shown[1], 0.3f, 0.004f);
  EXPECT_NEAR(shown[2], 0.1f, 0.004f);
}

}  // namespace
}  // namespace translation
