// Resolving depth to its smallest sample, which many cards leave to a shader.
#pragma once
#include "Platform/Gpu/Vulkan/VulkanCommandBuffer.h"

namespace gpu {

class VulkanRenderPipeline;

Ref<VulkanRenderPipeline> makeDepthMinimumPipeline(VulkanDevice&);

void resolveDepthMinimum(const Ref<VulkanCommandBuffer>&, const Ref<Texture>& from, const Ref<Texture>& to);

}  // namespace gpu
