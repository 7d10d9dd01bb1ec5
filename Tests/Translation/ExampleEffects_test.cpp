// The example effects, translated and drawn, beside the same formulas written in C++.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "Platform/Gpu/TestValidation.h"
#include "Tests/Translation/Effect.h"
#include "pipeline/TestExampleShaders.h"
#include "preprocess/Preprocess.h"

namespace translation {
namespace {

using xlat::request::Combo;
using xlat::request::StageKind;

const std::vector<float> kIdentity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
constexpr float kTau = 6.2831853f;
constexpr gpu::SamplerDesc kNearest{.magLinear = false, .minLinear = false};

float saturate(float x) { return std::clamp(x, 0.0f, 1.0f); }
float fraction(float x) { return x - std::floor(x); }
float smoothstep(float from, float to, float x) {
  const float t = saturate((x - from) / (to - from));
  return t * t * (3 - 2 * t);
}
float mix(float a, float b, float t) { return a + (b - a) * t; }

// Sampled with linear filtering, it gives the coordinates back, except for half a texel at its border.
Colour coordinates(float u, float v) { return {u, v, 0.25f, 1}; }

class ExampleEffects : public testing::Test {
 protected:
  Effect effect(const std::string& name, const std::vector<Combo>& combos) {
    std::string stages[2];
    for (const StageKind kind : {StageKind::Vertex, StageKind::Fragment}) {
      auto output = xlat::preprocess::preprocess_stage_with(kind, files_.text(name, kind), combos, files_);
      stages[size_t(kind)] = std::move(output->text);
    }
    return Effect(gpu::systemDevice(), stages[0], stages[1]);
  }

  // `expected` may leave out pixels that depend on the GPU.
  static void expect_drawn(Effect& effect, uint32_t width, uint32_t height,
                           const std::function<std::optional<Colour>(float u, float v)>& expected) {
    const Picture drawn = effect.draw(width, height);
    size_t compared = 0;
    for (uint32_t y = 0; y < height; ++y) {
      for (uint32_t x = 0; x < width; ++x) {
        const auto colour = expected((float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height));
        if (!colour) continue;
        ++compared;
        for (size_t i = 0; i < 4; ++i)
          ASSERT_NEAR(drawn.at(x, y)[i], saturate((*colour)[i]), 1.5f / 255) << x << ',' << y << " channel " << i;
      }
    }
    EXPECT_GT(compared, size_t(width) * height / 2);
  }

