// Which descriptor binding each resource of a program has in the legal text. All lie in set 0.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "base/Result.h"
#include "base/TextMap.h"
#include "legalize/Collect.h"
#include "legalize/LegalizeError.h"

namespace xlat::legalize::bindings {

struct TextureBinding {
  std::uint32_t texture = 0;
  std::uint32_t sampler = 0;
  bool operator==(const TextureBinding&) const = default;
};

struct Bindings {
  std::optional<std::uint32_t> block;
  TextMap<TextureBinding> textures;               // every texture that a stage declares, by name
  std::map<std::uint8_t, TextureBinding> planes;  // the chroma textures, by slot
};

struct Needs {
  bool block = false;           // the uniform block has members
  bool loose_uniforms = false;  // and some of them are the author's
  std::vector<std::uint8_t> planes;
  bool allow_high = false;  // bindings above 31
};

// A single stage has all its textures before the samplers, a program has them in pairs.
Result<Bindings, error::LegalizeError> allocate_standalone(const collect::StageDecls& stage, const Needs& needs);
Result<Bindings, error::LegalizeError> allocate_program(const collect::StageDecls& vertex,
                                                        const collect::StageDecls& fragment, const Needs& needs);

}  // namespace xlat::legalize::bindings
