// The one uniform block of a program, in std140 layout: every uniform of both stages is a member of it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/Result.h"
#include "legalize/Collect.h"
#include "legalize/LegalizeError.h"
#include "legalize/Uniforms.h"

namespace xlat::legalize::block {

using uniforms::UniformType;

// How code that was written for the declared type reads the member, or each element of an array.
struct ReadAs {
  enum class Conversion : std::uint8_t {
    None,
    NotZero,      // a bool, which the block holds as a uint
    Constructor,  // of the type: a matrix of two rows, which the block holds with four
    FloatBits,    // an integer, which the block holds as one: the host writes floats into every member
  };

  std::string type;  // the declared one, without the array's size
  Conversion conversion = Conversion::None;
  // Of elements with less than four components: "x", "xy" or "xyz". The block holds them with four, as std140 gives
  // them that room anyway, and so every host agrees on where an element lies.
  std::string swizzle;
};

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
