// Builds a piece of a scene that runs already, on the thread that owns the scene:
//
//   const LazyShaderParseScope scope(inputs.layerIndex);
//   ParseContext ctx = MakeLazyParseContext(scene, vfs, inputs);
//   ... builders ...
//   FlushPendingMetalTranslations(*scene);
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "Scene/Parse/LazyParseInputs.h"
#include "Scene/Parse/Materials/PendingMetalTranslation.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Shaders/ThreadShaderState.h"

namespace zadaradud {

// What a factory keeps in order to build later. The scene owns the factories, and the file space outlives them.
struct LazyBuildSource {
  std::weak_ptr<Scene> scene;
  fs::VFS* vfs = nullptr;  // Scene::vfs is still null while scripts start
  std::shared_ptr<const LazyParseInputs> inputs;
};

// Throws when the scene lacks one of the three cameras that loading gives it.
ParseContext MakeLazyParseContext(std::shared_ptr<Scene> scene, fs::VFS& vfs, const LazyParseInputs& inputs);

// A shader session of its own. It may open inside another build, as when a script makes a layer while the scene loads:
// what that build had queued is put aside and back. Translations that were not flushed go with the scope.
class LazyShaderParseScope {
 public:
  explicit LazyShaderParseScope(const LayerObjectIndex& layerIndex);
  ~LazyShaderParseScope();
  LazyShaderParseScope(const LazyShaderParseScope&) = delete;
  LazyShaderParseScope& operator=(const LazyShaderParseScope&) = delete;

 private:
  const LayerObjectIndex* const outerLayerIndex_;
  std::vector<PendingMetalTranslation> outerTranslations_;
  std::vector<std::string> outerFailures_;
  ThreadShaderState outerShaders_;
};

}  // namespace zadaradud
