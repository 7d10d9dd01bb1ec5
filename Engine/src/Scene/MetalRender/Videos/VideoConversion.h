// Makes RGB textures of decoded pictures, upright and at their display size, with one compute pass for each frame.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "Platform/Gpu/Gpu.h"
#include "Video/YuvColor.h"

namespace zadaradud::metal {

// A lamp shows what it throws enlarged: its colours, which come at half the size, must not run over its edges there.
enum class PixelKind : std::uint8_t { Bgra, Nv12, TenBit, ThrownNv12 };

std::optional<PixelKind> PixelKindOf(std::uint32_t pixelFormat);

// A decoded picture in GPU memory, and how it is read.
struct VideoTexturePlanes {
  gpu::Ref<gpu::Texture> luma, chroma;  // a BGRA picture is all in the first
  video::YuvColorParams yuvParams;
  video::DisplayTransform display;
};

class VideoConversion {
 public:
  explicit VideoConversion(gpu::Ref<gpu::Device> device) : device_(std::move(device)) {}

  // Builds the kind's pipeline when it is first needed; after a failure the next call tries again.
  bool ensurePipeline(PixelKind kind, std::string& error);

  // `encoder` is opened by the first conversion of a frame, and ended by the caller.
  bool convert(gpu::CommandBuffer& commands, std::unique_ptr<gpu::ComputeEncoder>& encoder, PixelKind kind,
               const VideoTexturePlanes& planes, const video::HdrConversionParams& hdr,
               const gpu::Ref<gpu::Texture>& destination, std::string& error);

 private:
  const gpu::Ref<gpu::Device> device_;
  std::array<gpu::Ref<gpu::ComputePipeline>, 4> pipelines_;  // by kind
  gpu::Ref<gpu::Sampler> bilinear_;
};

}  // namespace zadaradud::metal
