#include "Scene/Text/MeasureText.h"

#include <algorithm>
#include <mutex>

#include "Scene/Text/FiniteOr.h"
#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/Fonts/PointSize.h"
#include "Scene/Text/Lines/TypesetText.h"

namespace zadaradud {

TextLayerLayout MeasureTextLayerLayout(const TextLayerState& state) {
  const std::lock_guard lock(g_freetype_mutex);
  FaceChain chain(state);
  return TypesetText(state, chain).layout;
}

Vector2f MeasureTextLayerSize(const TextLayerState& state) { return MeasureTextLayerLayout(state).size; }

Vector2f EstimateTextLayerSize(std::string_view text, float pointSize, float padding) {
  std::size_t lines = 1, column = 0, columns = 0;
  for (const char byte : text) {
    if (byte == '\n') {
      ++lines;
      column = 0;
    } else if ((byte & 0xC0) != 0x80) {
      columns = std::max(columns, ++column);
    }
  }
  const float em = PixelsPerEm(UsablePointSize(pointSize)), margins = 2 * std::max(FiniteOr(padding, 0), 0.0f);
  return {static_cast<float>(columns) * (0.6f * em) + margins, static_cast<float>(lines) * (1.2f * em) + margins};
}

}  // namespace zadaradud
