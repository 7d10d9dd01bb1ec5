// An effect, translated and ready to be drawn over a whole picture. It speaks to the translator's inner parts, so that
// a test can say what it binds without the engine.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Gpu/Gpu.h"
#include "legalize/Legalize.h"

namespace translation {

using Colour = std::array<float, 4>;

struct Picture {
  uint32_t width = 0, height = 0;
  std::vector<Colour> pixels;  // row by row from the top

  const Colour& at(uint32_t x, uint32_t y) const { return pixels[size_t(y) * width + x]; }
};

// A picture whose colour at (u, v) is what the function says.
Picture painted(uint32_t width, uint32_t height, const std::function<Colour(float u, float v)>& colour);

class Effect {
 public:
  // Translates the two stages, which are past the preprocessor. Throws what the translator says when it refuses them.
  Effect(gpu::Ref<gpu::Device> device, std::string_view vertex, std::string_view fragment,
         std::vector<uint8_t> planar_slots = {});

  // By the name in the uniform block; one number per component, elements of arrays one after another. Like the engine,
  // it writes floats whatever the member's type.
  void set(std::string_view uniform, const std::vector<float>& values);

  // By the name in the legal text.
  void bind(const std::string& texture, gpu::Ref<gpu::Texture> content, const gpu::SamplerDesc& sampler = {});
  void bind(const std::string& texture, const Picture& content, const gpu::SamplerDesc& sampler = {});

  // Draws a square that fills the picture: `a_Position` is in clip space, `a_TexCoord` runs from 0 to 1 and downwards,
  // `a_Normal` looks at the viewer. What was not set or bound is zero.
  Picture draw(uint32_t width, uint32_t height);

 private:
  struct Stage;
  struct Bound {
    gpu::Ref<gpu::Texture> texture;
    gpu::Ref<gpu::Sampler> sampler;
  };
  gpu::Ref<gpu::RenderPipeline> pipeline();

  gpu::Ref<gpu::Device> device_;
  xlat::legalize::ProgramLayout layout_;
  std::vector<std::shared_ptr<Stage>> stages_;
  std::vector<std::byte> uniforms_;
  std::map<std::string, Bound> bound_;
};

}  // namespace translation
