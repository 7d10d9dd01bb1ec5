// Makes the code of a converted stage read what legalization put in place of its global declarations: members of the
// uniform block, which may be wider than what the code was written for; textures apart from their samplers; videos in
// two planes; and outputs that GLSL 450 lacks.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/TextMap.h"
#include "dialect/Ast.h"
#include "documents/Request.h"
#include "legalize/Block.h"
#include "legalize/Collect.h"
#include "legalize/LegalizeError.h"

namespace xlat::legalize::rewrite {

// What code finds under a global name.
struct Uniform {
  block::ReadAs read;
  std::optional<std::uint32_t> count;  // of an array
  std::string narrowing;  // a swizzle, where the other stage declares more components than this one; often empty
};
struct Texture {
  struct Plane {
    std::uint8_t slot = 0;
    std::string function;     // takes a coordinate
    bool is_sampled = false;  // set by the rewriting
  };
  collect::TextureKind kind = collect::TextureKind::D2;
  std::optional<Plane> plane;  // of a video in two planes
};
// A built-in variable that goes by another name in the legal text.
struct Renamed {
  std::string name;
  bool is_used = false;  // set by the rewriting
};
using Global = std::variant<Uniform, Texture, Renamed>;
using Globals = TextMap<Global>;

// Rewrites all code in the items, but not where a local name hides the global one. Returns the first refusal.
std::optional<error::LegalizeError> rewrite(std::vector<dialect::ast::Item>& items, Globals& globals,
                                            request::StageKind stage);

}  // namespace xlat::legalize::rewrite
