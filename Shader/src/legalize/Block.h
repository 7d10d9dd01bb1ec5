// The one uniform block of a program, in std140 layout: every uniform of both stages is a member of it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/Result.h"
#include "legalize/Collect.h"
#include "legalize/LegalizeError.h"
#include "legalize/Uniforms.h"

namespace xlat::legalize::block {

using uniforms::UniformType;

// How code that was written for the declared type reads the member, where the block holds another one.
struct AsStored {};
// An array whose elements have four components each: std140 gives them that room anyway, and so every host agrees on
// where an element lies.
struct WidenedElements {
  std::string element;  // the declared type
  std::string swizzle;  // "x", "xy" or "xyz"
  bool is_scalar = false;
};
struct BoolAsUint {
  std::uint8_t components = 1;
};
// A matrix of two rows, which the block holds with four.
struct MatrixConversion {
  std::string type;  // the declared one
};
using ReadAs = std::variant<AsStored, WidenedElements, BoolAsUint, MatrixConversion>;

struct Member {
  std::string name;
  std::string source_name;  // as the author wrote it, where GLSL reserves that name
  std::string block_type;
  UniformType type;
  std::optional<std::uint32_t> count;  // of an array
  bool is_plane = false;               // belongs to the sampling of a video in two planes
  ReadAs read;
  std::optional<UniformType> vertex_type;  // as this stage declares it
  std::optional<UniformType> fragment_type;
};

// What the program's layout tells of a member.
struct BlockMemberPlan {
  std::string name;
  std::string block_type;
  std::optional<std::uint32_t> count;
  bool is_plane = false;
  UniformType type;
};

using ExtraMembers = std::vector<std::pair<std::string, UniformType>>;

// Either stage may be null. `extra` are the video members. No members: no block.
Result<std::vector<Member>, error::LegalizeError> plan_block(const collect::StageDecls* vertex,
                                                             const collect::StageDecls* fragment,
                                                             const ExtraMembers& extra);

// "vec3", or "float[4]" for an array.
std::string describe(const UniformType& type, std::optional<std::uint32_t> count);

std::string block_declaration(const std::vector<Member>& members, std::uint32_t binding);

}  // namespace xlat::legalize::block
