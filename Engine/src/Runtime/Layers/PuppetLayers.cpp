// Not built yet: what others call already does nothing.
#include "Runtime/Layers/PuppetLayers.h"

namespace zadaradud {

void PuppetLayers::DispatchPuppetLayerEvents() {}
void PuppetLayers::EvaluatePuppetPoses() {}
WPPuppetLayer* PuppetLayers::FindPuppetLayer(std::string_view) { return nullptr; }
bool PuppetLayers::HasPuppets() const { return false; }
void PuppetLayers::SetPuppetRootMotion(std::string_view, bool) {}
void PuppetLayers::ForgetLayer(std::string_view) {}
void PuppetLayers::SaveLayer(std::string_view, LayerRestorers&) {}

}  // namespace zadaradud
