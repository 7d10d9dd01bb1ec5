#include "Scene/Text/Fonts/FontFace.h"

#include <freetype/freetype.h>
#include <hb-ft.h>

#include <utility>

#include "Scene/Text/Fonts/GlyphBitmap.h"
#include "Scene/Text/Fonts/PointSize.h"

namespace zadaradud {

std::mutex g_freetype_mutex;

namespace {

constexpr std::size_t kMostRememberedBoxes = 1 << 16;  // a size that is animated would add to them without end

// Null when FreeType can't start.
const std::shared_ptr<FT_LibraryRec_>& FtLibrary() {
  static const std::shared_ptr<FT_LibraryRec_> library = [] {
    FT_Library made = nullptr;
    return FT_Init_FreeType(&made) == 0 ? std::shared_ptr<FT_LibraryRec_>(made, FT_Done_FreeType) : nullptr;
  }();
  return library;
}

bool SelectStrike(FT_Face face, long pixelsPerEm) {
  if (!FT_HAS_FIXED_SIZES(face) || face->num_fixed_sizes < 1) return false;
  int best = 0;
  for (int i = 1; i < face->num_fixed_sizes; ++i) {
    const long size = face->available_sizes[i].y_ppem, bestSize = face->available_sizes[best].y_ppem;
    if (bestSize < pixelsPerEm ? size > bestSize : size >= pixelsPerEm && size < bestSize) best = i;
  }
  return FT_Select_Size(face, best) == 0;
}

}  // namespace

std::shared_ptr<FontFace> FontFace::OfBytes(SharedFontData data) {
  const std::string_view bytes = data.bytes();
  FT_Face face = nullptr;
  if (!FtLibrary() || bytes.empty() ||
      FT_New_Memory_Face(FtLibrary().get(), reinterpret_cast<const FT_Byte*>(bytes.data()),
                         static_cast<FT_Long>(bytes.size()), 0, &face) != 0)
    return nullptr;
  return std::shared_ptr<FontFace>(new FontFace(FtLibrary(), face, std::move(data)));
}

std::shared_ptr<FontFace> FontFace::OfFile(const std::string& path, long index) {
  FT_Face face = nullptr;
  if (!FtLibrary() || FT_New_Face(FtLibrary().get(), path.c_str(), index, &face) != 0) return nullptr;
  return std::shared_ptr<FontFace>(new FontFace(FtLibrary(), face, {}));
}

FontFace::FontFace(std::shared_ptr<FT_LibraryRec_> library, FT_FaceRec_* face, SharedFontData data)
    : library_(std::move(library)), data_(std::move(data)), face_(face) {}

FontFace::~FontFace() {
  hb_font_destroy(font_);
  FT_Done_Face(face_);
}

std::string_view FontFace::PostScriptName() const {
  const char* const name = FT_Get_Postscript_Name(face_);
  return name ? name : "";
}

long FontFace::FacesInFile() const { return face_->num_faces; }

bool FontFace::Covers(char32_t codePoint) const { return FT_Get_Char_Index(face_, codePoint) != 0; }

bool FontFace::SetFaceSize(float pointSize) {
  pointSize = UsablePointSize(pointSize);
  if (pointSize == pointSize_) return true;
  const bool sized = FT_Set_Char_Size(face_, 0, FixedPointSize(pointSize), kDotsPerInch, kDotsPerInch) == 0 ||
                     SelectStrike(face_, FixedPixelsPerEm(pointSize));
  pointSize_ = sized ? pointSize : 0;
  if (sized && font_) hb_ft_font_changed(font_);  // or it would go on shaping at the old size
  return sized;
}

float FontFace::BitmapScale() const {
  if (FT_IS_SCALABLE(face_) || !face_->size || face_->size->metrics.y_ppem == 0) return 1;
  return static_cast<float>(FixedPixelsPerEm(pointSize_)) / 64 / face_->size->metrics.y_ppem;
}

GlyphBox FontFace::BoxOf(std::uint32_t glyph) {
  if (boxes_.size() > kMostRememberedBoxes) boxes_.clear();
  const auto [place, isNew] = boxes_.try_emplace(static_cast<std::uint64_t>(FixedPointSize(pointSize_)) << 32 | glyph);
  if (isNew) place->second = MeasureGlyphBitmap(face_, glyph);
  return place->second;
}

std::vector<std::uint8_t> FontFace::Render(std::uint32_t glyph) {
  return RenderGlyphBitmap(face_, glyph, BoxOf(glyph));
}

hb_font_t* FontFace::harfBuzz() {
  if (!font_) {
    font_ = hb_ft_font_create_referenced(face_);
    hb_ft_font_set_load_flags(font_, FT_LOAD_NO_HINTING);
  }
  return font_;
}

}  // namespace zadaradud
