#pragma once

#include <cstdint>
#include <string>

#include "Scene/MetalRender/GpuContext.h"

namespace zadaradud::metal {

// Enlarges the picture of a scene that is drawn smaller than it is shown, and keeps its edges sharp. On the render
// thread.
class MetalUpscaler {
 public:
  // The enlarged picture, which is good until the next call. None when the GPU cannot do it: that is logged, and not
  // tried again for pictures of these sizes.
  gpu::Ref<gpu::Texture> encode(gpu::Device& device, gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& input,
                                std::uint32_t outputWidth, std::uint32_t outputHeight);
  void release() { *this = {}; }

  std::uint64_t allocatedBytes() const { return outputTexture_ ? outputTexture_->allocatedBytes() : 0; }

 private:
  bool make(gpu::Device& device, const gpu::TextureDesc& input, std::string& error);

  gpu::TextureDesc input_, output_;  // as last asked for
  gpu::Ref<gpu::SpatialScaler> scaler_;
  gpu::Ref<gpu::Texture> outputTexture_;  // none after a failure
};

}  // namespace zadaradud::metal
