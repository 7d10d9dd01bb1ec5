// The GPU layer: a small set of objects over Vulkan, made for the scene renderer.
//
// Start here: systemDevice() gives the machine's device, which makes everything else. Every make function may answer
// none, and may be called on any thread.
#pragma once
#include "Platform/Gpu/Commands.h"

namespace media {
struct PixelBuffer;
}

namespace gpu {

struct ScalerDesc {
  Format format{};
  uint32_t inW = 0, inH = 0, outW = 0, outH = 0;
  bool hdr = false;
};

// Enlarges a picture and keeps its edges sharp.
struct SpatialScaler : Object {
  virtual uint32_t inputUsage() const = 0;
  virtual uint32_t outputUsage() const = 0;
  virtual void encode(CommandBuffer&, const Ref<Texture>& in, const Ref<Texture>& out) = 0;
};

struct Device : Object {
  virtual std::string name() const = 0;
  virtual bool unifiedMemory() const = 0;
  virtual bool supportsSamples(uint32_t) const = 0;
  virtual bool supportsBC() const = 0;
  virtual uint32_t maxTextureSide() const = 0;
  // The card was reset, or its driver replaced: nothing works any more, and queues hand out no command buffers.
  // systemDevice() opens it anew.
  virtual bool lost() const = 0;

  virtual Ref<Queue> makeQueue() = 0;
  virtual Ref<Buffer> makeBuffer(size_t length, const void* bytes = nullptr) = 0;
  virtual Ref<Texture> makeTexture(const TextureDesc&) = 0;
  virtual Ref<Texture> makeTexture(const Ref<media::PixelBuffer>&, uint32_t plane, const TextureDesc&) = 0;
  virtual Ref<Sampler> makeSampler(const SamplerDesc&) = 0;
  virtual Ref<DepthState> makeDepthState(Compare, bool write) = 0;
  virtual Ref<Library> makeLibrary(const LibrarySource&, std::string& error) = 0;
  virtual Ref<RenderPipeline> makePipeline(const RenderPipelineDesc&, std::string& error) = 0;
  virtual Ref<ComputePipeline> makePipeline(const Ref<Function>&, std::string& error) = 0;
  virtual Ref<Archive> makeArchive(const std::string& path, std::string& error) = 0;  // empty path: a new one

  virtual bool supportsScaler() const = 0;
  virtual Ref<SpatialScaler> makeScaler(const ScalerDesc&) = 0;
};

Ref<Device> systemDevice();  // none on a machine without Vulkan 1.3

// For tests: the creation of this kind that comes after so many others fails, once.
enum class Fail : uint8_t {
  Queue,
  CommandBuffer,
  Encoder,
  Buffer,
  Texture,
  Sampler,
  DepthState,
  Library,
  Pipeline,
  Drawable,
};
void failNext(Fail, unsigned after = 0);

}  // namespace gpu
