// What builders of layers register for a scene that can't act on it yet. Each goes to the file of its class together
// with the first thing that reads it.
#include "Runtime/Layers/EffectObjects.h"
#include "Runtime/Layers/VideoTextures.h"

namespace zadaradud {

void VideoTextures::RegisterNodeVideoTexture(std::string, std::string) {}
std::string EffectObjects::RegisterEffectObject(std::string_view, std::shared_ptr<SceneImageEffect>, std::string_view,
                                                std::vector<EffectMaterialPass>, bool) {
  return {};
}

}  // namespace zadaradud
