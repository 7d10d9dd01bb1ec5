#include "Scene/Parse/Layers/KeepHiddenLayers.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <nlohmann/json.hpp>
#include <string>
#include <unordered_map>
#include <utility>

#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Layers/BuildLayers.h"
#include "Scene/Parse/Layers/FinishLayer.h"
#include "Scene/Parse/LazyParseContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using nlohmann::json;

struct HiddenLayer {
  json object;  // as written
  EntryPlan plan;
  ParsedLayer standIn;
  std::vector<ParsedLayer> attached;  // to its puppet
};

class HiddenLayerBuilder {
 public:
  HiddenLayerBuilder(const ParseContext& ctx, LazyBuildSource source) : source_(std::move(source)) {
    for (const std::int32_t id : ctx.dependencyIds)
      if (const auto target = ctx.particleLinkTargets.find(id); target != ctx.particleLinkTargets.end())
        particleLinkTargets_.insert(*target);
  }

  void Keep(HiddenLayer layer) { layers_.emplace(layer.plan.name, std::move(layer)); }

  void operator()(const std::string& name) {
    const auto entry = layers_.extract(name);
    const std::shared_ptr<Scene> scene = source_.scene.lock();
    if (!entry || !scene) return;
    HiddenLayer& layer = entry.mapped();
    const std::shared_ptr<SceneNode> node = layer.standIn.node;
    layer.plan.mode = EntryMode::Build;
    layer.plan.nodeFirst = layer.plan.kind == EntryKind::Shape;
    layer.plan.referenced = !node->Children().empty();

    const LazyShaderParseScope scope(source_.inputs->layerIndex);
    ParseContext ctx = MakeContext(scene);
    const std::size_t index = layer.standIn.index;
    ctx.layers.push_back(std::move(layer.standIn));
    BuildLayer(ctx, source_.inputs->general, index, layer.object, layer.plan);
    std::ranges::move(layer.attached, std::back_inserter(ctx.layers));
    FinishLayer(ctx, layer.plan, *node);
    scene->runtime->changes->MarkSceneGraphMutated("hidden-layer");
    if (node->castShadow) scene->runtime->changes->InvalidateShadowCasters();
  }

 private:
  ParseContext MakeContext(const std::shared_ptr<Scene>& scene) const {
    ParseContext ctx = MakeLazyParseContext(scene, *source_.vfs, *source_.inputs);
    ctx.particleLinkTargets = particleLinkTargets_;
    ctx.textureReferencedIds = scene->compositeLayers;
    return ctx;
  }

  LazyBuildSource source_;
  std::unordered_map<std::int32_t, ParseContext::ParticleLinkTarget> particleLinkTargets_;
  StringMap<HiddenLayer> layers_;
};

}  // namespace

void KeepHiddenLayers(const ParseContext& ctx, const std::vector<EntryPlan>& plans, const LazyBuildSource& source) {
  const auto builder = std::make_shared<HiddenLayerBuilder>(ctx, source);
  StringSet names;
  std::unordered_map<std::int32_t, std::vector<ParsedLayer>> attached;  // by the parent's id
  for (const ParsedLayer& layer : ctx.layers)
    if (!layer.attachment.empty()) attached[layer.parentId].push_back(layer);
  for (const ParsedLayer& layer : ctx.layers) {
    const EntryPlan& plan = plans[layer.index];
    if (plan.mode != EntryMode::StandIn) continue;
    names.insert(plan.name);
    builder->Keep({(*ctx.objects)[layer.index], plan, layer, attached[plan.id]});
  }
  ctx.scene->runtime->runtimeLayers->hidden.Expect(std::move(names),
                                                   [builder](const std::string& layer) { (*builder)(layer); });
}

}  // namespace zadaradud
