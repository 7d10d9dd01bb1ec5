// Variants of a texture: parts of its levels that look different while a condition holds, such as the value of a user
// property. Their patches follow the bytes of every level, whether the variant was chosen or not.
#pragma once

#include <cstdint>
#include <vector>

#include "Scene/IImageParser.h"
#include "Scene/Image.h"
#include "Scene/Parse/Textures/TexContainer.h"
#include "Scene/Parse/Textures/TexStream.h"

namespace zadaradud {

struct TexLevelPatch {
  enum Mode : std::int32_t { kBlend = 1, kWholeLevel = 2 };

  std::int32_t mode = 0;
  std::int32_t x = 0, y = 0;
  ImageData data;  // the size in texels; the bytes as in the file
};

// False after a log line when the records can't be read.
bool ReadVariantRecords(TexStream& file, TexContainer& container);

// Asks for each variant whether it applies, and notes the answers. The first of a group that does is taken.
void ChooseVariants(TexContainer& container, const IImageParser::VariantCondition& condition);

// Reads the chosen patches of a level, or passes over them all when `patches` is null. False when they are cut short.
bool ReadLevelPatches(TexStream& file, const TexContainer& container, std::vector<TexLevelPatch>* patches);

// `formatCode` is what the level's bytes are stored as: the container's for raw levels, 0 for decoded pictures.
// A patch that doesn't fit is left out.
void ApplyPatches(const TexContainer& container, const TexLevelHead& head, std::vector<TexLevelPatch> patches,
                  std::int32_t formatCode, ImageData& level);

}  // namespace zadaradud
