// Not built yet: what others call already does nothing.
#include "Runtime/Layers/EffectObjects.h"

namespace zadaradud {

std::string EffectObjects::RegisterEffectObject(std::string_view, std::shared_ptr<SceneImageEffect>, std::string_view,
                                                std::vector<EffectMaterialPass>, bool) {
  return {};
}
void EffectObjects::ForgetLayer(std::string_view) {}
void EffectObjects::SaveLayer(std::string_view, LayerRestorers&) {}

}  // namespace zadaradud
