#include <freetype/freetype.h>
#include <msdfgen.h>
#include <pango/pangocairo.h>

#include <chrono>
#include <mutex>
#include <stdexcept>
#include <string>
#include <vector>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/Parse/TestWallpaper.h"
#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/Glyphs/OutlineField.h"
#include "SideBySide/SideBySide.h"
#include "Tests/Texts/TestTextWallpaper.h"

namespace zadaradud {
namespace {

// 200 characters that differ from round to round.
std::string Words(int round) {
  std::string words = std::to_string(round % 10) + " ";
  while (words.size() < 200) words += "The quick brown fox jumps over the lazy dog. ";
  return words.substr(0, 200);
}

// From SetNodeText to the rewritten mesh, by way of the worker, beside Pango setting the text and Cairo drawing it.
SIDE_BY_SIDE("text-change") {
  const testing::TextWallpaper files(nlohmann::json{
      {{"name", "t"}, {"text", "0123456789" + Words(0)}, {"pointsize", 12}, {"limitwidth", true}, {"maxwidth", 1200}}});
  testing::TestWallpaper wallpaper(files.folder.path());
  const auto scene = wallpaper.Parse();
  TextLayers& texts = *scene->runtime->texts;
  const std::string name = scene->runtime->nodes->ResolveLayerName("t");

  cairo_surface_t* const surface = cairo_image_surface_create(CAIRO_FORMAT_A8, 1200, 300);
  cairo_t* const cairo = cairo_create(surface);
  PangoLayout* const layout = pango_cairo_create_layout(cairo);
  PangoFontDescription* const font = pango_font_description_from_string("Liberation Sans 50px");
  pango_layout_set_font_description(layout, font);
  pango_layout_set_width(layout, 1200 * PANGO_SCALE);

  int ourRound = 0, theirRound = 0;
  side_by_side::compare(
      [&] {
        if (!texts.SetNodeText(name, Words(++ourRound))) throw std::runtime_error("there is no text layer");
        texts.PumpTextLayerCache();
        texts.WaitForTextLayout();
        texts.PumpTextLayerCache();
      },
      [&] {
        pango_layout_set_text(layout, Words(++theirRound).c_str(), -1);
        pango_cairo_show_layout(cairo, layout);
      },
      501);

  pango_font_description_free(font);
  g_object_unref(layout);
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
}

// The first build of 300 Chinese characters, beside nothing but their distance fields on one thread.
SIDE_BY_SIDE("text-fields") {
  const std::string bytes = testing::FontBytes("WenQuanYi Micro Hei");
  TextLayerState state = testing::TextIn(bytes, "");
  state.distanceField = true;
  std::vector<GlyphOutline> outlines;
  {
    const std::lock_guard lock(g_freetype_mutex);
    FaceChain chain(state);
    for (char32_t c = 0x4E00; outlines.size() < 300; c += 61) {
      state.text += {char(0xE0 | c >> 12), char(0x80 | (c >> 6 & 0x3F)), char(0x80 | (c & 0x3F))};
      outlines.push_back(ReadGlyphOutline(*chain[0].face, FT_Get_Char_Index(chain[0].face->freeType(), c)));
    }
  }
  side_by_side::compare(
      [&] {
        state.fontData = SharedFontData(bytes);  // other bytes have an atlas of their own
        if (BuildTextGlyphs(state).glyphs.size() != 300) throw std::runtime_error("glyphs are missing");
      },
      [&] {
        for (const GlyphOutline& outline : outlines) {
          msdfgen::Bitmap<float, 3> field(int(outline.fieldWidth), int(outline.fieldHeight));
          msdfgen::generateMSDF(field, *outline.shape,
                                {msdfgen::Vector2(32), {0.375 - outline.left, 0.375 - outline.bottom}},
                                msdfgen::Range(0.75));
          side_by_side::keep(field);
        }
      },
      3);
}

}  // namespace
}  // namespace zadaradud
