#include "Scene/Text/TextLayerLayout.h"

#include <algorithm>

#include "Scene/Text/FiniteOr.h"
#include "Scene/Text/TextAlignment.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {
namespace {

TextLayerRenderFrame FrameAround(const Vector2f& center, const Vector2f& size) {
  const Vector2f low = center - size * 0.5f, high = center + size * 0.5f;
  return {{low.x(), high.x(), low.y(), high.y()}, size, center};
}

Vector2f CardSize(const Vector2f& block, const Vector2f& padding) {
  const Vector2f size = block + padding * 2.0f;
  return {std::max(1.0f, size.x()), std::max(1.0f, size.y())};
}

float CentreX(TextHorizontalAlign align, float width) {
  if (align == TextHorizontalAlign::Center) return 0;
  return align == TextHorizontalAlign::Right ? -width / 2 : width / 2;
}

// The height in the block that the layer's origin stands for.
float OriginY(TextVerticalAlign align, const TextBlock& block) {
  const float lastBaseline = -static_cast<float>(std::max(block.lineCount, 1u) - 1) * block.lineAdvance;
  if (align == TextVerticalAlign::Top) return block.ascender;
  return align == TextVerticalAlign::Bottom ? lastBaseline - block.descender : (block.ascender + lastBaseline) / 2;
}

}  // namespace

Vector2f UsablePadding(const Vector2f& padding) {
  const auto usable = [](float side) { return std::min(FiniteOr(side, 0), 512.0f); };
  return {usable(padding.x()), usable(padding.y())};
}

TextBlock MeasureBlock(std::span<const LineRun> lines, const LineMetrics& metrics) {
  TextBlock block{{}, metrics, 0, static_cast<std::uint32_t>(lines.size())};
  block.blockTop = metrics.ascender;
  block.blockBottom = metrics.ascender - static_cast<float>(lines.size()) * metrics.lineAdvance;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const LineRun& line = lines[i];
    const float baseline = -static_cast<float>(i) * metrics.lineAdvance;
    block.blockLeft = std::min(block.blockLeft, line.inkLeft);
    block.blockRight = std::max(block.blockRight, line.inkRight);
    block.blockTop = std::max(block.blockTop, baseline + line.inkTop);
    block.blockBottom = std::min(block.blockBottom, baseline + line.inkBottom);
    block.widestLine = std::max(block.widestLine, line.width());
  }
  return block;
}

TextLayerLayout LayoutOfBlock(const TextLayerState& state, const TextBlock& block) {
  const Vector2f padding = UsablePadding(state.appliedPadding);
  if (state.text.empty()) return {{}, block, 0, padding, CardSize({2, 2}, padding), {}};

  const Vector2f size{block.blockRight - block.blockLeft, block.blockTop - block.blockBottom};
  const Vector2f center{
      CentreX(ParseTextHorizontalAlign(state.horizontalAlign), size.x()),
      (block.blockTop + block.blockBottom) / 2 - OriginY(ParseTextVerticalAlign(state.verticalAlign), block)};
  return {block, block, block.lineCount, padding, CardSize(size, padding), center};
}

TextLayerRenderFrame TextLayerRenderFrameForLayout(const TextLayerLayout& layout) {
  return FrameAround(layout.center, layout.size);
}

TextLayerRenderBounds TextLayerRenderBoundsForLayout(const TextLayerLayout& layout) {
  return TextLayerRenderFrameForLayout(layout).bounds;
}

Vector2i TextCardTexelExtent(const Vector2f& size) {
  const auto texels = [](float side) { return side > 4 ? static_cast<int>(std::min(side, 4096.0f)) : 4; };
  return {texels(size.x()), texels(size.y())};
}

TextLayerRenderFrame TextLayerEffectFrame(const TextLayerRenderFrame& frame) {
  Vector2f size = TextCardTexelExtent(frame.size).Cast<float>();
  for (const std::size_t side : {0, 1})
    if (const float wanted = FiniteOr(frame.size[side], 0); wanted >= size[side] + 1) size[side] = wanted;
  return FrameAround(frame.center, size);
}

}  // namespace zadaradud
