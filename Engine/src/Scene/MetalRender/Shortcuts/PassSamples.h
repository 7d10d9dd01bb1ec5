#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/MetalRender/RendererSwitches.h"
#include "Scene/MetalRender/Shortcuts/PassOutcome.h"
#include "Scene/MetalRender/Textures/SceneTextures.h"
#include "Scene/RenderGraph/StaticSubgraphCache.h"
#include "Scene/WPUniformInfo.h"

namespace zadaradud {
class SceneCamera;
}

namespace zadaradud::metal {

// Sums up in one number all that a pass's picture depends on in this frame, apart from the targets that it reads.
// What a sample misses freezes on the screen. So beside what the scene tells of its own changes, a sample holds the
// very bytes of the uniforms that the shader reads, whoever set them. On the render thread.
class PassSamples {
 public:
  PassSamples(const RendererSwitches& switches, const CompiledGraph& graph, const SceneTextures& textures,
              const MetalVideoTextures& videos)
      : switches_(switches), graph_(graph), textures_(textures), videos_(videos) {}

  // With every compilation, once the draws are prepared.
  void prepare(Scene& scene);
  // Why the draw's picture changes in ways that no sample shows, as bits of shader_input; 0 when it does not.
  std::uint32_t unsampledInputs(const Scene& scene, std::size_t pass) const;

  // `uniforms` are those of the whole frame. Allocates nothing once the cameras were met.
  void beginFrame(const std::byte* uniforms);
  render::StaticPassSample frameSample(Scene& scene, std::size_t pass, const PassOutcome& outcome);
  std::uint64_t sampleFrame() const { return sampleFrame_; }  // another one in every frame

 private:
  class Hash;
  struct DrawInputs {
    DrawTransformInputs transforms;
    bool followsSound = false;
    std::span<const MetalUniformMember> uniforms;  // that the shader reads
  };
  struct ReadUniforms {
    std::vector<MetalUniformMember> members;
    WPUniformInfo builtIn;
  };

  void addPlace(Hash& hash, const Scene& scene, std::size_t pass);
  void addCamera(Hash& hash, const SceneCamera* camera);
  void addValues(Hash& hash, Scene& scene, std::size_t pass) const;
  void addPictures(Hash& hash, std::size_t pass) const;

  const RendererSwitches& switches_;
  const CompiledGraph& graph_;
  const SceneTextures& textures_;
  const MetalVideoTextures& videos_;

  std::vector<DrawInputs> inputs_;  // by pass
  std::unordered_map<const MetalShaderReflection*, ReadUniforms> readUniforms_;
  const std::byte* uniforms_ = nullptr;
  std::uint64_t sampleFrame_ = 0;
  std::vector<std::pair<const SceneCamera*, std::uint64_t>> cameraHashes_;  // of this frame
};

}  // namespace zadaradud::metal