 private:
  xlat::ExampleFiles files_;
};

TEST_F(ExampleEffects, TintScreensWhereItsMaskAllows) {
  Effect tint = effect("tint", {{"BLEND", "2"}, {"MASK", "1"}, {"INVERT", "1"}});
  tint.set("g_ModelViewProjectionMatrix", kIdentity);
  tint.set("g_Texture1Resolution", {64, 64, 32, 64});  // the mask fills half of its texture
  tint.set("g_Tint", {1, 0.5f, 0.2f});
  tint.set("g_Amount", {0.8f});
  tint.set("g_Gain", {1.5f});
  tint.bind("g_Texture0", painted(64, 64, coordinates));
  tint.bind("g_Texture1", painted(64, 64, coordinates));
  expect_drawn(tint, 64, 64, [](float u, float v) -> std::optional<Colour> {
    if (u < 0.02f) return std::nullopt;  // the mask's border
    const float amount = 0.8f * u / 2;
    Colour colour = {1 - u, 1 - v, 0.75f, 1};
    const float tint[] = {1, 0.5f, 0.2f};
    for (size_t i = 0; i < 3; ++i)
      colour[i] = mix(colour[i], saturate(1 - (1 - colour[i]) * (1 - tint[i] * 1.5f)), amount);
    return colour;
  });
}

TEST_F(ExampleEffects, RippleRunsRingsOutwardsWithTheRemainderOfNegativeNumbers) {
  Effect ripple = effect("ripple", {{"SWIRL", "1"}});
  ripple.set("g_ModelViewProjectionMatrix", kIdentity);
  ripple.set("g_Time", {2.3f});
  ripple.set("g_Center", {0.5f, 0.5f});
  ripple.set("g_Speed", {1.7f});
  ripple.set("g_Angle", {0.7f});
  ripple.bind("g_Texture0", painted(256, 256, coordinates));
  expect_drawn(ripple, 80, 80, [](float u, float v) -> std::optional<Colour> {
    const float x = u - 0.5f, y = v - 0.5f, radius = std::hypot(x, y);
    const float ring = std::fmod(radius * 8 - 2.3f * 1.7f, 1.0f);
    const float height = std::sin(ring * kTau) * (1 - smoothstep(0, 0.5f, radius)) * (radius >= 0.01f ? 1 : 0);
    const float s = std::sin(0.7f * height), c = std::cos(0.7f * height), zoom = 1 + 0.1f * height;
    const Colour at = coordinates(0.5f + (x * c - y * s) * zoom, 0.5f + (x * s + y * c) * zoom);
    const float light = 1 + 0.25f * height * (y < 0 ? 1 : -1);
    return Colour{at[0] * light, at[1] * light, at[2] * light, 1};
  });
}

TEST_F(ExampleEffects, BlurWeighsTheNeighboursOfTwoPictures) {
  std::mt19937 random(5);
  const auto noise = [&](float, float) {
    const auto number = [&] { return float(random() % 1000) / 1000; };
    return Colour{number(), number(), number(), number()};
  };
  const Picture first = painted(32, 8, noise), second = painted(32, 8, noise);
  Effect blur = effect("blur", {{"TAPS", "4"}, {"GLOW", "1"}});
  blur.set("g_ModelViewProjectionMatrix", kIdentity);
  blur.set("g_Texture0Resolution", {32, 8, 32, 8});
  blur.set("g_Glow", {0.3f});
  blur.bind("g_Texture0", first, kNearest);
  blur.bind("g_Texture1", second, kNearest);

  const auto blurred = [](const Picture& picture, int x, int y, size_t channel) {
    constexpr float kWeights[] = {0.2270270270f, 0.1945945946f, 0.1216216216f, 0.0540540541f, 0.0162162162f};
    float sum = 0, weight = 0;
    for (int i = -4; i <= 4; ++i) {
      sum += picture.at(uint32_t(std::clamp(x + i, 0, 31)), uint32_t(y))[channel] * kWeights[std::abs(i)];
      weight += kWeights[std::abs(i)];
    }
    return sum / weight;
  };
  expect_drawn(blur, 32, 8, [&](float u, float v) {
    Colour colour;
    for (size_t i = 0; i < 4; ++i) {
      colour[i] = blurred(first, int(u * 32), int(v * 8), i);
      if (i < 3) colour[i] += 0.3f * blurred(second, int(u * 32), int(v * 8), i);
    }
    return colour;
  });
}

TEST_F(ExampleEffects, CellsFetchTexelsByAnIntegerFromTheVertexStage) {
  Effect cells = effect("cells", {});
  cells.set("g_ModelViewProjectionMatrix", kIdentity);
  cells.set("g_Texture0Resolution", {64, 48, 64, 48});
  cells.set("g_Size", {8});
  cells.set("g_Every", {5});
  cells.bind("g_Texture0", painted(64, 48, coordinates));
  expect_drawn(cells, 64, 48, [](float u, float v) {
    const float x = u * 8, y = v * 6;
    const auto texel = [](float middle, int size) { return (std::floor(middle * float(size)) + 0.5f) / float(size); };
    Colour colour = coordinates(texel((std::floor(x) + 0.5f) / 8, 64), texel((std::floor(y) + 0.5f) / 6, 48));
    const bool is_outline =
        (int(x) + int(y) * 3) % 5 == 0 && std::max(std::abs(fraction(x) - 0.5f), std::abs(fraction(y) - 0.5f)) > 0.4f;
    for (size_t i = 0; i < 3; ++i) colour[i] *= is_outline ? 0.2f : 1;
    return colour;
  });
}

TEST_F(ExampleEffects, LightStopsWhereTheShadowMapSaysSo) {
  Effect lit = effect(
      "lit", {{"LIGHTING", "1"}, {"LIGHTS_POINT", "1"}, {"LIGHTS_POINT_SHADOW", "1"}, {"LIGHTS_SHADOW_MAPPING", "1"}});
  lit.set("g_ModelMatrix", kIdentity);
  lit.set("g_ViewProjectionMatrix", kIdentity);
  lit.set("g_LightAmbientColor", {0.1f, 0.2f, 0.3f});
  lit.set("g_LPoint_Origin", {0.2f, 0.1f, 0.8f, 1.5f});
  lit.set("g_LPoint_Color", {1, 0.8f, 0.6f, 2});
  lit.set("g_LFeature_ShadowPointProjection", {0.5f, 0, 0, 0});
  lit.set("g_LFeature_ShadowPointProjectionTransform", {0.25f, 0.25f, 0.5f, 0.5f});
  lit.bind("g_Texture0", painted(64, 64, coordinates));

  const float depths[] = {0.45f, 0.9f};  // larger is nearer to the light
  auto map = gpu::systemDevice()->makeTexture({.format = gpu::Format::D32F, .width = 2, .height = 1});
  map->write({.width = 2, .height = 1}, 0, depths, sizeof depths, 0);
  lit.bind("g_Texture3", map, {.magLinear = false, .minLinear = false, .compareGreater = true});

  expect_drawn(lit, 64, 64, [&](float u, float v) -> std::optional<Colour> {
    const float x = 0.2f - (u * 2 - 1), y = 0.1f - (1 - v * 2), z = 0.8f;
    const float length = std::sqrt(x * x + y * y + z * z);
    const float place = -x * 0.25f + 0.5f, depth = depths[place < 0.5f ? 0 : 1];
    if (std::abs(place - 0.5f) < 0.01f || std::abs(length * 0.5f - depth) < 0.01f) return std::nullopt;
    const float shadow = length * 0.5f > depth ? 1 : 0;
    const float light = z / length * std::pow(saturate(1 - std::sqrt(length * length) / 2), 1.5f) * shadow;
    const Colour albedo = coordinates(u, v);
    return Colour{albedo[0] * (light + 0.1f), albedo[1] * (light * 0.8f + 0.2f), albedo[2] * (light * 0.6f + 0.3f), 1};
  });
}

TEST_F(ExampleEffects, DissolveLeavesHolesWithGlowingEdges) {
  Effect dissolve = effect("dissolve", {{"PATTERN", "1"}});
  dissolve.set("g_ModelViewProjectionMatrix", kIdentity);
  dissolve.set("g_Burnt", {0.4f});
  dissolve.set("g_Ember", {1, 0.4f, 0.1f, 1});
  dissolve.bind("g_Texture0", painted(64, 64, coordinates));
  expect_drawn(dissolve, 220, 16, [](float u, float v) -> std::optional<Colour> {
    const float left = fraction(u * 20) - 0.4f;
    if (left < 0) return Colour{};
    const float heat = 1 - smoothstep(0, 0.1f, left);
    // Its alpha depends on how much the neighbours differ, which counts along the edges.
    if (left < 0.1f || left > 0.5f) return std::nullopt;
    return Colour{u + heat, v + heat * 0.4f, 0.25f + heat * 0.1f, 1};
  });
}

TEST_F(ExampleEffects, SpectrumReadsArraysOfNumbersInBothStages) {
  Effect spectrum = effect("spectrum", {});
  std::vector<float> left, right;
  for (int i = 0; i < 16; ++i) {
    left.push_back(0.9f - 0.05f * float(i));
    right.push_back(0.02f * float(i));
  }
  spectrum.set("g_ModelViewProjectionMatrix", kIdentity);
  spectrum.set("g_AudioSpectrum16Left", left);
  spectrum.set("g_AudioSpectrum16Right", right);
  spectrum.set("g_Low", {0, 0.4f, 1});
  spectrum.set("g_High", {1, 0.2f, 0.4f});
  spectrum.bind("g_Texture0", painted(64, 64, coordinates));
  expect_drawn(spectrum, 160, 64, [&](float u, float v) -> std::optional<Colour> {
    const int index = int(u * 16);
    float level = 0;
    for (int i = index / 4 * 4; i < index / 4 * 4 + 4; ++i) level += (left[size_t(i)] + right[size_t(i)]) / 8;
    const float height = saturate(left[size_t(index)]) * 0.8f + saturate(level) * 0.2f;
    if (std::abs(1 - v - height) < 0.01f) return std::nullopt;
    if (1 - v >= height || fraction(u * 16) <= 0.1f) return coordinates(u, v);
    const float t = float(index) / 15;
    return Colour{t, mix(0.4f, 0.2f, t), mix(1, 0.4f, t), 1};
  });
}

}  // namespace
}  // namespace translation
