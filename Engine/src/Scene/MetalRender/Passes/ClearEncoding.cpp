#include "Scene/MetalRender/Passes/ClearEncoding.h"

#include "Scene/MetalRender/GpuLabels.h"

namespace zadaradud::metal {

bool EncodeClear(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& texture,
                 const std::array<double, 4>& colour) {
  gpu::RenderPassDesc pass;
  gpu::Attachment& attachment = texture->desc().format == gpu::Format::D32F ? pass.depth : pass.color;
  attachment = {.texture = texture, .load = gpu::Load::Clear, .store = gpu::Store::Store, .clear = colour};
  const auto encoder = commands.render(pass);
  if (!encoder) return false;
  if (GpuLabelsOn()) encoder->setLabel(GpuLabel("clear new target " + std::string(texture->label())));
  encoder->end();
  return true;
}

}  // namespace zadaradud::metal
