#include "Scene/Parse/RuntimeFactories.h"

#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/LazyParseContext.h"
#include "Scene/Parse/WPSceneParser.h"
#include "Scene/Scene.h"

namespace zadaradud {

void InstallRuntimeFactories(const ParseContext& ctx, [[maybe_unused]] const SceneParseRequest& request,
                             const LayerObjectIndex& index, const wpscene::WPSceneGeneral& general,
                             [[maybe_unused]] std::shared_ptr<BloomBindings> bloom) {
  if (!ctx.scene->runtime) return;
  [[maybe_unused]] SceneRuntimeContext& runtime = *ctx.scene->runtime;
  const LazyBuildSource source{ctx.scene, ctx.vfs,
                               std::make_shared<const LazyParseInputs>(LazyParseInputs{
                                   ctx.globalShaderValues, index, ctx.orthographic, ctx.multisampledModels, general})};

  // Not built yet: the loader of layer templates.

  // Not built yet: the factories of model data.

  // Not built yet: the factory of bloom.

  // Not built yet: the font resolver and the factories of texts.
}

}  // namespace zadaradud
