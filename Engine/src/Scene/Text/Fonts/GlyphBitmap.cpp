#include "Scene/Text/Fonts/GlyphBitmap.h"

#include <freetype/freetype.h>
#include <freetype/ftcolor.h>
#include <freetype/ftoutln.h>

#include <algorithm>
#include <optional>

namespace zadaradud {
namespace {

using Pixels = GlyphBox::Pixels;

constexpr std::int32_t kLongestSide = 4096;
constexpr std::int64_t kMostLayerPixels = std::int64_t{8} * kLongestSide * kLongestSide;  // of all layers together

FT_Int32 ColorFlag(FT_Face face) { return FT_HAS_COLOR(face) ? FT_LOAD_COLOR : 0; }

// Far enough for any glyph, and near enough that sums of two stay in range.
std::int32_t WholePixels(FT_Pos pixels) {
  return static_cast<std::int32_t>(std::clamp<FT_Pos>(pixels, -1 << 28, 1 << 28));
}

GlyphBox OutlineBox(const FT_Outline& outline) {
  FT_BBox bounds;
  FT_Outline_Get_CBox(&outline, &bounds);
  const std::int32_t left = WholePixels(bounds.xMin >> 6), right = WholePixels((bounds.xMax + 63) >> 6);
  const std::int32_t bottom = WholePixels(bounds.yMin >> 6), top = WholePixels((bounds.yMax + 63) >> 6);
  return {left, top, right - left, top - bottom, Pixels::Coverage};
}

GlyphBox PlainBox(FT_Face face, std::uint32_t glyph, FT_Int32 flags) {
  if (FT_Load_Glyph(face, glyph, flags | FT_LOAD_BITMAP_METRICS_ONLY) != 0) return {};
  const FT_GlyphSlotRec& slot = *face->glyph;
  if (slot.format == FT_GLYPH_FORMAT_OUTLINE) return OutlineBox(slot.outline);
  if (slot.format != FT_GLYPH_FORMAT_BITMAP) return {};
  const Pixels pixels = slot.bitmap.pixel_mode == FT_PIXEL_MODE_BGRA   ? Pixels::Color
                        : slot.bitmap.pixel_mode == FT_PIXEL_MODE_GRAY ? Pixels::Coverage
                                                                       : Pixels::Unusable;
  return {WholePixels(slot.bitmap_left), WholePixels(slot.bitmap_top), WholePixels(slot.bitmap.width),
          WholePixels(slot.bitmap.rows), pixels};
}

GlyphBox Around(const GlyphBox& a, const GlyphBox& b) {
  if (a.empty() || b.empty()) return a.empty() ? b : a;
  const std::int32_t left = std::min(a.left, b.left), top = std::max(a.top, b.top);
  return {left, top, std::max(a.left + a.width, b.left + b.width) - left,
          top - std::min(a.top - a.rows, b.top - b.rows)};
}

// Of a glyph that is a stack of coloured outlines; nothing for any other.
std::optional<GlyphBox> LayeredBox(FT_Face face, std::uint32_t glyph) {
  std::optional<GlyphBox> whole;
  std::int64_t drawn = 0;
  FT_LayerIterator layers{};
  FT_UInt layer = 0, colour = 0;
  while (drawn <= kMostLayerPixels && FT_Get_Color_Glyph_Layer(face, glyph, &layer, &colour, &layers)) {
    const GlyphBox box = PlainBox(face, layer, FT_LOAD_DEFAULT);
    drawn += std::int64_t{box.width} * box.rows;
    whole = Around(whole.value_or(box), box);
  }
  if (whole) whole->pixels = drawn <= kMostLayerPixels ? Pixels::Color : Pixels::Unusable;
  return whole;
}

void Unpremultiply(const std::uint8_t* bgra, std::uint8_t* rgba) {
  const int alpha = bgra[3];
  if (alpha == 0) return;
  for (int i = 0; i < 3; ++i)
    rgba[i] = static_cast<std::uint8_t>(std::min(255, (bgra[2 - i] * 255 + alpha / 2) / alpha));
  rgba[3] = bgra[3];
}

}  // namespace

GlyphBox MeasureGlyphBitmap(FT_Face face, std::uint32_t glyph) {
  const std::optional<GlyphBox> layered = FT_HAS_COLOR(face) ? LayeredBox(face, glyph) : std::nullopt;
  GlyphBox box = layered ? *layered : PlainBox(face, glyph, ColorFlag(face));
  if (box.empty()) return {};
  if (box.width > kLongestSide || box.rows > kLongestSide) box.pixels = Pixels::Unusable;
  return box;
}

std::vector<std::uint8_t> RenderGlyphBitmap(FT_Face face, std::uint32_t glyph, const GlyphBox& box) {
  if (box.pixels == Pixels::Unusable) return {};
  const bool color = box.pixels == Pixels::Color;
  const std::ptrdiff_t channels = color ? 4 : 1;
  std::vector<std::uint8_t> pixels(static_cast<std::size_t>(channels * box.width * box.rows));
  if (FT_Load_Glyph(face, glyph, FT_LOAD_RENDER | (color ? FT_LOAD_COLOR : 0)) != 0) return pixels;
  const FT_Bitmap& bitmap = face->glyph->bitmap;
  if (!bitmap.buffer || bitmap.pitch < 0 || bitmap.pixel_mode != (color ? FT_PIXEL_MODE_BGRA : FT_PIXEL_MODE_GRAY))
    return pixels;

  // Empty layers make FreeType's bitmap larger than the ink.
  const std::ptrdiff_t dx = box.left - face->glyph->bitmap_left, dy = face->glyph->bitmap_top - box.top;
  const std::ptrdiff_t right = std::min<std::ptrdiff_t>(box.width, bitmap.width - dx);
  const std::ptrdiff_t bottom = std::min<std::ptrdiff_t>(box.rows, bitmap.rows - dy);
  const std::ptrdiff_t left = std::max<std::ptrdiff_t>(-dx, 0);
  for (std::ptrdiff_t y = std::max<std::ptrdiff_t>(-dy, 0); y < bottom && left < right; ++y) {
    const std::uint8_t* const from = bitmap.buffer + (y + dy) * bitmap.pitch + (left + dx) * channels;
    std::uint8_t* const to = pixels.data() + (y * box.width + left) * channels;
    if (!color) std::copy_n(from, right - left, to);
    for (std::ptrdiff_t x = 0; color && x < right - left; ++x) Unpremultiply(from + 4 * x, to + 4 * x);
  }
  return pixels;
}

}  // namespace zadaradud
