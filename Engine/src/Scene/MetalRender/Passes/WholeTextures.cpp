#include "Scene/MetalRender/Passes/WholeTextures.h"

#include "Scene/MetalRender/GpuLabels.h"

namespace zadaradud::metal {

bool EncodeClear(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& texture,
                 const std::array<double, 4>& colour, std::string_view label) {
  gpu::RenderPassDesc pass;
  gpu::Attachment& attachment = texture->desc().format == gpu::Format::D32F ? pass.depth : pass.color;
  attachment = {.texture = texture, .load = gpu::Load::Clear, .store = gpu::Store::Store, .clear = colour};
  const auto encoder = commands.render(pass);
  if (!encoder) return false;
  if (GpuLabelsOn()) encoder->setLabel(GpuLabel(std::string(label) + " " + std::string(texture->label())));
  encoder->end();
  if (texture->desc().levels < 2) return true;
  const auto blit = commands.blit();  // a render pass reaches the largest level only
  if (!blit) return false;
  blit->generateMipmaps(texture);
  blit->end();
  return true;
}

bool EncodeCopy(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& from, const gpu::Ref<gpu::Texture>& to,
                std::string_view label) {
  const auto blit = commands.blit();
  if (!blit) return false;
  if (GpuLabelsOn()) blit->setLabel(label);
  blit->copy(from, to);
  blit->end();
  return true;
}

}  // namespace zadaradud::metal
