#include "Platform/Gpu/Vulkan/VulkanDevice.h"

#include <cstring>

#include "Platform/Gpu/Failures.h"
#include "Platform/Gpu/PixelBuffer.h"
#include "Platform/Gpu/Scaler.h"
#include "Platform/Gpu/Vulkan/DepthMinimum.h"
#include "Platform/Gpu/Vulkan/VulkanArchive.h"
#include "Platform/Gpu/Vulkan/VulkanBuffer.h"
#include "Platform/Gpu/Vulkan/VulkanCommandBuffer.h"
#include "Platform/Gpu/Vulkan/VulkanComputePipeline.h"
#include "Platform/Gpu/Vulkan/VulkanLibrary.h"
#include "Platform/Gpu/Vulkan/VulkanRenderEncoder.h"
#include "Platform/Gpu/Vulkan/VulkanSampler.h"
#include "Platform/Gpu/Vulkan/VulkanTexture.h"

namespace gpu {

uint64_t nextObjectId() {
  static std::atomic<uint64_t> last{0};
  return ++last;
}

// Queues differ in name only: the order of the one road to the GPU holds for all of them.
class VulkanQueue final : public Labelled<Queue> {
 public:
  explicit VulkanQueue(Ref<VulkanDevice> device) : device_(std::move(device)) {}
  // Else a program that ends now would take the driver's compiler away while that still works for it.
  ~VulkanQueue() override { device_->work.finish(); }

  Ref<CommandBuffer> commandBuffer() override {
    if (fails(Fail::CommandBuffer) || device_->lost()) return nullptr;
    auto recorder = device_->work.recorder();
    if (!recorder) return nullptr;
    return device_->handOut(std::make_shared<VulkanCommandBuffer>(*device_, std::move(recorder)));
  }

 private:
  const Ref<VulkanDevice> device_;
};

Ref<VulkanDevice> VulkanDevice::open(const MakeSurface& makeSurface) {
  auto driver = Driver::open(makeSurface);
  if (!driver) return nullptr;
  auto device = std::make_shared<VulkanDevice>(std::move(driver));
  return device->plainSampler_ && device->work.ready() ? device : nullptr;
}

VulkanDevice::VulkanDevice(std::unique_ptr<Driver> opened)
    : driver_(std::move(opened)), driver(*driver_), memory(driver), layouts(driver), scratch(*this), work(*this) {
  plainSampler_ = VulkanSampler::make(*this, {.magLinear = false, .minLinear = false});
}

VulkanDevice::~VulkanDevice() = default;

bool VulkanDevice::supportsSamples(uint32_t samples) const {
  const VkPhysicalDeviceLimits& limits = driver.properties.limits;  // our targets are read by shaders, too
  return (samples & (samples - 1)) == 0 &&
         (limits.framebufferColorSampleCounts & limits.framebufferDepthSampleCounts &
          limits.sampledImageColorSampleCounts & limits.sampledImageDepthSampleCounts & samples);
}

uint32_t VulkanDevice::maxTextureSide() const {
  return driver.properties.limits.maxImageDimension2D >= 16384 ? 16384 : 8192;
}

VkImageAspectFlags VulkanDevice::allAspects(Format format) const {
  if (format == Format::D32F_S8) return VK_IMAGE_ASPECT_DEPTH_BIT | VK_IMAGE_ASPECT_STENCIL_BIT;
  return aspectOf(factsOf(format));
}

Ref<VulkanRenderPipeline> VulkanDevice::depthMinimumPipeline() {
  std::call_once(depthMinimumOnce_, [&] { depthMinimum_ = makeDepthMinimumPipeline(*this); });
  return depthMinimum_;
}

Ref<Queue> VulkanDevice::makeQueue() {
  return fails(Fail::Queue) ? nullptr : std::make_shared<VulkanQueue>(shared_from_this());
}

Ref<Buffer> VulkanDevice::makeBuffer(size_t length, const void* bytes) {
  if (fails(Fail::Buffer)) return nullptr;
  auto buffer = VulkanBuffer::make(*this, length);
  if (!buffer) return nullptr;
  if (bytes) std::memcpy(buffer->contents(), bytes, length);
  std::memset(buffer->contents() + (bytes ? length : 0), 0, buffer->capacity() - (bytes ? length : 0));
  return handOut(std::move(buffer));
}

Ref<Texture> VulkanDevice::makeTexture(const TextureDesc& desc) {
  return fails(Fail::Texture) ? nullptr : handOut(VulkanTexture::make(*this, desc));
}

Ref<Texture> VulkanDevice::makeTexture(const Ref<media::PixelBuffer>& frame, uint32_t plane, const TextureDesc& desc) {
  if (!frame || !frame->surfaceBacked || plane >= frame->planes.size()) return nullptr;
  const media::PixelPlane& from = frame->planes[plane];
  const FormatFacts facts = factsOf(desc.format);
  const size_t rowBytes = size_t(desc.width) * facts.blockBytes;
  if (!facts.blockBytes || facts.blockSide != 1 || desc.width > from.width || desc.height > from.height ||
      from.rowBytes < rowBytes || from.bytes.size() < from.rowBytes * (desc.height - 1) + rowBytes)
    return nullptr;
  auto texture = makeTexture(desc);
  if (texture) texture->write({.width = desc.width, .height = desc.height}, 0, from.bytes.data(), from.rowBytes, 0);
  return texture;
}

Ref<Sampler> VulkanDevice::makeSampler(const SamplerDesc& desc) {
  return fails(Fail::Sampler) ? nullptr : handOut(VulkanSampler::make(*this, desc));
}

Ref<DepthState> VulkanDevice::makeDepthState(Compare compare, bool write) {
  return fails(Fail::DepthState) ? nullptr : std::make_shared<VulkanDepthState>(compare, write);
}

Ref<Library> VulkanDevice::makeLibrary(const LibrarySource& source, std::string& error) {
  if (!fails(Fail::Library)) return VulkanLibrary::make(source, error);
  error = "a test asked for this failure";
  return nullptr;
}

Ref<RenderPipeline> VulkanDevice::makePipeline(const RenderPipelineDesc& desc, std::string& error) {
  if (fails(Fail::Pipeline)) {
    error = "a test asked for this failure";
    return nullptr;
  }
  VkPipelineCache cache{};
  for (const Ref<Archive>& each : desc.archives) {
    if (!each) continue;
    auto& archive = static_cast<VulkanArchive&>(*each);
    archive.countHit(contentOf(desc));
    cache = archive.cache();
  }
  return handOut(VulkanRenderPipeline::make(*this, desc, cache, error));
}

Ref<ComputePipeline> VulkanDevice::makePipeline(const Ref<Function>& function, std::string& error) {
  if (fails(Fail::Pipeline)) {
    error = "a test asked for this failure";
    return nullptr;
  }
  return handOut(VulkanComputePipeline::make(*this, function, error));
}

Ref<Archive> VulkanDevice::makeArchive(const std::string& path, std::string& error) {
  return handOut(VulkanArchive::make(*this, path, error));
}

Ref<SpatialScaler> VulkanDevice::makeScaler(const ScalerDesc& desc) { return gpu::makeScaler(*this, desc); }

Ref<Device> systemDevice() { return systemDevice(MakeSurface()); }

Ref<Device> systemDevice(const MakeSurface& makeSurface) {
  static std::mutex mutex;
  static std::weak_ptr<VulkanDevice> open;
  std::lock_guard lock(mutex);
  auto device = open.lock();
  if (!device || device->lost()) open = device = VulkanDevice::open(makeSurface);
  return device;
}

}  // namespace gpu
