#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace zadaradud {

// Makes an installed family take the room of the font that a scene was designed with.
struct SystemFontFit {
  // In font units.
  struct Metrics {
    std::int32_t unitsPerEm = 0, ascender = 0, descender = 0, lineGap = 0;

    friend bool operator==(const Metrics&, const Metrics&) = default;
  };

  float sizeScale = 1;
  std::optional<Metrics> metrics;  // replace the face's own

  friend bool operator==(const SystemFontFit&, const SystemFontFit&) = default;
};

// An installed font; without a path, none.
struct SystemFontFace {
  std::string path;
  std::string faceName;  // its PostScript name
  SystemFontFit fit;
};

}  // namespace zadaradud
