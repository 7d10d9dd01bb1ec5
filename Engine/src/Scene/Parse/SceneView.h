#pragma once

#include <cstdint>
#include <functional>

namespace zadaradud {

namespace wpscene {
struct WPScene;
}
struct ParseContext;
struct SceneParseRequest;

// The cameras of a scene, the targets that every scene is drawn into, and the zoom, which decides the size of both.
void SetUpView(ParseContext& ctx, const SceneParseRequest& request, const wpscene::WPScene& document);

// For each pixel of the scene's picture: more than one only with models. The chooser leads from the samples that are
// wanted to those that can be had, and may be empty.
std::uint32_t OutputSamples(const ParseContext& ctx, const std::function<std::uint32_t(std::uint32_t)>& chooser);

}  // namespace zadaradud
