// A square picture into which glyphs are packed, row by row. It grows as they come. Guarded by g_freetype_mutex; the
// pictures that it hands out are never written again, and may go to any thread.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/Text/TextGlyphBuild.h"
#include "Utils/StringMap.h"

namespace zadaradud {

struct GlyphCell {
  std::uint32_t x = 0, y = 0, width = 0, height = 0;  // in the atlas, from its top
  float originX = 0, originY = 0;                     // the pen, from the cell's top left corner
  float scale = 1;                                    // units of the layer per pixel of the atlas

  bool color = false;
  std::vector<std::uint8_t> colorPixels;  // RGBA with straight alpha
  std::uint32_t colorWidth = 0, colorHeight = 0;
  float colorScale = 1;  // pixels of the atlas per colour pixel
  float colorInset = 0;  // from the cell's edge to the colour's

  // The colour at a point of the cell. Beside the bitmap its edge goes on, without opacity.
  std::array<std::uint8_t, 4> ColorAt(float cellX, float cellY) const;
};

class GlyphAtlas {
 public:
  static constexpr std::uint32_t kFirstSize = 512, kLargestSize = 4096;

  // Distance fields have four bytes a pixel, coverage one.
  explicit GlyphAtlas(bool distanceField);

  bool distanceField() const { return distanceField_; }
  std::size_t channels() const { return distanceField_ ? 4 : 1; }
  std::uint32_t size() const { return size_; }

  void Reset();
  const GlyphCell* Find(std::string_view key) const;  // null for none; good until the next Reset
  // Finds room for the cell's width and height, and sets its x and y. False when even the largest picture has none.
  bool Place(GlyphCell& cell);
  // Of a cell that was placed. Without pixels it stays blank.
  const GlyphCell& Insert(std::string key, GlyphCell cell, std::span<const std::uint8_t> pixels);

  TextAtlasPicture HandOutPicture();
  // The colours of its colour glyphs at the same coordinates, finer where distance fields are too coarse for them.
  TextAtlasPicture HandOutColorPicture();

 private:
  struct Shelf {
    std::uint32_t y, height, usedWidth;
  };

  Shelf* ShelfFor(const GlyphCell& cell);
  void Grow();
  std::uint32_t ColorFactor() const;

  const bool distanceField_;
  std::uint32_t size_ = 0;
  std::shared_ptr<std::vector<std::uint8_t>> pixels_;
  bool handedOut_ = false;  // the next glyph goes into a copy
  StringMap<GlyphCell> cells_;
  std::vector<Shelf> shelves_;
  std::uint32_t nextShelfY_ = 0;
  std::size_t colorBytes_ = 0;     // that the cells keep
  TextAtlasPicture colorPicture_;  // absent until it is asked for, and after it changed
};

}  // namespace zadaradud
