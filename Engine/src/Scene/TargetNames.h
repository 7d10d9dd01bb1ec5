// Names of render targets, and of what goes with them, that mean the same everywhere: to the scene's builders, its
// materials and the renderer.
#pragma once

#include <charconv>
#include <cstdint>
#include <string>
#include <string_view>

namespace zadaradud {

inline constexpr std::string_view kOutputTarget = "_rt_default";  // the scene's picture
inline constexpr std::string_view kReflectionTarget = "_rt_Reflection";
inline constexpr std::string_view kMipMappedFrameTarget = "_rt_MipMappedFrameBuffer";
inline constexpr std::string_view kVolumetricsDepthTarget = "_rt_volumetricsBack";  // the scene's depth, for lights
inline constexpr std::string_view kLinkPrefix = "_rt_link_";
inline constexpr std::string_view kLayerCompositePrefix = "_rt_imageLayerComposite_";
inline constexpr std::string_view kUnboundTexture = "$unboundTexture";  // stands where a sampled slot has nothing

// What effects call their two targets while they are built: the picture so far, and the next one.
inline constexpr std::string_view kEffectInputPrefix = "_rt_effect_pingpong_a_";
inline constexpr std::string_view kEffectOutputPrefix = "_rt_effect_pingpong_b_";

// Told from a texture file by its name alone.
inline bool NamesRenderTarget(std::string_view name) { return name.starts_with("_rt_") || name.starts_with("_alias_"); }

// The picture of a layer, as other layers' materials refer to it.
inline std::string GenLinkTex(std::int64_t layerId) { return std::string(kLinkPrefix) + std::to_string(layerId); }

// The layer of such a name; 0 when no layer's number follows the prefix.
inline std::int32_t LayerOfLink(std::string_view link) {
  const std::string_view digits = link.substr(kLinkPrefix.size());
  std::uint32_t layer = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), layer);
  return static_cast<std::int32_t>(layer);
}

// What a layer is drawn into for its own sake.
inline std::string LayerCompositeTargetKey(std::int64_t layerId) {
  return std::string(kLayerCompositePrefix) + std::to_string(layerId);
}

// The camera that sees it there.
inline std::string LayerCompositeCamera(std::int64_t layerId) {
  return "layer_composite_camera_" + std::to_string(layerId);
}

}  // namespace zadaradud
