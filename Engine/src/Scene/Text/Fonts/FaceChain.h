// The fonts of one text, at its size: the layer's own, and behind it those that were needed for characters that it
// lacks, in the end any that the system has. Lives for one layout, inside g_freetype_mutex.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/Text/Fonts/FaceCache.h"
#include "Scene/Text/Fonts/SystemFontFace.h"

namespace zadaradud {

struct TextLayerState;

class FaceChain {
 public:
  struct Link {
    std::shared_ptr<FontFace> face;
    std::string name;
    float pointSize = 0;
    float bitmapScale = 1;
    bool noCjk = false;  // it has some punctuation and a few ideographs, which don't go with the others
  };

  explicit FaceChain(const TextLayerState& state);

  bool empty() const { return links_.empty(); }  // no font could be opened
  const Link& operator[](std::size_t index) const { return links_[index]; }
  std::size_t size() const { return links_.size(); }
  const SystemFontFit& fit() const { return fit_; }  // of the first

  // The first that has the whole cluster (see Clusters.h), or else what it begins with. A cluster may ask for a
  // coloured font, or a plain one. Opens further fonts until one has it; nothing when none does.
  std::optional<std::uint8_t> FaceFor(std::u32string_view cluster);

 private:
  template <class Fits>
  std::optional<std::uint8_t> FirstThat(const Fits& fits);
  bool Hold(NamedFace named, float sizeScale, bool noCjk = false);
  bool HoldPrimary(const SystemFontFace& font);
  void AddNextFallback();

  const float size_;
  const SharedFontData emojiFontData_;
  const bool bringsFont_;  // the wallpaper does, with emoji of its own kind if it has any
  std::vector<Link> links_;
  SystemFontFit fit_;
  std::size_t fallbacksTried_ = 0;
};

}  // namespace zadaradud
