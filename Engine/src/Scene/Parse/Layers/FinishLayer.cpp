#include "Scene/Parse/Layers/FinishLayer.h"

#include "Scene/Parse/Layers/BuildLayers.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/LayerTree.h"
#include "Scene/Parse/Layers/LinkedPictures.h"
#include "Scene/Parse/Layers/PassthroughCards.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Particles/LoadParticleEntry.h"
#include "Scene/Parse/PostProcessing/SceneTargetChanges.h"
#include "Scene/Parse/SceneSettings.h"

namespace zadaradud {

void FinishLayer(ParseContext& ctx, const EntryPlan& plan, const SceneNode& node) {
  AttachLayersToPuppets(ctx);
  LayOutPassthroughCards(ctx);
  AlignEffectOutputs(ctx);
  if (plan.kind == EntryKind::Model) ApplyDefaultDepthTarget(ctx);
  RunQueued(ctx.deferredWork);
  PrewarmParticles(ctx);
  MakeLinkedPictures(ctx);
  FlushPendingMetalTranslations(*ctx.scene);
  RunQueued(ctx.finishWork);
  AddLiveSceneUniformMaterials(*ctx.scene, node);
}

}  // namespace zadaradud
