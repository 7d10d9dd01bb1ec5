#include "Scene/Parse/Particles/ResolveParticleLinks.h"

#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Particle/ParticleLayerLinks.h"
#include "Scene/Particle/Pictures/ParticleLayerImageSource.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using Target = ParseContext::ParticleLinkTarget;

void LinkImage(const Target& target, double time, ParticleImageLink& link) {
  link.source = target.imageSource;
  if (link.source) link.source->Prepare(time, false);
}

void LinkCapsules(const Target& target, ParticleCollisionModelSource& source) {
  source.capsules.reserve(target.boxes.size());
  source.provider = [weak = target.node, boxes = target.boxes,
                     puppet =
                         target.boxesOnBones ? target.puppet : WPPuppetLayer()](std::vector<ParticleCapsule>& out) {
    const std::shared_ptr<SceneNode> node = weak.lock();
    if (!node) return;
    const std::span<const Matrix4f> bones = puppet.modelBones();
    for (const Target::Box& box : boxes) {
      const bool onBone = box.bone >= 0 && std::size_t(box.bone) < bones.size();
      const Matrix4d inLayer = onBone ? bones[box.bone].Cast<double>() * box.transform : box.transform;
      out.push_back(CapsuleOfBox(box.halfExtents, node->WorldTrans() * inLayer));
    }
  };
}

}  // namespace

void ResolveParticleLinks(ParseContext& ctx, const nlohmann::json& dependencies, ParticleLayerLinks& links) {
  if (!dependencies.is_array()) return;
  for (const nlohmann::json& dependency : dependencies) {
    const auto id = wpscene::ReadExactInteger(wpscene::Member(dependency, "id"));
    const auto index = wpscene::ReadExactInteger(wpscene::Member(dependency, "index"));
    std::string type;
    if (!id || !index || !wpscene::ReadText(dependency, "type", type)) continue;

    const auto target = ctx.particleLinkTargets.find(*id);
    if (*index < 0 || std::size_t(*index) >= links.slots.size() || target == ctx.particleLinkTargets.end()) {
      ZLOG_INFO("particle link %d (%s) names object %d, which is no linkable layer", *index, type.c_str(), *id);
      continue;
    }
    const ParticleLayerLinks::Slot& slot = links.slots[*index];
    if (slot.image && type == "emitterimage") LinkImage(target->second, ctx.scene->runTime, *slot.image);
    if (slot.capsules && type == "collisionmodel") LinkCapsules(target->second, *slot.capsules);
  }
}

}  // namespace zadaradud
