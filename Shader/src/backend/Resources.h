// What the globals of a stage are to the host: the one place that tells buffers, textures and samplers apart.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "backend/Module.h"

namespace xlat::moduleir {

struct ResourceClass {
  enum class Kind {
    NotAResource,
    UniformBuffer,
    StorageBuffer,
    Texture,
    StorageTexture,
    Sampler,
    ImmediateData,  // push constants
    Unsupported
  };
  Kind kind = Kind::NotAResource;
  std::string_view what = {};  // says in a message what an unsupported global is
};

ResourceClass classify(const Module& module, const Global& global);

// How many descriptors the global takes: 1, or the size of its array, or 0 for an array without a fixed size.
std::uint32_t descriptor_count(const Module& module, const Global& global);

// The global's own name, else that of its type, else nothing.
std::string_view resource_name(const Module& module, const Global& global);

// The type behind any arrays.
Id element_type(const Module& module, Id type);

// The variable or parameter that a pointer leads into, through any accesses.
Id base_of(const Module& module, Id pointer);

// A pointer into what another pointer leads to.
bool is_access(spv::Op op);

bool is_atomic(spv::Op op);

// By id: whether the code that starts at this function can touch the global.
std::vector<bool> used_globals(const Module& module, Id function);

}  // namespace xlat::moduleir
