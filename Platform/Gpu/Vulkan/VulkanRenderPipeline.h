#pragma once
#include <mutex>
#include <vector>

#include "Platform/Gpu/Vulkan/ArgumentLayouts.h"
#include "Platform/Gpu/Vulkan/Object.h"
#include "Platform/Gpu/Vulkan/VulkanLibrary.h"

namespace gpu {

class VulkanDevice;

// What a pipeline must know of the pass that it draws in.
struct PassKind {
  VkFormat color{}, depth{};
  VkSampleCountFlagBits samples = VK_SAMPLE_COUNT_1_BIT;
  bool operator==(const PassKind&) const = default;
};

class VulkanRenderPipeline final : public Labelled<RenderPipeline>, public Recordable {
 public:
  static Ref<VulkanRenderPipeline> make(VulkanDevice&, const RenderPipelineDesc&, VkPipelineCache, std::string& error);
  VulkanRenderPipeline(VulkanDevice& device, const RenderPipelineDesc& desc) : device_(device), desc_(desc) {}
  ~VulkanRenderPipeline() override;

  // The pipeline, made anew for a pass whose attachments it was not described for; null when that fails.
  VkPipeline handleFor(const PassKind& pass) { return pass == kind_ ? handle_ : twinFor(pass); }
  const PipelineLayout& layout() const { return *layout_; }

  // The buffer index behind each of Vulkan's vertex bindings, and the same as bits.
  const std::vector<uint32_t>& vertexBuffers() const { return vertexBuffers_; }
  uint32_t vertexBufferBits() const { return vertexBufferBits_; }

 private:
  VkPipeline build(const PassKind&, VkPipelineCache, std::string& error) const;
  VkPipeline twinFor(const PassKind&);

  VulkanDevice& device_;
  RenderPipelineDesc desc_;
  PassKind kind_;
  VkPipeline handle_{};
  const PipelineLayout* layout_ = nullptr;
  std::vector<uint32_t> vertexBuffers_;
  uint32_t vertexBufferBits_ = 0;

  std::mutex twinsMutex_;
  std::vector<std::pair<PassKind, VkPipeline>> twins_;
};

// A hash of everything that the driver compiles.
uint64_t contentOf(const RenderPipelineDesc&);

}  // namespace gpu
