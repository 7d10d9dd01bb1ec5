// From characters to glyphs: chooses a font for each, and has HarfBuzz shape every run that is in one font and runs one
// way. Lives inside g_freetype_mutex, like its chain.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "Scene/Text/Lines/LineRun.h"

struct hb_buffer_t;

namespace zadaradud {

class FaceChain;

class TextShaper {
 public:
  TextShaper(FaceChain& chain, float letterSpacing);

  // In the order of reading. Characters that no font has are left out. Advances and offsets are cut to whole pixels.
  std::vector<GlyphRun> ShapeText(std::u32string_view text, bool fromRight);

 private:
  std::optional<std::uint8_t> FaceAfter(std::optional<std::uint8_t> current, char32_t c);
  void ShapeRun(std::uint8_t faceIndex, std::uint8_t level, std::vector<GlyphRun>& glyphs);

  FaceChain& chain_;
  const float letterSpacing_;
  const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer_;
  std::vector<std::uint32_t> run_;     // the code points that wait to be shaped
  std::vector<std::uint32_t> places_;  // of each in the text
};

}  // namespace zadaradud
