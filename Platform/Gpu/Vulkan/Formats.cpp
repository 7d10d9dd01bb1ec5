#include "Platform/Gpu/Vulkan/Formats.h"

namespace gpu {

FormatFacts factsOf(Format format) {
  switch (format) {
    case Format::Invalid:
      return {};
    case Format::R8:
      return {VK_FORMAT_R8_UNORM, 1};
    case Format::R16:
      return {VK_FORMAT_R16_UNORM, 2};
    case Format::R16F:
      return {VK_FORMAT_R16_SFLOAT, 2};
    case Format::RG8:
      return {VK_FORMAT_R8G8_UNORM, 2};
    case Format::RG16:
      return {VK_FORMAT_R16G16_UNORM, 4};
    case Format::RG16F:
      return {VK_FORMAT_R16G16_SFLOAT, 4};
    case Format::RGBA8:
      return {VK_FORMAT_R8G8B8A8_UNORM, 4};
    case Format::RGBA8_sRGB:
      return {VK_FORMAT_R8G8B8A8_SRGB, 4};
    case Format::BGRA8:
      return {VK_FORMAT_B8G8R8A8_UNORM, 4};
    case Format::BGRA8_sRGB:
      return {VK_FORMAT_B8G8R8A8_SRGB, 4};
    case Format::RGB10A2:
      return {VK_FORMAT_A2B10G10R10_UNORM_PACK32, 4};
    case Format::BGR10A2:
      return {VK_FORMAT_A2R10G10B10_UNORM_PACK32, 4};
    case Format::RGBA16:
      return {VK_FORMAT_R16G16B16A16_UNORM, 8};
    case Format::RGBA16S:
      return {VK_FORMAT_R16G16B16A16_SNORM, 8};
    case Format::RGBA16F:
      return {VK_FORMAT_R16G16B16A16_SFLOAT, 8};
    case Format::BC1:
      return {VK_FORMAT_BC1_RGBA_UNORM_BLOCK, 8, 4};
    case Format::BC2:
      return {VK_FORMAT_BC2_UNORM_BLOCK, 16, 4};
    case Format::BC3:
      return {VK_FORMAT_BC3_UNORM_BLOCK, 16, 4};
    case Format::BC7:
      return {VK_FORMAT_BC7_UNORM_BLOCK, 16, 4};
    case Format::D16:
      return {VK_FORMAT_D16_UNORM, 2, 1, true};
    case Format::D32F:
      return {VK_FORMAT_D32_SFLOAT, 4, 1, true};
    case Format::D32F_S8:
      return {VK_FORMAT_D32_SFLOAT_S8_UINT, 4, 1, true};  // the CPU sees its depth alone
  }
  return {};
}

bool replacesTarget(const Driver& driver, Format format) {
  return format == Format::RGBA16S &&
         !(driver.features(VK_FORMAT_R16G16B16A16_SNORM) & VK_FORMAT_FEATURE_COLOR_ATTACHMENT_BLEND_BIT);
}

VkFormat targetFormat(const Driver& driver, Format format) {
  return replacesTarget(driver, format) ? VK_FORMAT_R16G16B16A16_SFLOAT : factsOf(format).vulkan;
}

VkImageAspectFlags aspectOf(const FormatFacts& facts) {
  return facts.depth ? VK_IMAGE_ASPECT_DEPTH_BIT : VK_IMAGE_ASPECT_COLOR_BIT;
}

VkFormat toVulkan(VertexFormat format) {
  switch (format) {
    case VertexFormat::Invalid:
      return VK_FORMAT_UNDEFINED;
    case VertexFormat::Float:
      return VK_FORMAT_R32_SFLOAT;
    case VertexFormat::Float2:
      return VK_FORMAT_R32G32_SFLOAT;
    case VertexFormat::Float3:
      return VK_FORMAT_R32G32B32_SFLOAT;
    case VertexFormat::Float4:
      return VK_FORMAT_R32G32B32A32_SFLOAT;
    case VertexFormat::Int:
      return VK_FORMAT_R32_SINT;
    case VertexFormat::Int2:
      return VK_FORMAT_R32G32_SINT;
    case VertexFormat::Int3:
      return VK_FORMAT_R32G32B32_SINT;
    case VertexFormat::Int4:
      return VK_FORMAT_R32G32B32A32_SINT;
    case VertexFormat::UInt:
      return VK_FORMAT_R32_UINT;
    case VertexFormat::UInt2:
      return VK_FORMAT_R32G32_UINT;
    case VertexFormat::UInt3:
      return VK_FORMAT_R32G32B32_UINT;
    case VertexFormat::UInt4:
      return VK_FORMAT_R32G32B32A32_UINT;
  }
  return VK_FORMAT_UNDEFINED;
}

// These enumerations agree with Vulkan's, number by number.
VkCompareOp toVulkan(Compare compare) { return VkCompareOp(compare); }
VkCullModeFlags toVulkan(Cull cull) { return VkCullModeFlags(cull); }
VkPrimitiveTopology toVulkan(Prim prim) { return VkPrimitiveTopology(prim); }
VkBlendOp toVulkan(BlendOp op) { return VkBlendOp(op); }

static_assert(int(Compare::Always) == VK_COMPARE_OP_ALWAYS && int(Compare::Less) == VK_COMPARE_OP_LESS);
static_assert(int(Cull::Front) == VK_CULL_MODE_FRONT_BIT && int(Cull::Back) == VK_CULL_MODE_BACK_BIT);
static_assert(int(Prim::Triangles) == VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST);
static_assert(int(Prim::TriangleStrip) == VK_PRIMITIVE_TOPOLOGY_TRIANGLE_STRIP);
static_assert(int(BlendOp::ReverseSubtract) == VK_BLEND_OP_REVERSE_SUBTRACT && int(BlendOp::Max) == VK_BLEND_OP_MAX);

VkFrontFace toVulkan(Winding winding) {
  return winding == Winding::Clockwise ? VK_FRONT_FACE_CLOCKWISE : VK_FRONT_FACE_COUNTER_CLOCKWISE;
}

VkBlendFactor toVulkan(Factor factor) {
  switch (factor) {
    case Factor::Zero:
      return VK_BLEND_FACTOR_ZERO;
    case Factor::One:
      return VK_BLEND_FACTOR_ONE;
    case Factor::SrcColor:
      return VK_BLEND_FACTOR_SRC_COLOR;
    case Factor::InvSrcColor:
      return VK_BLEND_FACTOR_ONE_MINUS_SRC_COLOR;
    case Factor::SrcAlpha:
      return VK_BLEND_FACTOR_SRC_ALPHA;
    case Factor::InvSrcAlpha:
      return VK_BLEND_FACTOR_ONE_MINUS_SRC_ALPHA;
    case Factor::DstColor:
      return VK_BLEND_FACTOR_DST_COLOR;
    case Factor::InvDstColor:
      return VK_BLEND_FACTOR_ONE_MINUS_DST_COLOR;
    case Factor::DstAlpha:
      return VK_BLEND_FACTOR_DST_ALPHA;
    case Factor::InvDstAlpha:
      return VK_BLEND_FACTOR_ONE_MINUS_DST_ALPHA;
  }
  return VK_BLEND_FACTOR_ZERO;
}

VkSamplerAddressMode toVulkan(Address address) {
  switch (address) {
    case Address::ClampToEdge:
      return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
    case Address::Repeat:
      return VK_SAMPLER_ADDRESS_MODE_REPEAT;
    case Address::ClampToBorder:
      return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_BORDER;
  }
  return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
}

}  // namespace gpu
