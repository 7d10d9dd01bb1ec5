#include "Scene/Parse/Layers/LayerVideos.h"

#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"

namespace zadaradud {

void RegisterLayerVideos(ParseContext& ctx, std::string_view layer, const std::vector<std::string>& textures) {
  const Scene& scene = *ctx.scene;
  if (!scene.runtime) return;
  for (const std::string& name : textures) {
    const SceneTexture* const texture = Find(scene.textures, name);
    if (texture && texture->isClip) scene.runtime->videos->RegisterNodeVideoTexture(std::string(layer), name);
  }
}

}  // namespace zadaradud
