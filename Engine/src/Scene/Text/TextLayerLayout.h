// How much room a text takes, and where its card lies. In the layer's units, with y upwards and the first baseline at
// 0.
#pragma once

#include <cstdint>
#include <span>

#include "Runtime/Texts/TextLayerRenderFrame.h"
#include "Scene/Text/Lines/LineRun.h"
#include "Utils/Linalg.h"

namespace zadaradud {

struct TextLayerState;

struct LineMetrics {
  float ascender = 0;
  float descender = 0;    // downwards
  float lineAdvance = 0;  // from one baseline to the next
};

struct TextBlockExtents {
  float blockLeft = 0, blockRight = 0, blockTop = 0, blockBottom = 0;
};

// The lines, one below the other.
struct TextBlock : TextBlockExtents, LineMetrics {
  float widestLine = 0;
  std::uint32_t lineCount = 0;
};

struct TextLayerLayout : TextBlockExtents, LineMetrics {
  std::uint32_t lineCount = 0;  // of an empty text 0, like its extents
  Vector2f padding;
  Vector2f size;    // of the card
  Vector2f center;  // of the card, from the layer's origin
};

Vector2f UsablePadding(const Vector2f& padding);

TextBlock MeasureBlock(std::span<const LineRun> lines, const LineMetrics& metrics);
TextLayerLayout LayoutOfBlock(const TextLayerState& state, const TextBlock& block);

TextLayerRenderFrame TextLayerRenderFrameForLayout(const TextLayerLayout& layout);
TextLayerRenderBounds TextLayerRenderBoundsForLayout(const TextLayerLayout& layout);

// Whole texels, from 4 to 4096 a side, whatever the size is.
Vector2i TextCardTexelExtent(const Vector2f& size);
// What effects see of a card: so many texels around its centre, or all of a card that is larger.
TextLayerRenderFrame TextLayerEffectFrame(const TextLayerRenderFrame& frame);

}  // namespace zadaradud
