#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "Scene/MetalRender/GpuContext.h"
#include "Scene/MetalRender/Surface/Composition.h"
#include "Scene/MetalRender/Surface/MetalBackdrop.h"
#include "Scene/MetalRender/Surface/MetalUpscaler.h"

namespace zadaradud::metal {

// What happens to colours on their way from the scene's picture to where it is shown.
enum class PresentTransfer : std::uint8_t { Copy, EncodeSrgb, DecodeSrgb };

PresentTransfer ChoosePresentTransfer(bool pictureIsLinear, gpu::Format target);
Vector3f DecodeSrgb(const Vector3f& encoded);

// Puts one picture into another: the finished scene onto a drawable, and copies between targets that differ in size
// or format. On the render thread.
class Presentation {
 public:
  explicit Presentation(const GpuContext& gpu) : gpu_(gpu) {}

  // For each surface. What is released with it leaves the pipelines, which the compiled graph goes on using.
  bool build(gpu::Format drawable, std::string& error);
  void releaseSurface();
  void releaseAll();
  void releaseUpscaler() { upscaler_.release(); }

  // Gets the backdrop ready for a surface, or lets go of it. One that cannot be had is logged, and leaves black bars.
  void prepareBackdrop(bool wanted, gpu::Format drawable, bool linear);

  // Copies need theirs before the first frame; encodeComposition makes its own.
  bool ensurePipeline(gpu::Format format, PresentTransfer transfer, std::string& error);

  // Fills the destination with the source, smoothly. False without a pipeline for the destination's format.
  bool encodeScaledCopy(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& source,
                        const gpu::Ref<gpu::Texture>& destination, std::string_view label) const;

  // Shows the scene's picture on the target.
  bool encodeComposition(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& target,
                         const gpu::Ref<gpu::Texture>& picture, const Composition& plan, std::string& error);

 private:
  gpu::Ref<gpu::RenderPipeline> pipeline(gpu::Format format, PresentTransfer transfer) const;
  const Vector3f& linearBorder(const Vector3f& encoded);
  gpu::Ref<gpu::Texture> upscaledPicture(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& picture,
                                         const Composition& plan);
  bool makeBackdrop(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& picture, const Composition& plan,
                    gpu::Format target);
  bool noteBackdrop(bool works);
  void drawPicture(gpu::RenderEncoder& encoder, const Composition& plan, const gpu::TextureDesc& target) const;

  const GpuContext& gpu_;
  gpu::Ref<gpu::Library> library_;
  std::map<std::pair<gpu::Format, PresentTransfer>, gpu::Ref<gpu::RenderPipeline>> pipelines_;
  gpu::Ref<gpu::Buffer> corners_, flippedCorners_;
  gpu::Ref<gpu::Sampler> smooth_, exact_;
  Vector3f border_, linearBorder_;  // the last one asked for; black is black either way
  MetalBackdrop backdrop_;
  bool backdropWorks_ = true;  // so that frames tell of a failure once
  MetalUpscaler upscaler_;
};

}  // namespace zadaradud::metal
