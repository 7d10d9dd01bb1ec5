// From characters to glyphs: chooses a font for each cluster, and has HarfBuzz shape every run that is in one font and
// one script and runs one way. Lives inside g_freetype_mutex, like its chain.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "Scene/Text/Lines/Clusters.h"
#include "Scene/Text/Lines/LineRun.h"

namespace zadaradud {

class FaceChain;

class TextShaper {
 public:
  TextShaper(FaceChain& chain, float letterSpacing);

  // Clusters come in the order of reading, the glyphs of each in that of drawing. Characters that no font has are left
  // out. Advances and offsets are cut to whole pixels.
  std::vector<GlyphRun> ShapeText(std::u32string_view text, bool fromRight);

 private:
  struct Run : Cluster {
    std::uint8_t level, faceIndex;
  };

  std::optional<std::uint8_t> FaceAfter(const std::optional<Run>& run, std::u32string_view cluster);
  void ShapeRun(std::u32string_view text, const Run& run, std::vector<GlyphRun>& glyphs);

  FaceChain& chain_;
  const float letterSpacing_;
  const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer_;
};

}  // namespace zadaradud
