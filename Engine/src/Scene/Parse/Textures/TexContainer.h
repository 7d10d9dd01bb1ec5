// The head of a .tex file: versions, sizes, format, sampling and variants of the texture, before its pictures begin.
//
//   "TEXV0005\0" "TEXI0001\0" | format, flags, texture width and height, picture width and height, [slices], [unused]
//   "TEXB0004\0" | count of pictures, [kind of encoded picture], [variants]
//   per picture: count of levels | per level: head, bytes, [patches]
//   [ "TEXS0003\0", frames of a sprite sheet ]
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Scene/IImageParser.h"
#include "Scene/Image.h"
#include "Scene/Parse/Textures/TexStream.h"
#include "Scene/Parse/Textures/WeTextureFormat.h"

namespace zadaradud {

struct TexContainer {
  enum Flag : std::uint32_t {
    kPointSampling = 1u << 0,
    kClamp = 1u << 1,
    kSpriteSheet = 1u << 2,
    kClip = 1u << 5,
    kSlices = 1u << 6,
    kCompo1 = 1u << 20,  // three more follow
  };

  // Pixels that replace others while a condition holds; see TexVariants.h.
  struct VariantRecord {
    std::int32_t group = 0;
    std::int32_t id = 0;    // of its patches
    std::int32_t mode = 0;  // of its patches
    std::string json;       // the condition
  };

  std::int32_t texvVersion = -1, texiVersion = -1, texbVersion = -1;
  std::int32_t formatCode = 0;
  std::uint32_t flags = 0;
  std::int32_t textureWidth = 0, textureHeight = 0;
  std::int32_t imageWidth = 0, imageHeight = 0;
  std::int32_t sliceCount = 1;
  std::int32_t pictureCount = 0;
  std::int32_t pictureType = -1;
  std::vector<VariantRecord> variants;
  std::map<std::int32_t, std::int32_t> chosenPatches;  // id to mode
  std::map<std::string, std::string, std::less<>> variantChoices;
  const WeTextureFormat* format = nullptr;  // never null once read

  bool Is(Flag flag) const { return (flags & flag) != 0; }
  bool HoldsEncodedPictures() const { return texbVersion >= 3 && pictureType != -1; }
};

struct TexLevelHead {
  std::int32_t width = 0, height = 0;
  std::int32_t slices = 1;
  bool lz4 = false;
  std::int32_t decompressedSize = 0;
  std::int32_t storedSize = 0;

  // Within the limits, and with its bytes in the file.
  bool IsUsable(std::uint64_t bytesLeft) const;
};

// What the texels of a level take in the container's format.
std::uint64_t TexelBytes(const TexContainer& container, const TexLevelHead& head);

// Whether a level of so many bytes may be a picture or clip that nothing in the file calls one. Plain texels may begin
// like a picture by chance, but they are as many as they should be.
bool MayBeUnlabelledFile(const TexContainer& container, const TexLevelHead& head, std::uint64_t byteCount);

// Nothing after a log line when the file can't be used.
std::optional<TexContainer> ReadContainer(TexStream& file, const IImageParser::VariantCondition& condition);

// What the head alone tells; the first level tells the rest.
ImageHeader HeaderOf(const TexContainer& container);
void DescribeFirstLevel(ImageHeader& header, std::int32_t width, std::int32_t height);

// Nothing when the file ends before.
std::optional<TexLevelHead> ReadLevelHead(TexStream& file, const TexContainer& container);

// The number of a stamp such as "TEXB0004"; -1 when the nine bytes are another one.
std::int32_t StampVersion(const std::array<char, 9>& stamp, std::string_view letters);

}  // namespace zadaradud
