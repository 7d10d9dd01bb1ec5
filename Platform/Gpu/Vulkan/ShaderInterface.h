// What a shader stage expects to be bound, read from its SPIR-V.
#pragma once
#include <span>
#include <string>
#include <vector>

#include "Platform/Gpu/Types.h"

namespace gpu {

enum class Resource : uint8_t { Uniforms, Texture, StorageTexture, Sampler };

struct ShaderBinding {
  Resource kind{};
  uint32_t index = 0;             // in the argument table of its kind
  uint32_t bytes = 0;             // length of a uniform block
  std::vector<uint32_t> samples;  // indices of the textures that a sampler is used with
  bool operator==(const ShaderBinding&) const = default;
};

struct ShaderInterface {
  std::string entry;  // what the module calls its function
  std::vector<ShaderBinding> bindings;
  uint32_t groupWidth = 1, groupHeight = 1;
};

// False with the reason in `error` where the module is damaged or binds something that encoders cannot.
bool readShaderInterface(std::span<const uint32_t> spirv, Stage, ShaderInterface&, std::string& error);

}  // namespace gpu
