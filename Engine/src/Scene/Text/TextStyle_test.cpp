#include "Scene/Text/TextStyle.h"

#include <gmock/gmock.h>

#include <cmath>

namespace zadaradud {
namespace {

using ::testing::FloatNear;
using ::testing::Pointwise;

TEST(TextStyle, SizesBecomePixelsOfTheFieldAndStayInsideItsMargin) {
  // At 7.68 points an em has the field's 32 pixels.
  const struct {
    TextStyle style;
    float pointSize;
    Vector4f widths;
    Vector2f offset;
  } cases[] = {
      {{}, 7.68f, {24, 0, 0, 0}, {0, 0}},
      {{.outline = true}, 15.36f, {24, 2, 0, 0}, {0, 0}},
      {{.outline = true, .outlineThickness = NAN}, 7.68f, {24, 1, 0, 0}, {0, 0}},
      {{.outline = true, .outlineThickness = 1e30f}, 7.68f, {24, 5.1f, 0, 0}, {0, 0}},
      {{.outline = true, .blur = true, .blurSize = 3}, 7.68f, {24, 2.1f, 3, 0}, {0, 0}},
      {{.outline = true, .blur = true, .blurSize = 9}, 7.68f, {24, 0, 6, 0}, {0, 0}},
      {{.dropShadow = true, .dropShadowSize = -1, .dropShadowOffset = {-20, 20}}, 7.68f, {24, 0, 0, 0.01f}, {-20, 6}},
      {{.dropShadow = true, .dropShadowOffset = {INFINITY, 1}}, NAN, {24, 0, 0, 3.84f}, {0, 0.64f}},
      {{.dropShadow = true}, 1000, {24, 0, 0, 0.18f}, {0.12f, 0.12f}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const TextStyleUniforms uniforms = TextStyleRenderVars(c.style, c.pointSize);
    EXPECT_THAT(uniforms.renderVar0.data, Pointwise(FloatNear(1e-5f), c.widths.data));
    EXPECT_NEAR(uniforms.renderVar1.w(), c.offset.x(), 1e-5);
    EXPECT_NEAR(uniforms.renderVar2.w(), c.offset.y(), 1e-5);
  }
}

}  // namespace
}  // namespace zadaradud
