#include "Scene/StructuralRejection.h"

#include "Scene/Scene.h"

namespace zadaradud::metal {

std::string SceneMetalStructuralRejection(const Scene& scene) {
  if (!scene.sceneGraph) return "the scene has no drawable content";
  for (const auto& [name, texture] : scene.textures)
    if (std::string reason = MetalVideoTextureRejection(scene, name); !reason.empty()) return reason;
  return {};
}

std::string MetalVideoTextureRejection(const Scene& scene, const std::string& textureName) {
  const SceneTexture* texture = Find(scene.textures, textureName);
  if (!texture || !texture->isClip) return {};
  if (texture->spriteAnimated) return "the video texture is an animated sprite sheet";
  return texture->clipPath.empty() ? "the video texture names no media" : "";
}

}  // namespace zadaradud::metal
