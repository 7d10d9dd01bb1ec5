#include "Scene/Text/Lines/Clusters.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <numeric>

namespace zadaradud {
namespace {

// No character before it joins another.
constexpr char32_t kFirstThatJoins = 0x300;

// With a font that has nothing, HarfBuzz joins what belongs together in any.
hb_font_t* EmptyFont() {
  static const std::unique_ptr<hb_font_t, void (*)(hb_font_t*)> font = [] {
    hb_face_t* const face = hb_face_create(hb_blob_get_empty(), 0);
    hb_font_t* const made = hb_font_create(face);
    hb_face_destroy(face);
    return std::unique_ptr<hb_font_t, void (*)(hb_font_t*)>(made, hb_font_destroy);
  }();
  return font.get();
}

// What scripts share gets that of the character before it, or at the beginning of the first that has one.
std::vector<hb_script_t> ScriptsOf(std::u32string_view text) {
  std::vector<hb_script_t> scripts(text.size());
  hb_script_t last = HB_SCRIPT_COMMON;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const hb_script_t own = hb_unicode_script(hb_unicode_funcs_get_default(), text[i]);
    if (own != HB_SCRIPT_COMMON && own != HB_SCRIPT_INHERITED && own != HB_SCRIPT_UNKNOWN) {
      if (last == HB_SCRIPT_COMMON) std::fill_n(scripts.begin(), i, own);
      last = own;
    }
    scripts[i] = last;
  }
  return scripts;
}

// The places in the text where the clusters of a stretch begin, whose characters have one script.
std::vector<std::size_t> BeginsIn(std::u32string_view text, std::size_t from, std::size_t to, hb_script_t script) {
  if (std::ranges::all_of(text.substr(from, to - from), [](char32_t c) { return c < kFirstThatJoins; })) {
    std::vector<std::size_t> all(to - from);
    std::iota(all.begin(), all.end(), from);
    return all;
  }
  const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer(hb_buffer_create(), hb_buffer_destroy);
  hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const std::uint32_t*>(text.data()), static_cast<int>(text.size()),
                      static_cast<unsigned>(from), static_cast<int>(to - from));
  hb_buffer_set_direction(buffer.get(), HB_DIRECTION_LTR);
  hb_buffer_set_script(buffer.get(), script);
  hb_shape(EmptyFont(), buffer.get(), nullptr, 0);

  unsigned count = 0;
  const hb_glyph_info_t* const shaped = hb_buffer_get_glyph_infos(buffer.get(), &count);
  std::vector<std::size_t> begins{from};
  for (unsigned i = 0; i < count; ++i) begins.push_back(shaped[i].cluster);
  std::ranges::sort(begins);
  const auto repeated = std::ranges::unique(begins);
  begins.erase(repeated.begin(), repeated.end());
  return begins;
}

}  // namespace

std::vector<Cluster> ClustersOf(std::u32string_view text) {
  const std::vector<hb_script_t> scripts = ScriptsOf(text);
  std::vector<Cluster> clusters;
  clusters.reserve(text.size());
  for (std::size_t from = 0; from < text.size();) {
    const hb_script_t script = scripts[from];
    const auto other = std::find_if(scripts.begin() + from, scripts.end(), [&](hb_script_t s) { return s != script; });
    const std::size_t to = other - scripts.begin();
    for (const std::size_t begin : BeginsIn(text, from, to, script)) {
      if (!clusters.empty()) clusters.back().end = begin;
      clusters.push_back({begin, to, script});
    }
    from = to;
  }
  return clusters;
}

}  // namespace zadaradud
