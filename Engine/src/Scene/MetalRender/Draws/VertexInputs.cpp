#include "Scene/MetalRender/Draws/VertexInputs.h"

#include <array>
#include <utility>

namespace zadaradud::metal {

gpu::VertexFormat ToMetalVertexFormat(std::string_view format) {
  using enum gpu::VertexFormat;
  static constexpr std::array<std::pair<std::string_view, gpu::VertexFormat>, 12> formats{{
      {"r32_sfloat", Float},
      {"r32g32_sfloat", Float2},
      {"r32g32b32_sfloat", Float3},
      {"r32g32b32a32_sfloat", Float4},
      {"r32_sint", Int},
      {"r32g32_sint", Int2},
      {"r32g32b32_sint", Int3},
      {"r32g32b32a32_sint", Int4},
      {"r32_uint", UInt},
      {"r32g32_uint", UInt2},
      {"r32g32b32_uint", UInt3},
      {"r32g32b32a32_uint", UInt4},
  }};
  for (const auto& [name, value] : formats)
    if (name == format) return value;
  return Invalid;
}

bool DescribeVertices(const std::vector<SceneVertexArray>& arrays, const std::vector<MetalVertexInput>& inputs,
                      gpu::VertexDesc& vertices, std::string& error) {
  std::vector<SceneVertexArray::AttributeOffsets> offsets;
  for (const SceneVertexArray& array : arrays) {
    vertices.layouts.push_back({.buffer = VertexBufferIndex(offsets.size()),
                                .stride = static_cast<std::uint32_t>(array.Stride() * sizeof(float))});
    offsets.push_back(array.GetAttrOffsetMap());
  }
  for (const MetalVertexInput& input : inputs) {
    gpu::VertexAttribute attribute{
        .location = input.location, .format = ToMetalVertexFormat(input.format), .buffer = VertexBufferIndex(0)};
    if (attribute.format == gpu::VertexFormat::Invalid) {
      error = "a shader uses a vertex format the native renderer does not recognise: " + input.format;
      return false;
    }
    std::size_t array = 0;
    while (array < offsets.size() && !offsets[array].contains(input.name)) ++array;
    if (array < offsets.size()) {
      attribute.buffer = VertexBufferIndex(array);
      attribute.offset = static_cast<std::uint32_t>(offsets[array].find(input.name)->second.offset);
    } else if (input.name == "a_BlendIndices" || input.name == "a_BlendWeights") {
      error = "a puppet shader is bound to a mesh without bone weights";
      return false;
    }
    vertices.attributes.push_back(attribute);
  }
  return true;
}

}  // namespace zadaradud::metal
