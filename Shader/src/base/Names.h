// The names that the translator gives to resources and recognises again, and the rules for names from outside.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>

namespace xlat::names {

// The texture that the engine binds to slot n, and what belongs to it.
std::string texture_name(std::uint32_t slot);
std::string sampler_name(std::string_view texture);
std::string video_chroma_name(std::uint32_t slot);
std::string video_range_member(std::uint32_t slot);
std::string video_matrix_member(std::uint32_t slot);
std::string video_uv_offset_member(std::uint32_t slot);
std::string video_uv_transform_member(std::uint32_t slot);

// A letter or underscore, then letters, digits and underscores, all ASCII.
bool is_identifier(std::string_view text);
// Identifiers joined by dots.
bool is_valid_resource_name(std::string_view text);

// For ASCII letters only: the names of combos are the same when they differ in nothing else.
std::string lower_case(std::string_view name);
bool same_ignoring_case(std::string_view a, std::string_view b);

struct NoSlotName {
  bool operator==(const NoSlotName&) const = default;
};
// A slot name such as g_Texture01, which would name the same slot as another text.
struct LeadingZero {
  bool operator==(const LeadingZero&) const = default;
};
// The slot number, at most the largest 32-bit number. What numbers are allowed is for the caller to say.
using SlotName = std::variant<NoSlotName, LeadingZero, std::uint32_t>;

SlotName classify_slot_name(std::string_view name);

}  // namespace xlat::names
