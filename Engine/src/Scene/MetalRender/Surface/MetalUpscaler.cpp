#include "Scene/MetalRender/Surface/MetalUpscaler.h"

#include "Utils/Log.h"

namespace zadaradud::metal {

gpu::Ref<gpu::Texture> MetalUpscaler::encode(gpu::Device& device, gpu::CommandBuffer& commands,
                                             const gpu::Ref<gpu::Texture>& input, std::uint32_t outputWidth,
                                             std::uint32_t outputHeight) {
  if (!input || outputWidth == 0 || outputHeight == 0) return nullptr;
  if (input->desc() != input_ || outputWidth != output_.width || outputHeight != output_.height) {
    release();
    input_ = input->desc();
    output_ = {.format = input_.format, .width = outputWidth, .height = outputHeight, .storage = gpu::Storage::Private};
    if (std::string error; !make(device, input_, error))
      ZLOG_ERROR("metal render: MetalFX upscaling is off for this scene: %s", error.c_str());
  }
  if (!outputTexture_) return nullptr;
  const std::size_t passes = commands.trace().size();
  scaler_->encode(commands, input, outputTexture_);
  // A scaler that got no encoder says nothing, and leaves an old picture or none.
  return commands.trace().size() > passes ? outputTexture_ : nullptr;
}

bool MetalUpscaler::make(gpu::Device& device, const gpu::TextureDesc& input, std::string& error) {
  const auto fail = [&error](const char* text) {
    error = text;
    return false;
  };
  if (!device.supportsScaler()) return fail("MetalFX spatial scaling is not supported on this GPU");
  scaler_ = device.makeScaler(
      {input.format, input.width, input.height, output_.width, output_.height, input.format == gpu::Format::RGBA16F});
  if (!scaler_) return fail("MetalFX could not make a spatial scaler for this image");
  if (scaler_->inputUsage() & ~input.usage) return fail("the scene's output image cannot be read by MetalFX");
  output_.usage = scaler_->outputUsage() | gpu::Read;
  outputTexture_ = device.makeTexture(output_);
  if (!outputTexture_) return fail("the upscaled image could not be allocated");
  outputTexture_->setLabel("MetalFX upscaled scene output");
  return true;
}

}  // namespace zadaradud::metal
