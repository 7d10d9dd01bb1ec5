#include "Scene/Parse/Layers/BuildCreatedLayer.h"

#include <nlohmann/json.hpp>
#include <utility>

#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/FinishLayer.h"
#include "Scene/Parse/Layers/LayerAttempt.h"
#include "Scene/Parse/Layers/LoadImageEntry.h"
#include "Scene/Parse/LazyParseContext.h"
#include "Scene/Parse/Texts/FontFiles.h"
#include "Scene/Parse/Texts/LoadTextEntry.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud {

std::shared_ptr<SceneNode> BuildCreatedLayer(const LazyBuildSource& source, nlohmann::json object,
                                             const EntryPlan& plan, std::shared_ptr<FontFiles> fonts) {
  const std::shared_ptr<Scene> scene = source.scene.lock();
  if (!scene || !object.is_object()) return nullptr;
  object["id"] = plan.id;
  for (const char* const ofItsModel : {"name", "parent", "attachment", "dependencies"}) object.erase(ofItsModel);

  const LazyShaderParseScope scope(source.inputs->layerIndex);
  ParseContext ctx = MakeLazyParseContext(scene, *source.vfs, *source.inputs);
  ctx.fontFiles = std::move(fonts);
  LayerAttempt attempt(ctx, plan.name);
  const bool built = plan.kind == EntryKind::Text ? LoadTextEntry(ctx, 0, object, plan)
                                                  : LoadImageEntry(ctx, 0, object, plan, source.inputs->general);
  if (!built) {
    ZLOG_ERROR("createLayer: the %s layer could not be built", plan.kind == EntryKind::Text ? "text" : "image");
    return nullptr;
  }
  std::shared_ptr<SceneNode> node = ctx.layers.back().node;
  FinishLayer(ctx, plan, *node);
  attempt.Keep();
  return node;
}

}  // namespace zadaradud
