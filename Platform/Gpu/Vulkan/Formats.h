// Our numbers in Vulkan's words, and how pictures of each format lie in memory.
#pragma once
#include "Platform/Gpu/Types.h"
#include "Platform/Gpu/Vulkan/Driver.h"

namespace gpu {

struct FormatFacts {
  VkFormat vulkan = VK_FORMAT_UNDEFINED;
  uint32_t blockBytes = 0;  // bytes of one texel, or of one compressed block
  uint32_t blockSide = 1;
  bool depth = false;
};
FormatFacts factsOf(Format);  // nothing but zeros for an unknown format

// Where the card cannot blend into signed 16-bit integers, their targets are made of half floats.
bool replacesTarget(const Driver&, Format);
VkFormat targetFormat(const Driver&, Format);

VkImageAspectFlags aspectOf(const FormatFacts&);

VkFormat toVulkan(VertexFormat);
VkCompareOp toVulkan(Compare);
VkCullModeFlags toVulkan(Cull);
VkFrontFace toVulkan(Winding);
VkPrimitiveTopology toVulkan(Prim);
VkBlendFactor toVulkan(Factor);
VkBlendOp toVulkan(BlendOp);
VkSamplerAddressMode toVulkan(Address);

}  // namespace gpu
