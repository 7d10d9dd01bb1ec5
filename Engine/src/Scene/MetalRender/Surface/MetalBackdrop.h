#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Scene/MetalRender/GpuContext.h"
#include "Scene/MetalRender/Surface/BackdropReduction.h"
#include "Scene/MetalRender/Surface/ScalingLayout.h"

namespace zadaradud::metal {

// What stands beside a picture of another shape than its surface: the same picture, shrunk to a thumbnail, blurred,
// darkened and drawn out over the whole surface. On the render thread. What answers false has a lastError().
class MetalBackdrop {
 public:
  // `linear`: the scene's picture holds linear colours. Costs next to nothing for what was built before.
  bool buildPipelines(const gpu::Ref<gpu::Device>& device, gpu::Format drawable, bool linear);
  bool canDraw(gpu::Format drawable) const { return stretch_ && format_ == drawable; }

  // Makes the blurred thumbnail, in render passes of its own.
  bool encodeMaking(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& picture);
  // Shows it in the bands, as if it lay over `cover`.
  void encodeBands(gpu::RenderEncoder& encoder, const SurroundBands& bands, const PixelRect& cover,
                   const gpu::TextureDesc& target, bool mirrored) const;

  void releaseImages();
  void release();

  std::uint64_t allocatedBytes() const;
  const std::string& lastError() const { return lastError_; }

 private:
  using Pipeline = gpu::Ref<gpu::RenderPipeline>;
  using Texture = gpu::Ref<gpu::Texture>;

  bool build(const gpu::Ref<gpu::Device>& device);
  Pipeline makePipeline(gpu::Device& device, std::string_view fragment, gpu::Format format, const std::string& label);
  bool makeImages(std::uint32_t width, std::uint32_t height);
  bool encodeSteps(gpu::CommandBuffer& commands, const Texture& picture) const;
  bool encodeStep(gpu::CommandBuffer& commands, const Pipeline& pipeline, const Texture& from, const Texture& to,
                  gpu::Bytes parameters, std::string_view label) const;

  gpu::Ref<gpu::Device> device_;  // none until all that follows is built
  gpu::Ref<gpu::Library> library_;
  gpu::Ref<gpu::Sampler> sampler_;
  Pipeline reduce8_, reduceFloat_, blur_;

  std::map<std::pair<gpu::Format, bool>, Pipeline> stretchPipelines_;
  Pipeline stretch_;  // for these two:
  gpu::Format format_ = gpu::Format::Invalid;
  bool linear_ = false;

  std::vector<BackdropReductionStep> plan_;
  std::vector<Texture> images_;  // by step; the last one is blurred in place, by way of the scratch
  Texture scratch_;
  std::uint32_t madeWidth_ = 0, madeHeight_ = 0;

  std::string lastError_;
};

}  // namespace zadaradud::metal
