#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Utils/StringMap.h"

namespace zadaradud::metal {

struct MetalUniformMember {
  std::uint32_t offset = 0;  // in bytes, as are the sizes
  std::uint32_t size = 0;
  std::uint32_t elementCount = 1;  // numbers in one element
  std::uint32_t arrayCount = 0;    // 0: not an array
  std::uint32_t arrayStride = 0;
};

struct MetalUniformBlock {
  std::string name;
  std::uint32_t size = 0;
  std::uint32_t binding = 0;
  StringMap<MetalUniformMember> members;
};

struct MetalVertexInput {
  std::string name;
  std::uint32_t location = 0;
  std::string format;  // such as "r32g32_sfloat"
};

struct MetalDescriptorBinding {
  enum class Kind : std::uint8_t { UniformBuffer, SampledImage, CombinedImageSampler, Sampler };
  enum class Image : std::uint8_t { D2, D3, D2Multisample, Depth, Other };

  std::string name;
  std::uint32_t binding = 0;
  Kind kind = Kind::UniformBuffer;
  Image image = Image::D2;
  bool comparison = false;
};

struct MetalVertexPosition {
  std::string input;   // the vertex input that holds the position
  std::string matrix;  // the uniform that takes it to clip space; "" for none
};

// A component of a uniform, or, where that has no name, a constant.
struct MetalColourFactor {
  std::string uniform;
  std::uint32_t component = 0;
  std::uint32_t constantBits = 0;  // of a 32-bit float
};

// What a translated program binds and reads, as the translator tells it.
struct MetalShaderReflection {
  std::vector<MetalUniformBlock> uniformBlocks;  // the first is the one that the renderer fills
  std::vector<MetalVertexInput> vertexInputs;
  std::vector<MetalDescriptorBinding> descriptorBindings;
  std::vector<std::uint32_t> activeTextureSlots;

  // What the translator could prove. Absent when it could not.
  std::optional<MetalVertexPosition> vertexPosition;
  bool fragmentAlwaysWrites = false;
  std::optional<StringSet> readUniforms;
  // Red, green, blue and alpha, each the product of its factors.
  std::array<std::optional<std::vector<MetalColourFactor>>, 4> fragmentColour;

  // Of the first uniform block; null when it has no such member.
  const MetalUniformMember* member(std::string_view name) const;
  // Whether the value of that member can matter to the picture.
  bool readsMember(std::string_view name) const;
};

// Reads the translator's reflection document. False, with a text for a person in `error`, when it cannot be read or
// asks for something that the renderer does not have; the reflection is then incomplete.
bool ParseMetalShaderReflection(std::string_view text, MetalShaderReflection& reflection, std::string* error);

}  // namespace zadaradud::metal
