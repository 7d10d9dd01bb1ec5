#include "Platform/Gpu/Vulkan/DepthMinimum.h"

#include "DepthMinimum.frag.h"
#include "FullScreen.vert.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"
#include "Platform/Gpu/Vulkan/VulkanRenderEncoder.h"

namespace gpu {

Ref<VulkanRenderPipeline> makeDepthMinimumPipeline(VulkanDevice& device) {
  std::string error;
  const auto library = VulkanLibrary::make(
      {.text = {},
       .entries = {{"vertex", Stage::Vertex, {std::begin(FullScreen_vert), std::end(FullScreen_vert)}},
                   {"fragment", Stage::Fragment, {std::begin(DepthMinimum_frag), std::end(DepthMinimum_frag)}}}},
      error);
  if (!library) return nullptr;
  return VulkanRenderPipeline::make(device,
                                    {.vertex = library->function("vertex"),
                                     .fragment = library->function("fragment"),
                                     .depth = Format::D32F,
                                     .label = "depth minimum"},
                                    {}, error);
}

void resolveDepthMinimum(const Ref<VulkanCommandBuffer>& buffer, const Ref<Texture>& from, const Ref<Texture>& to) {
  const auto pipeline = buffer->device().depthMinimumPipeline();
  if (!pipeline) return;
  buffer->recorder().barrier();
  VulkanRenderEncoder encoder(buffer, {.depth = {.texture = to, .load = Load::DontCare}});
  encoder.setPipeline(pipeline);
  encoder.setDepthState(std::make_shared<VulkanDepthState>(Compare::Always, true));
  encoder.setTexture(Stage::Fragment, from, 0);
  encoder.draw(Prim::Triangles, 0, 3);
  encoder.end();
  buffer->recorder().passes().pop_back();  // part of the pass that asked for it
}

}  // namespace gpu
