#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "Scene/MetalRender/RendererSwitches.h"
#include "Scene/MetalRender/Shortcuts/PassOutcome.h"
#include "Scene/MetalRender/Textures/SceneTextures.h"
#include "Scene/RenderGraph/StaticSubgraphCache.h"

namespace zadaradud::metal {

// Whether the draw may show something of what its target held before it began. A GPU may leave what a draw does not
// care for as it was, and most do: blending over that builds up as well.
bool GoesOnWithOldPicture(const ScenePassDescription& pass);

// Sums up in one number all that a pass's picture depends on in this frame, apart from the targets that it reads.
// What a sample misses freezes on the screen. So it asks nobody whether something has changed: it holds the very bytes
// of the uniforms that the shader reads, whoever set them, and the revisions of meshes and pictures as they were
// uploaded. On the render thread.
class PassSamples {
 public:
  PassSamples(const RendererSwitches& switches, const CompiledGraph& graph, const SceneTextures& textures,
              const MetalVideoTextures& videos)
      : switches_(switches), graph_(graph), textures_(textures), videos_(videos) {}

  // With every compilation, once the draws are prepared. `inputs` are the shader_input bits of each pass.
  void prepare(std::span<const std::uint32_t> inputs);

  // `uniforms` are those of the whole frame. Allocates nothing once the programs were met.
  void beginFrame(const std::byte* uniforms);
  render::StaticPassSample frameSample(std::size_t pass, const PassOutcome& outcome);
  // Of a pass that is known to have changed, or might have: equal to none before.
  render::StaticPassSample otherSample(std::size_t pass, const PassOutcome& outcome);

 private:
  class Hash;
  struct Bytes {
    std::uint32_t offset = 0, size = 0;
  };
  struct Inputs {
    const std::vector<Bytes>* uniforms = nullptr;  // that the shader reads
    std::vector<std::string> pictures;             // that may become others while the scene runs
    bool drawnAnew = false;                        // in every frame, because a switch says so
  };

  const std::vector<Bytes>& readUniforms(const MetalShaderReflection& reflection);
  void addUniforms(Hash& hash, std::size_t pass);
  void addPictures(Hash& hash, std::size_t pass) const;

  const RendererSwitches& switches_;
  const CompiledGraph& graph_;
  const SceneTextures& textures_;
  const MetalVideoTextures& videos_;

  std::vector<Inputs> inputs_;  // by pass
  std::unordered_map<const MetalShaderReflection*, std::vector<Bytes>> readUniforms_;
  const std::byte* uniforms_ = nullptr;
  std::uint64_t frame_ = 0;
};

}  // namespace zadaradud::metal
