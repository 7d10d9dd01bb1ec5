// The pictures of a .tex file with their mip levels, which follow its head.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Scene/Image.h"
#include "Scene/Parse/Textures/TexContainer.h"
#include "Scene/Parse/Textures/TexFrameTable.h"
#include "Scene/Parse/Textures/TexStream.h"

namespace zadaradud {

struct TexLevelLimits {
  // Leading levels are left out while the next one still covers the surface, and is as large as the picture times the
  // scale at which the scene is drawn. 0: none are.
  std::uint64_t surfaceSize = 0;
  std::uint64_t mostBytes = std::uint64_t{4} << 30;  // of all levels; files that ask for more are refused
  double sceneScale = 0;
};

// Fills the image's pictures, and what its header says of their bytes. Returns what is wrong with the file, or null.
const char* ReadPictures(TexStream& file, const TexContainer& container, const TexLevelLimits& limits, Image& image,
                         std::vector<PictureSize>& sizes);

// Passes over all pictures of a sprite sheet. Nothing when the file is damaged.
std::optional<std::vector<PictureSize>> MeasurePictures(TexStream& file, const TexContainer& container);

// The bytes of one level, decompressed. Without pixels when they can't be had.
ImageData ReadLevelBytes(TexStream& file, const TexContainer& container, const TexLevelHead& head);

}  // namespace zadaradud
