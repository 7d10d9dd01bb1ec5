// What the host asks the translator for.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace xlat::request {

enum class StageKind : std::uint8_t { Vertex, Fragment };

// "vertex" or "fragment", as messages say it.
constexpr std::string_view stage_word(StageKind stage) { return stage == StageKind::Vertex ? "vertex" : "fragment"; }

// "Vertex" or "Fragment", as documents say it.
constexpr std::string_view stage_name(StageKind stage) { return stage == StageKind::Vertex ? "Vertex" : "Fragment"; }

// A switch of the shader: a macro that the host sets for every stage.
struct Combo {
  std::string name;
  std::string value;
};

}  // namespace xlat::request
