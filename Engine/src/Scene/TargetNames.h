// Names of render targets that mean the same everywhere: to the scene's builders, its materials and the renderer.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace zadaradud {

inline constexpr std::string_view kOutputTarget = "_rt_default";  // the scene's picture
inline constexpr std::string_view kReflectionTarget = "_rt_Reflection";
inline constexpr std::string_view kMipMappedFrameTarget = "_rt_MipMappedFrameBuffer";
inline constexpr std::string_view kLinkPrefix = "_rt_link_";
inline constexpr std::string_view kLayerCompositePrefix = "_rt_imageLayerComposite_";
inline constexpr std::string_view kUnboundTexture = "$unboundTexture";  // stands where a sampled slot has nothing

// Told from a texture file by its name alone.
inline bool NamesRenderTarget(std::string_view name) { return name.starts_with("_rt_") || name.starts_with("_alias_"); }

// The picture of a layer, as other layers' materials refer to it.
inline std::string GenLinkTex(std::int64_t layerId) { return std::string(kLinkPrefix) + std::to_string(layerId); }

// What a layer is drawn into for its own sake.
inline std::string LayerCompositeTargetKey(std::int64_t layerId) {
  return std::string(kLayerCompositePrefix) + std::to_string(layerId);
}

}  // namespace zadaradud
