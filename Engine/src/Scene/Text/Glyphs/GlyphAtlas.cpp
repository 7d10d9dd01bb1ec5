#include "Scene/Text/Glyphs/GlyphAtlas.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "Scene/Text/Glyphs/DistanceField.h"

namespace zadaradud {
namespace {

using Bytes = std::vector<std::uint8_t>;

// Blank pixels around each glyph, also at the picture's edges: they keep out of what is read between pixels whatever
// lies beyond.
constexpr std::uint32_t kGap = 1;

void CopyRows(const std::uint8_t* from, std::size_t rowBytes, std::size_t rows, std::uint8_t* to, std::size_t pitch) {
  for (std::size_t y = 0; y < rows; ++y) std::memcpy(to + y * pitch, from + y * rowBytes, rowBytes);
}

// With a rim of one pixel, because reads between pixels reach so far.
void PaintColor(const GlyphCell& cell, std::uint32_t factor, Bytes& picture, std::size_t side) {
  const auto inCell = [factor](std::size_t at) { return (static_cast<float>(at) - 0.5f) / static_cast<float>(factor); };
  for (std::size_t y = 0; y < cell.height * factor + 2; ++y) {
    std::uint8_t* const row = &picture[4 * ((cell.y * factor + y - 1) * side + cell.x * factor - 1)];
    for (std::size_t x = 0; x < cell.width * factor + 2; ++x)
      std::ranges::copy(cell.ColorAt(inCell(x), inCell(y)), row + 4 * x);
  }
}

}  // namespace

std::array<std::uint8_t, 4> GlyphCell::ColorAt(float cellX, float cellY) const {
  const float column = std::floor((cellX - colorInset) / colorScale),
              row = std::floor((cellY - colorInset) / colorScale);
  const float lastColumn = static_cast<float>(colorWidth) - 1, lastRow = static_cast<float>(colorHeight) - 1;
  const float x = std::clamp(column, 0.0f, lastColumn), y = std::clamp(row, 0.0f, lastRow);
  const std::uint8_t* const p =
      &colorPixels[4 * (static_cast<std::size_t>(y) * colorWidth + static_cast<std::size_t>(x))];
  return {p[0], p[1], p[2], x == column && y == row ? p[3] : std::uint8_t{0}};
}

GlyphAtlas::GlyphAtlas(bool distanceField) : distanceField_(distanceField) { Reset(); }

void GlyphAtlas::Reset() {
  pixels_ = std::make_shared<Bytes>(channels() * kFirstSize * kFirstSize);
  size_ = kFirstSize;
  handedOut_ = false;
  cells_.clear();
  shelves_.clear();
  nextShelfY_ = kGap;
  colorBytes_ = 0;
  colorPicture_ = {};
}

const GlyphCell* GlyphAtlas::Find(std::string_view key) const { return zadaradud::Find(cells_, key); }

bool GlyphAtlas::Place(GlyphCell& cell) {
  constexpr std::size_t kMostColorBytes = 256 << 20;  // a small cell may keep a large picture
  const std::size_t colorBytes = std::size_t{4} * cell.colorWidth * cell.colorHeight;
  if (colorBytes_ + colorBytes > kMostColorBytes) return false;
  Shelf* shelf = ShelfFor(cell);
  for (; !shelf && size_ < kLargestSize; shelf = ShelfFor(cell)) Grow();
  if (!shelf) return false;
  colorBytes_ += colorBytes;
  cell.x = shelf->usedWidth;
  cell.y = shelf->y;
  shelf->usedWidth += cell.width + kGap;
  return true;
}

GlyphAtlas::Shelf* GlyphAtlas::ShelfFor(const GlyphCell& cell) {
  for (Shelf& shelf : shelves_)
    if (shelf.height >= cell.height && shelf.usedWidth + cell.width + kGap <= size_) return &shelf;
  if (cell.width + 2 * kGap > size_ || nextShelfY_ + cell.height + kGap > size_) return nullptr;
  shelves_.push_back({nextShelfY_, cell.height, kGap});
  nextShelfY_ += cell.height + kGap;
  return &shelves_.back();
}

void GlyphAtlas::Grow() {
  const std::size_t rowBytes = channels() * size_;
  auto larger = std::make_shared<Bytes>(4 * pixels_->size());
  CopyRows(pixels_->data(), rowBytes, size_, larger->data(), 2 * rowBytes);
  pixels_ = std::move(larger);
  size_ *= 2;
  handedOut_ = false;
  colorPicture_ = {};
}

const GlyphCell& GlyphAtlas::Insert(std::string key, GlyphCell cell, std::span<const std::uint8_t> pixels) {
  if (!pixels.empty()) {
    if (handedOut_) pixels_ = std::make_shared<Bytes>(*pixels_);
    handedOut_ = false;
    const std::size_t pitch = channels() * size_;
    CopyRows(pixels.data(), channels() * cell.width, cell.height, &(*pixels_)[cell.y * pitch + channels() * cell.x],
             pitch);
  }
  if (cell.color) colorPicture_ = {};
  return cells_.insert_or_assign(std::move(key), std::move(cell)).first->second;
}

TextAtlasPicture GlyphAtlas::HandOutPicture() {
  handedOut_ = true;
  return {size_, size_, distanceField_, pixels_};
}

std::uint32_t GlyphAtlas::ColorFactor() const {
  if (!distanceField_) return 1;
  std::uint32_t longest = 1;
  for (const auto& [key, cell] : cells_) longest = std::max({longest, cell.colorWidth, cell.colorHeight});
  return std::min((longest + kFieldPixelsPerEm - 1) / kFieldPixelsPerEm, kLargestSize / size_);
}

TextAtlasPicture GlyphAtlas::HandOutColorPicture() {
  if (colorPicture_.present()) return colorPicture_;
  const std::uint32_t factor = ColorFactor(), side = size_ * factor;
  auto picture = std::make_shared<Bytes>(std::size_t{4} * side * side);
  for (const auto& [key, cell] : cells_)
    if (cell.color) PaintColor(cell, factor, *picture, side);
  return colorPicture_ = {side, side, true, std::move(picture)};
}

}  // namespace zadaradud
