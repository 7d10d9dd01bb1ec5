// Which slot of the Metal argument table each resource of a stage gets. The same numbers, moved by the slot's kind, are
// the bindings of the stage's SPIR-V.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Result.h"

namespace xlat::binding {

enum class SlotKind : std::uint8_t { Buffer, Texture, Sampler };

// "buffer", "texture" or "sampler".
std::string_view kind_name(SlotKind kind);

struct StageResource {
  std::string name;
  std::optional<std::uint32_t> binding;
  std::uint32_t set = 0;
  SlotKind kind = SlotKind::Buffer;
};

struct Binding {
  std::string name;
  std::uint32_t set = 0;
  std::uint32_t binding = 0;
  std::uint32_t slot = 0;
  SlotKind slot_kind = SlotKind::Buffer;

  std::string to_json() const;
  bool operator==(const Binding&) const = default;
};

struct BindingError {
  bool is_slot_over_limit = false;  // the shader has too many resources, rather than one that cannot be bound
  std::string message;
  bool operator==(const BindingError&) const = default;
};

// One binding per resource, in the same order. Slots are dense per kind and follow the binding numbers.
Result<std::vector<Binding>, BindingError> assign_stage_slots(const std::vector<StageResource>& resources);

// The binding of a resource in the stage's SPIR-V: 0 and up for buffers, 32 for textures, 160 for samplers.
std::uint32_t gpu_binding(const Binding& binding);

}  // namespace xlat::binding
