// No puppet moves yet, so nothing is prepared for it.
#include "Scene/Parse/Models/PuppetPreparation.h"

namespace zadaradud {

std::shared_ptr<const WPPuppet::BoneSimulation> ParseBoneSimulation(std::string_view) { return nullptr; }
void PreparePuppetMorphMetadata(WPMdl&) {}
void WPPuppet::prepared() {}

}  // namespace zadaradud
