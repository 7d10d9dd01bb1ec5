#include "Platform/Gpu/Scaler.h"

#include "Enlarge.frag.h"
#include "FullScreen.vert.h"
#include "Platform/Gpu/Vulkan/Object.h"

namespace gpu {
namespace {

class ShaderScaler final : public Labelled<SpatialScaler> {
 public:
  ShaderScaler(Ref<RenderPipeline> pipeline, bool hdr) : pipeline_(std::move(pipeline)), hdr_(hdr) {}

  uint32_t inputUsage() const override { return Read; }
  uint32_t outputUsage() const override { return Target; }

  void encode(CommandBuffer& buffer, const Ref<Texture>& in, const Ref<Texture>& out) override {
    if (!in || !out) return;
    const auto encoder = buffer.render({.color = {.texture = out}});
    if (!encoder) return;
    encoder->setLabel("enlarge");
    const std::array<float, 3> settings{float(in->desc().width), float(in->desc().height), hdr_ ? 1.0f : 0.0f};
    encoder->setPipeline(pipeline_);
    encoder->setBytes(Stage::Fragment, std::as_bytes(std::span(settings)), 0);
    encoder->setTexture(Stage::Fragment, in, 0);
    encoder->draw(Prim::Triangles, 0, 3);
    encoder->end();
  }

 private:
  const Ref<RenderPipeline> pipeline_;
  const bool hdr_;
};

}  // namespace

Ref<SpatialScaler> makeScaler(Device& device, const ScalerDesc& desc) {
  if (!desc.inW || !desc.inH || desc.outW < desc.inW || desc.outH < desc.inH) return nullptr;
  std::string error;
  const auto library = device.makeLibrary(
      {.text = "enlarge",
       .entries = {{"vertex", Stage::Vertex, {std::begin(FullScreen_vert), std::end(FullScreen_vert)}},
                   {"fragment", Stage::Fragment, {std::begin(Enlarge_frag), std::end(Enlarge_frag)}}}},
      error);
  if (!library) return nullptr;
  auto pipeline = device.makePipeline(RenderPipelineDesc{.vertex = library->function("vertex"),
                                                         .fragment = library->function("fragment"),
                                                         .color = desc.format,
                                                         .label = "enlarge"},
                                      error);
  return pipeline ? std::make_shared<ShaderScaler>(std::move(pipeline), desc.hdr) : nullptr;
}

}  // namespace gpu
