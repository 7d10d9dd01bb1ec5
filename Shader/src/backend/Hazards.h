// Texts on which the shader-language library crashes instead of refusing them. Shaders come from downloaded wallpapers,
// so these are told apart before the library sees them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace xlat::backend {

// The library crashes on a block member with the name of one of the two old built-ins. Every text is compiled behind
// these definitions, which turn them into Vulkan's names, where such a member is refused like any other.
inline constexpr const char* kHazardPreamble =
    "#define gl_VertexID gl_VertexIndex\n#define gl_InstanceID gl_InstanceIndex\n";

// What is wrong with the text, or nothing when the library may have it.
std::optional<std::string> find_hazard(std::string_view glsl);

}  // namespace xlat::backend
