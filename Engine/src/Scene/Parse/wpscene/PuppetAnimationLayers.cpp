#include "Scene/Parse/wpscene/PuppetAnimationLayers.h"

#include <utility>

#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::wpscene {

void ParsePuppetAnimationLayers(const nlohmann::json& list, std::vector<WPPuppetLayer::AnimationLayer>& layers,
                                std::vector<nlohmann::json>& written) {
  if (!list.is_array()) return;
  for (const nlohmann::json& element : list) {
    if (!element.is_object()) continue;
    WPPuppetLayer::AnimationLayer layer;
    ReadNumberSetting(element, "animation", layer.animation);
    ReadNumberSetting(element, "id", layer.id);
    ReadPlainString(element, "name", layer.name);
    ReadPlainNumber(element, "rate", layer.rate);
    ReadPlainNumber(element, "blend", layer.blend);
    ReadPlainFlag(element, "visible", layer.visible);
    ReadPlainFlag(element, "additive", layer.additive);
    ReadPlainFlag(element, "blendin", layer.blendIn);
    ReadPlainFlag(element, "blendout", layer.blendOut);
    ReadPlainNumber(element, "blendtime", layer.blendTime);
    layers.push_back(std::move(layer));
    written.push_back(element);
  }
}

}  // namespace zadaradud::wpscene
