// The size of a text, without making its glyphs. Any thread; measuring waits while glyphs are built elsewhere.
#pragma once

#include <string_view>

#include "Scene/Text/TextLayerLayout.h"

namespace zadaradud {

TextLayerLayout MeasureTextLayerLayout(const TextLayerState& state);
Vector2f MeasureTextLayerSize(const TextLayerState& state);

// A guess that opens no font and never waits.
Vector2f EstimateTextLayerSize(std::string_view text, float pointSize, float padding);

}  // namespace zadaradud
