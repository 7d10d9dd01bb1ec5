#include "Scene/Text/Glyphs/PlannedGlyph.h"

#include <algorithm>
#include <utility>

#include "Scene/Text/Fonts/PointSize.h"
#include "Scene/Text/Glyphs/DistanceField.h"

namespace zadaradud {
namespace {

GlyphCell BitmapCell(const GlyphBox& box, float bitmapScale) {
  GlyphCell cell{.width = static_cast<std::uint32_t>(box.width),
                 .height = static_cast<std::uint32_t>(box.rows),
                 .originX = static_cast<float>(-box.left),
                 .originY = static_cast<float>(box.top)};
  if (box.pixels != GlyphBox::Pixels::Color) return cell;
  cell.scale = bitmapScale;
  cell.color = true;
  cell.colorWidth = cell.width;
  cell.colorHeight = cell.height;
  return cell;
}

// The colour bitmap at the size of distance fields, with their margin around it.
GlyphCell InField(GlyphCell cell, float pixelsPerEm) {
  const float shrink = cell.scale * kFieldPixelsPerEm / pixelsPerEm;
  cell.width = FieldSide(shrink * static_cast<float>(cell.width));
  cell.height = FieldSide(shrink * static_cast<float>(cell.height));
  cell.originX = kFieldMargin + shrink * cell.originX;
  cell.originY = kFieldMargin + shrink * cell.originY;
  cell.scale = pixelsPerEm / kFieldPixelsPerEm;
  cell.colorScale = shrink;
  cell.colorInset = kFieldMargin;
  return cell;
}

GlyphCell OutlineCell(const GlyphOutline& outline, float pixelsPerEm) {
  return {.width = outline.fieldWidth,
          .height = outline.fieldHeight,
          .originX = static_cast<float>(kFieldMargin - kFieldPixelsPerEm * outline.left),
          .originY = static_cast<float>(outline.fieldHeight - (kFieldMargin - kFieldPixelsPerEm * outline.bottom)),
          .scale = pixelsPerEm / kFieldPixelsPerEm};
}

std::vector<std::uint8_t> CoverageOfColor(const GlyphCell& cell) {
  std::vector<std::uint8_t> coverage;
  for (std::uint32_t y = 0; y < cell.height; ++y)
    for (std::uint32_t x = 0; x < cell.width; ++x)
      coverage.push_back(cell.ColorAt(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f)[3]);
  return coverage;
}

// Where the bitmap shows next to nothing it gets the colour of the nearest ink: blurs, and reads between its pixels,
// mix that in.
void SpreadColours(std::vector<std::uint8_t>& rgba, std::size_t width) {
  constexpr std::uint8_t kLeastInk = 32;
  const std::size_t pixels = rgba.size() / 4;
  std::vector<std::size_t> reached;
  std::vector<bool> known(pixels);
  for (std::size_t i = 0; i < pixels; ++i)
    if ((known[i] = rgba[4 * i + 3] >= kLeastInk)) reached.push_back(i);
  for (std::size_t next = 0; next < reached.size(); ++next) {
    const std::size_t from = reached[next], column = from % width;
    const auto reach = [&](std::size_t to) {
      if (known[to]) return;
      std::copy_n(&rgba[4 * from], 3, &rgba[4 * to]);
      known[to] = true;
      reached.push_back(to);
    };
    if (column > 0) reach(from - 1);
    if (column + 1 < width) reach(from + 1);
    if (from >= width) reach(from - width);
    if (from + width < pixels) reach(from + width);
  }
}

}  // namespace

std::optional<PlannedGlyph> PlanGlyph(const FaceChain::Link& font, std::uint32_t glyph, bool distanceField) {
  const GlyphBox box = font.face->BoxOf(glyph);
  const float pixelsPerEm = PixelsPerEm(font.pointSize);
  PlannedGlyph plan;
  if (!distanceField) {
    if (box.pixels != GlyphBox::Pixels::Unusable) plan.cell = BitmapCell(box, font.bitmapScale);
  } else if (box.pixels == GlyphBox::Pixels::Color) {
    plan.cell = InField(BitmapCell(box, font.bitmapScale), pixelsPerEm);
  } else {
    plan.outline = ReadGlyphOutline(*font.face, glyph);
    plan.cell = OutlineCell(plan.outline, pixelsPerEm);
  }
  if (plan.cell.width == 0 || plan.cell.height == 0) return std::nullopt;
  return plan;
}

void DrawFromBitmap(PlannedGlyph& plan, FontFace& face, std::uint32_t glyph, bool distanceField) {
  GlyphCell& cell = plan.cell;
  (cell.color ? cell.colorPixels : plan.pixels) = face.Render(glyph);
  if (cell.color) SpreadColours(cell.colorPixels, cell.colorWidth);
  if (cell.color && distanceField)
    plan.pixels = DistanceFieldOfCoverage(CoverageOfColor(cell), cell.width, cell.height);
}

}  // namespace zadaradud
