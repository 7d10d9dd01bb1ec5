#include "base/Names.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "source/Characters.h"

namespace xlat::names {
namespace {

constexpr std::string_view kTexture = "g_Texture";

char lower_letter(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

std::string numbered(std::string_view base, std::uint32_t slot) { return std::string(base) + std::to_string(slot); }

}  // namespace

std::string texture_name(std::uint32_t slot) { return numbered(kTexture, slot); }
std::string sampler_name(std::string_view texture) { return "_we_Sampler_" + std::string(texture); }
std::string video_chroma_name(std::uint32_t slot) { return numbered("_we_VideoChroma", slot); }
std::string video_range_member(std::uint32_t slot) { return numbered("_we_VideoRange", slot); }
std::string video_matrix_member(std::uint32_t slot) { return numbered("_we_VideoMatrix", slot); }
std::string video_uv_offset_member(std::uint32_t slot) { return numbered("_we_VideoUvOffset", slot); }
std::string video_uv_transform_member(std::uint32_t slot) { return numbered("_we_VideoUvTransform", slot); }

bool is_identifier(std::string_view text) { return characters::is_name(text); }

bool is_valid_resource_name(std::string_view text) {
  while (true) {
    const std::size_t dot = text.find('.');
    if (!is_identifier(text.substr(0, dot))) return false;
    if (dot == text.npos) return true;
    text.remove_prefix(dot + 1);
  }
}

std::string lower_case(std::string_view name) {
  std::string lower(name);
  std::ranges::transform(lower, lower.begin(), lower_letter);
  return lower;
}

bool same_ignoring_case(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, {}, lower_letter, lower_letter);
}

SlotName classify_slot_name(std::string_view name) {
  if (!name.starts_with(kTexture)) return NoSlotName{};
  const std::string_view digits = name.substr(kTexture.size());
  if (digits.empty() || !std::ranges::all_of(digits, characters::is_digit)) return NoSlotName{};
  if (digits.size() > 1 && digits.front() == '0') return LeadingZero{};
  std::uint32_t slot = 0;
  const bool fits = std::from_chars(digits.data(), digits.data() + digits.size(), slot).ec == std::errc();
  return fits ? slot : std::numeric_limits<std::uint32_t>::max();
}

}  // namespace xlat::names
