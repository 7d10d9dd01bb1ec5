// The members of a text layer's style by the names that scenes and scripts use, and how each is written as text.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace zadaradud {

struct TextLayerState;

struct TextStyleMember {
  // What a new value has to change.
  enum class Changes : std::uint8_t { Font, Layout, Anchor, Background, Uniforms, Materials };

  std::string_view name;
  Changes changes;
  std::string (*read)(const TextLayerState& state);
  bool (*write)(TextLayerState& state, std::string_view value);  // false for what the member can't be
};

// Null for no member.
const TextStyleMember* FindTextStyleMember(std::string_view name);

}  // namespace zadaradud
