// The readers of what follows the meshes in a model file. Each stays within its block.
#pragma once

#include <vector>

#include "Scene/Parse/Models/MdlFile.h"
#include "Scene/Parse/Models/WPMdl.h"

namespace zadaradud {

// Bones, and what hangs on them. False refuses the model; damage behind the bones only cuts off what follows it.
// The position after the block goes to `end`.
bool ReadSkeleton(const MdlFile& file, const MdlBlock& block, WPPuppet& puppet, std::size_t& end);

// False refuses the model.
bool ReadAttachments(const MdlFile& file, const MdlBlock& block, WPPuppet& puppet);

// All of them, or none and a line in the log.
void ReadAnimations(const MdlFile& file, const MdlBlock& block, std::size_t meshCount, WPPuppet& puppet);

// False, with nothing changed, when anything in the block is wrong.
bool ReadMorph(const MdlFile& file, const MdlBlock& block, const std::vector<WPMdl::Mesh>& meshes,
               std::size_t boneCount, std::vector<WPMdl::MorphSection>& sections);

void ReadExtraMatrices(const MdlFile& file, const MdlBlock& block, WPPuppet& puppet);

}  // namespace zadaradud
