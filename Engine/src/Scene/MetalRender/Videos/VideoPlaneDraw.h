#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "Scene/MetalRender/Draws/PreparedPass.h"
#include "Scene/MetalRender/Draws/ResourcePlan.h"
#include "Scene/MetalRender/Videos/VideoConversion.h"

namespace zadaradud::metal {

// A second way to draw a prepared pass: with a variant of its shader that reads the two planes of a video itself.
struct VideoPlaneDraw {
  using Pipelines = std::map<std::uint32_t, gpu::Ref<gpu::RenderPipeline>>;

  std::size_t slot = 0;              // of the video among the pass's textures
  Pipelines pipelinesBySampleCount;  // for every count that the pass has a pipeline for
  MetalShaderReflection reflection;
  MetalResourcePlan resources;
  gpu::Ref<gpu::Sampler> chromaSampler;

  std::string rangeUniformName, matrixUniformName, uvTransformUniformName, uvOffsetUniformName;
  PerFrameSlot<gpu::Buffer> uniformBuffers;
  std::vector<UniformWriteSlot> uniformSlots;

  // Of this frame, if the pass is drawn this way.
  const VideoTexturePlanes* planes = nullptr;
  std::byte* uniforms = nullptr;
};

}  // namespace zadaradud::metal
