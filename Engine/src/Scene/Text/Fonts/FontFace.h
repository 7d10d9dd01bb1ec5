// One opened font: FreeType's face, HarfBuzz's font over it, and what is known of its glyphs.
//
// Faces are shared by all layers of all scenes, and each user sets the size that it needs. So they are opened, used and
// closed only while g_freetype_mutex is held.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Scene/Text/Fonts/SharedFontData.h"

struct FT_FaceRec_;
struct FT_LibraryRec_;
struct hb_font_t;

namespace zadaradud {

// Guards faces, their cache, and the glyph atlases.
extern std::mutex g_freetype_mutex;

// The bitmap that a glyph would give, in whole pixels from the pen and with y upwards.
struct GlyphBox {
  enum class Pixels : std::uint8_t { Unusable, Coverage, Color };

  std::int32_t left = 0, top = 0, width = 0, rows = 0;
  Pixels pixels = Pixels::Unusable;  // also of what is too large to be drawn

  bool empty() const { return width <= 0 || rows <= 0; }
};

class FontFace {
 public:
  // Null for what is no font.
  static std::shared_ptr<FontFace> OfBytes(SharedFontData data);
  static std::shared_ptr<FontFace> OfFile(const std::string& path, long index);

  ~FontFace();
  FontFace(const FontFace&) = delete;
  FontFace& operator=(const FontFace&) = delete;

  std::string_view PostScriptName() const;
  long FacesInFile() const;
  bool Covers(char32_t codePoint) const;
  const SharedFontData& data() const { return data_; }  // none for a face from a file

  // A font of bitmaps takes the smallest of its sizes that is large enough, or else its largest.
  bool SetFaceSize(float pointSize);
  float BitmapScale() const;  // from that size to the one asked for

  // Found without drawing the glyph, and remembered. Empty for a glyph without ink, or a damaged one.
  GlyphBox BoxOf(std::uint32_t glyph);
  // The box's pixels from the top: one byte of coverage each, or four of RGBA with straight alpha.
  std::vector<std::uint8_t> Render(std::uint32_t glyph);

  FT_FaceRec_* freeType() const { return face_; }
  hb_font_t* harfBuzz();  // at the present size

 private:
  FontFace(std::shared_ptr<FT_LibraryRec_> library, FT_FaceRec_* face, SharedFontData data);

  const std::shared_ptr<FT_LibraryRec_> library_;  // outlives its faces, also at the end of the process
  const SharedFontData data_;
  FT_FaceRec_* const face_;
  hb_font_t* font_ = nullptr;
  float pointSize_ = 0;                                // 0: none is set
  std::unordered_map<std::uint64_t, GlyphBox> boxes_;  // by size and glyph
};

}  // namespace zadaradud
