// The device: it owns what all its objects share, and makes them.
#pragma once
#include "Platform/Gpu/Gpu.h"
#include "Platform/Gpu/Vulkan/ArgumentLayouts.h"
#include "Platform/Gpu/Vulkan/Driver.h"
#include "Platform/Gpu/Vulkan/Memory.h"
#include "Platform/Gpu/Vulkan/Object.h"
#include "Platform/Gpu/Vulkan/ScratchTextures.h"
#include "Platform/Gpu/Vulkan/WorkQueue.h"

namespace gpu {

class VulkanRenderPipeline;
class VulkanSampler;

class VulkanDevice final : public Labelled<Device>, public std::enable_shared_from_this<VulkanDevice> {
 public:
  static Ref<VulkanDevice> open(const MakeSurface&);
  explicit VulkanDevice(std::unique_ptr<Driver>);
  ~VulkanDevice() override;

  std::string name() const override { return driver.properties.deviceName; }
  bool unifiedMemory() const override { return true; }  // whatever the card: our textures are read through copies
  bool supportsSamples(uint32_t) const override;
  bool supportsBC() const override { return driver.compressedBlocks; }
  uint32_t maxTextureSide() const override;
  bool lost() const override { return driver.lost(); }

  Ref<Queue> makeQueue() override;
  Ref<Buffer> makeBuffer(size_t length, const void* bytes) override;
  Ref<Texture> makeTexture(const TextureDesc&) override;
  Ref<Texture> makeTexture(const Ref<media::PixelBuffer>&, uint32_t plane, const TextureDesc&) override;
  Ref<Sampler> makeSampler(const SamplerDesc&) override;
  Ref<DepthState> makeDepthState(Compare, bool write) override;
  Ref<Library> makeLibrary(const LibrarySource&, std::string& error) override;
  Ref<RenderPipeline> makePipeline(const RenderPipelineDesc&, std::string& error) override;
  Ref<ComputePipeline> makePipeline(const Ref<Function>&, std::string& error) override;
  Ref<Archive> makeArchive(const std::string& path, std::string& error) override;
  bool supportsScaler() const override { return true; }
  Ref<SpatialScaler> makeScaler(const ScalerDesc&) override;

  // For the objects that it made.
  VkImageAspectFlags allAspects(Format) const;
  const VulkanSampler* plainSampler() const { return plainSampler_.get(); }  // clamps, nearest
  Ref<VulkanRenderPipeline> depthMinimumPipeline();

 private:
  // A reference for the outside: it keeps the device, and lets go of the object first.
  template <class Object>
  Ref<Object> handOut(Ref<Object> object) {
    struct Owner {
      Ref<VulkanDevice> device;
      Ref<Object> object;
    };
    if (!object) return nullptr;
    Object* inner = object.get();
    return {std::make_shared<Owner>(Owner{shared_from_this(), std::move(object)}), inner};
  }
  friend class VulkanQueue;

  const std::unique_ptr<Driver> driver_;

 public:
  const Driver& driver;
  MemoryPools memory;
  ArgumentLayouts layouts;
  ScratchTextures scratch;

 private:
  Ref<VulkanSampler> plainSampler_;
  std::once_flag depthMinimumOnce_;
  Ref<VulkanRenderPipeline> depthMinimum_;

 public:
  WorkQueue work;  // the last to be made and the first to go: its work uses all the rest
};

}  // namespace gpu
