// Reads what a stage's comments say about its material: which property feeds a uniform, what it starts with, which
// texture a sampler gets on its own, and which combos come with all that.
//
//   // [COMBO] {"combo":"BLEND","default":2}
//   uniform sampler2D g_Texture1; // {"material":"mask","combo":"MASK","default":"util/white"}
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "base/Result.h"
#include "documents/RequestError.h"
#include "documents/Response.h"
#include "documents/ShaderRequest.h"
#include "source/Items.h"

namespace xlat::metadata {

enum class Scope { Everything, TexturesOnly };

// `items` are those of `text`. Leaves the active slots empty: they are known when the program is translated.
Result<response::Metadata, request::RequestError> extract(std::span<const items::Item> items, std::string_view text,
                                                          std::span<const request::TextureRecord> textures,
                                                          Scope scope);

}  // namespace xlat::metadata
