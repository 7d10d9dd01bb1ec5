#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Platform/Gpu/Pipeline.h"
#include "Scene/MetalRender/Draws/ShaderReflection.h"
#include "Scene/SceneMesh.h"

namespace zadaradud::metal {

// From the reflection's names, such as "r32g32_sfloat". Invalid for any other text.
gpu::VertexFormat ToMetalVertexFormat(std::string_view format);

// Vertex arrays take buffer places from the last one down; uniforms take theirs from the first one up.
constexpr std::uint32_t VertexBufferIndex(std::size_t array) { return 30 - static_cast<std::uint32_t>(array); }

// Leads every input of a vertex shader to the mesh's attribute of that name. An input that the mesh lacks reads what is
// there, but a puppet needs its bones. False, with a text for a person, when the shader cannot draw the mesh.
bool DescribeVertices(const std::vector<SceneVertexArray>& arrays, const std::vector<MetalVertexInput>& inputs,
                      gpu::VertexDesc& vertices, std::string& error);

}  // namespace zadaradud::metal
