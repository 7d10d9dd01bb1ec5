#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Scene/MetalRender/Draws/HeldDraws.h"
#include "Scene/MetalRender/Draws/SpritePlayheads.h"
#include "Scene/MetalRender/Targets/SceneTargets.h"
#include "Scene/MetalRender/Textures/SceneTextures.h"
#include "Scene/WPUniformInfo.h"

namespace zadaradud {
struct SceneMetalStage;
}

namespace zadaradud::metal {

struct MetalPipelineKey;

// Of a pass that is drawn with this program into a target of this format.
MetalPipelineKey PipelineKeyOf(const ScenePassDescription& description, gpu::Format target, std::uint64_t programId,
                               const gpu::VertexDesc& vertices);

// Turns the description of a draw into something that can be drawn: program, pipeline, geometry and samplers. With
// every compilation, on the render thread, after the targets were allocated.
class DrawPreparation {
 public:
  DrawPreparation(const GpuContext& gpu, const SceneTargets& targets, SceneTextures& textures)
      : gpu_(gpu), targets_(targets), textures_(textures) {}

  // Where pipelines are kept between two runs of the program; "" keeps none.
  void setPipelineArchive(std::string folder) { archiveFolder_ = std::move(folder); }
  const std::string& pipelineArchive() const { return archiveFolder_; }

  // False, with a text for a person, when the draw is impossible; the graph cannot be drawn then.
  bool prepare(Scene& scene, const ScenePassDescription& description, PreparedPass& pass, std::string& error);

  // Some draw of the graph receives shadows, so the scene's shadows are kept up to date.
  bool readsShadowProjection() const { return readsShadowProjection_; }

  // All that belongs to the compiled graph, whose draws these are. Their sprite sheets go on in the next one.
  void release(std::span<const PreparedPass> passes);

  // Before that, for a graph of the same scene that follows at once; and after that one was prepared.
  void holdForRebuild(CompiledGraph& graph) { held_.hold(graph); }
  void releaseHeld() { held_.release(); }

 private:
  struct Draw;
  struct SharedMesh {
    const void* mesh;
    std::size_t submesh;
    bool dynamicVertices, dynamicIndices;
    auto operator<=>(const SharedMesh&) const = default;
  };

  // What all draws of a program need to know of it.
  struct KnownProgram {
    std::shared_ptr<const MetalShaderReflection> reflection;
    std::uint64_t contentId;
    WPUniformInfo uniforms;
    gpu::Ref<const gpu::VertexDesc> lastVertices;  // most of its meshes are laid out alike
  };

  // The steps of prepare(), in this order.
  bool findProgram(Draw& draw);
  bool placeResources(Draw& draw);
  bool findTextures(Draw& draw);
  bool uploadGeometry(Draw& draw);
  bool describeVertices(Draw& draw);
  bool makePipelines(Draw& draw);
  bool makeDepthState(Draw& draw);

  bool learnProgram(Draw& draw);
  bool compiles(const std::vector<SceneMetalStage>& stages, std::string& error) const;
  bool findTexture(Draw& draw, std::size_t slot);
  gpu::Ref<gpu::RenderPipeline> pipelineFor(Draw& draw, const MetalPipelineKey& key);
  gpu::Ref<gpu::DepthState> depthStateFor(gpu::Compare compare, bool write);

  const GpuContext& gpu_;
  const SceneTargets& targets_;
  SceneTextures& textures_;
  std::string archiveFolder_;
  bool readsShadowProjection_ = false;
  SpritePlayheads playheads_;
  HeldDraws held_;
  std::map<std::weak_ptr<const SceneMetalProgram>, KnownProgram, std::owner_less<>> programs_;  // from graph to graph
  StringSet unknownTextures_;  // of shaders, that were told of
  std::map<SharedMesh, std::weak_ptr<DrawGeometry>> sharedGeometries_;
  std::map<std::pair<gpu::Compare, bool>, gpu::Ref<gpu::DepthState>> depthStates_;
};

}  // namespace zadaradud::metal
