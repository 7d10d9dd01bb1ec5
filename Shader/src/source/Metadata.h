// Reads what a stage's comments say about its material: which property feeds a uniform, what it starts with, which
// texture a sampler gets on its own, and which combos come with all that.
//
//   // [COMBO] {"combo":"BLEND","default":2}
//   uniform sampler2D g_Texture1; // {"material":"mask","combo":"MASK","default":"util/white"}
#pragma once

#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/Result.h"
#include "documents/RequestError.h"
#include "documents/Response.h"
#include "documents/ShaderRequest.h"
#include "source/Items.h"

namespace xlat::metadata {

struct Annotations {
  response::Metadata metadata;  // without the active slots, which are known when the program is translated
  // Of the metadata's combos, those that come with a texture and those that stand outside of all conditionals.
  std::vector<response::ComboEntry> texture_combos;
  std::vector<response::ComboEntry> certain_combos;
  std::set<std::string> uniforms;  // that have a comment
};

// `items` are those of `text`.
Result<Annotations, request::RequestError> extract(std::span<const items::Item> items, std::string_view text,
                                                   std::span<const request::TextureRecord> textures);

}  // namespace xlat::metadata
