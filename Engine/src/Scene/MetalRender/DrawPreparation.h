#pragma once

#include <memory>
#include <string>

#include "Scene/MetalRender/SceneTargets.h"
#include "Scene/MetalRender/SceneTextures.h"

namespace zadaradud::metal {

// Turns the description of a draw into something that can be drawn: program, pipeline, geometry and samplers. With
// every compilation, on the render thread, after the targets were allocated.
class DrawPreparation {
 public:
  DrawPreparation(const GpuContext& gpu, const SceneTargets& targets, SceneTextures& textures);
  ~DrawPreparation();

  // Where pipelines are kept between two runs of the program; "" keeps none.
  void setPipelineArchive(std::string folder);

  // False, with a text for a person, when the draw is impossible; the graph cannot be drawn then.
  bool prepare(Scene& scene, const ScenePassDescription& description, PreparedPass& pass, std::string& error);

  // Some draw of the graph receives shadows, so the scene's shadows are kept up to date.
  bool readsShadowProjection() const;

  void release();  // all that belongs to the compiled graph

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace zadaradud::metal
