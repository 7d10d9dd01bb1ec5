#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace zadaradud {

struct ParseContext;

// Lets scripts play and pause the videos among a layer's textures. The first one tells them its time and its length.
void RegisterLayerVideos(ParseContext& ctx, std::string_view layer, const std::vector<std::string>& textures);

}  // namespace zadaradud
