// What the model reader hands on to the puppets. No puppet moves yet, so it does nothing.
#pragma once

#include <memory>
#include <string_view>

#include "Scene/Parse/Models/WPMdl.h"

namespace zadaradud {

// How a bone swings by itself, from the text that its file has for it. Null for a bone that doesn't.
std::shared_ptr<const WPPuppet::BoneSimulation> ParseBoneSimulation(std::string_view settings);

// Tells the model's puppet which morphs its meshes have.
void PreparePuppetMorphMetadata(WPMdl& model);

}  // namespace zadaradud
