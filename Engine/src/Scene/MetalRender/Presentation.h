#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "Scene/MetalRender/GpuContext.h"
#include "Scene/MetalRender/SurfaceState.h"
#include "Scene/MetalRender/TargetSizing.h"
#include "Utils/Linalg.h"

namespace zadaradud {
class Scene;
}

namespace zadaradud::metal {

// What has to be done to a colour on its way from the picture to where it is shown.
enum class PresentTransfer : std::uint8_t { Copy = 0, EncodeSrgb = 1, DecodeSrgb = 2 };

bool IsLinearFormat(gpu::Format format);
PresentTransfer ChoosePresentTransfer(bool pictureIsLinear, gpu::Format target);

// Puts one picture into another: the finished scene onto a drawable, and copies between targets that differ in size
// or format. On the render thread. Its shaders, pipelines and vertices live from build() to release().
class Presentation {
 public:
  explicit Presentation(const GpuContext& gpu) : gpu_(gpu) {}

  bool build(gpu::Format drawable, std::string& error);
  void release();

  // Pipelines are built before the frame that needs them, and kept.
  bool ensurePipeline(gpu::Format format, PresentTransfer transfer, std::string& error);

  // Fills the destination with the source, smoothly. False without a pipeline for the destination's format.
  bool encodeScaledCopy(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& source,
                        const gpu::Ref<gpu::Texture>& destination, std::string_view label) const;

  // The scene's picture on the target, placed as the surface says, over the scene's border colour.
  bool encodeComposition(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& target,
                         const gpu::Ref<gpu::Texture>& picture, const Scene& scene, const SurfaceState& surface,
                         const render::SceneRasterWindow& window, std::string& error);

  // Draws the whole of `source`, texel by texel, into an encoder whose target has the same size.
  bool ensureTexelCopy(gpu::Format format);
  void drawTexelCopy(gpu::RenderEncoder& encoder, const gpu::Ref<gpu::Texture>& source, gpu::Format format) const;

 private:
  gpu::Ref<gpu::RenderPipeline> buildPipeline(const char* fragment, gpu::Format format, std::string& error) const;
  gpu::Ref<gpu::RenderPipeline> pipeline(gpu::Format format, PresentTransfer transfer) const;
  Vector3f linearBorder(const Vector3f& encoded);
  void drawPicture(gpu::RenderEncoder& encoder, const gpu::Ref<gpu::Texture>& picture, bool flipped) const;

  const GpuContext& gpu_;
  gpu::Ref<gpu::Library> library_;
  std::map<std::pair<gpu::Format, PresentTransfer>, gpu::Ref<gpu::RenderPipeline>> pipelines_;
  std::map<gpu::Format, gpu::Ref<gpu::RenderPipeline>> texelCopies_;
  gpu::Ref<gpu::Buffer> vertices_, flippedVertices_;
  gpu::Ref<gpu::Sampler> sampler_;
  struct {
    bool valid = false;
    Vector3f encoded, linear;
  } border_;
};

}  // namespace zadaradud::metal
