#include "Scene/Parse/Particles/LoadParticleEntry.h"

#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Layers/AddLayer.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Particles/CommitParticleSystem.h"
#include "Scene/Parse/Particles/FollowParticleOverride.h"
#include "Scene/Parse/wpscene/WPParticleObject.h"
#include "Scene/Particle/ParticleSystem.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

bool LoadParticleEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan) {
  wpscene::WPParticleObject record;
  if (!record.FromJson(object, *ctx.vfs)) return false;
  ParticleSystemBuild build;
  if (bool skipped = false; !PrepareParticleSystem(ctx, record.particleFile, nullptr, 1, build, skipped))
    return skipped;

  Scene& scene = *ctx.scene;
  const std::shared_ptr<SceneNode> node = AddLayer(ctx, index, object, plan).node;
  node->drawFlags.sortClass = 1;
  if (scene.runtime) scene.runtime->cursor->SetNodeCursorTarget(plan.name, false, false, false);

  const auto changes = MakeLayerOverride(record.instanceoverride, scene.hdr);
  FollowParticleOverride(ctx, object, changes, plan.name);
  ParticleCommit commit{.context = ctx,
                        .objectJson = object,
                        .layerName = plan.name,
                        .instanceOverride = changes,
                        .parallaxDepth = {record.parallaxDepth[0], record.parallaxDepth[1]}};
  scene.particles->RegisterLayer(plan.name, CommitParticleSystem(commit, build, node), changes);
  return true;
}

void PrewarmParticles(ParseContext& ctx) {
  for (ParticleSubSystem* const system : std::exchange(ctx.prewarmQueue, {})) system->Prewarm();
}

}  // namespace zadaradud
