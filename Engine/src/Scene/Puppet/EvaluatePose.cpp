// From a layer's animation layers to one pose of its puppet.
#include <algorithm>
#include <optional>
#include <vector>

#include "Scene/Puppet/LayerSample.h"
#include "Scene/Puppet/PuppetLayerState.h"
#include "Scene/Puppet/RootMotion.h"

namespace zadaradud {
namespace {

using Animation = WPPuppet::Animation;

struct Contribution : LayerSample {
  std::optional<RootLock> lock;
};

// Each thread keeps its room from one pose to the next.
struct Scratch {
  std::vector<Contribution> contributions;  // of the layers that have weight, from the bottom up
  std::vector<Trs> poses;
  std::vector<Matrix4d> models;
};

LayerSample SampleOf(const WPPuppet& puppet, const WPPuppetLayer::Layer& layer) {
  LayerSample sample{layer.played, {layer.frame0, layer.frame1, layer.fraction}, layer.weight, layer.additive};
  const Animation::Clip& clip = layer.played->clip;
  if (layer.played->hasClip && !layer.played->CutFromItself() && clip.source < puppet.animations.size()) {
    sample.animation = &puppet.animations[clip.source];
    sample.frames.first += clip.firstFrame;
    sample.frames.second += clip.firstFrame;
  }
  return sample;
}

// A normal layer fades from what is there to its own pose; an additive one adds how far that lies from the rest.
inline void BlendTrack(const std::vector<Animation::BoneTrack>& tracks, std::size_t index, const LayerSample& layer,
                       const Trs& rest, Trs& pose) {
  if (index >= tracks.size()) return;
  const Animation::BoneTrack& track = tracks[index];
  const FramePair& frames = layer.frames;
  if (track.flags & 1 || !frames.Within(track.frames.size())) return;
  const WPPuppet::BoneFrame &a = track.frames[frames.first], &b = track.frames[frames.second];
  if (!a.finite || !b.finite) return;

  const Trs own{frames.Lerp(a.position, b.position), frames.Lerp(a.scale, b.scale),
                Nlerp(a.quaternion, b.quaternion, frames.fraction)};
  const double weight = layer.weight;
  if (layer.additive) {
    pose.translation += (own.translation - rest.translation) * weight;
    pose.scale += (own.scale - rest.scale) * weight;
    pose.rotation = Mul(pose.rotation, Nlerp({}, Mul(Conjugate(rest.rotation), own.rotation), weight));
  } else if (weight == 1) {
    pose = own;
  } else {
    pose.translation = pose.translation * (1 - weight) + own.translation * weight;
    pose.scale = pose.scale * (1 - weight) + own.scale * weight;
    pose.rotation = Nlerp(pose.rotation, own.rotation, weight);
  }
}

void BlendShape(double value, const LayerSample& layer, bool withinUnit, float& weight, std::uint8_t& active) {
  const bool shows = std::abs(value) >= PuppetMorphState::kSmallestWeight;
  if (!layer.additive && layer.weight == 1) {
    if ((active = shows)) weight = static_cast<float>(value);
    return;
  }
  if (layer.additive && !shows) return;
  active |= shows;
  const double old = weight, added = value * layer.weight;
  double blended = layer.additive ? old + added : old * (1 - layer.weight) + added;
  if (withinUnit)
    blended = std::clamp(blended, 0.0, 1.0);
  else if (layer.additive)
    blended = std::clamp(blended, std::min(added, old), std::max(added, old));
  if (std::isfinite(static_cast<float>(blended))) weight = static_cast<float>(blended);
}

class PoseEvaluation {
 public:
  PoseEvaluation(const WPPuppet& puppet, PuppetLayerState& state, Scratch& scratch)
      : puppet_(puppet),
        state_(state),
        layers_(scratch.contributions),
        poses_(scratch.poses),
        models_(scratch.models) {}

  void Run() {
    FindContributions();
    for (std::size_t mesh = 0; mesh < state_.morphs.meshes.size(); ++mesh) BlendMorphs(mesh);
    if (puppet_.skinningAlpha) BlendBoneAlpha();
    if (state_.ik) {
      BlendTargets(*state_.ik);
      BlendLinkWeights(*state_.ik);
    }

    const std::size_t count = puppet_.bones.size();
    if (models_.size() < count) models_.resize(count);
    BlendBones();
    for (std::uint32_t bone = 0; bone < count; ++bone) PoseBone(bone);
    for (std::size_t bone = 0; bone < count; ++bone) {
      StoreModel(bone);
      StoreIfFinite(state_.skinning[bone], state_.modelBones[bone] * puppet_.bones[bone].inverseBind);
    }
  }

 private:
  void FindContributions() {
    layers_.clear();
    for (std::size_t i = 0; i < state_.layers.size(); ++i) {
      if (!state_.layers[i].Shown()) continue;
      const LayerSample sample = SampleOf(puppet_, state_.layers[i]);
      const std::optional<RootLock> lock = TakeRootStep(puppet_, state_, i, sample);
      if (sample.weight != 0) layers_.push_back({sample, lock});
    }
  }

  void BlendMorphs(std::size_t index) {
    PuppetMorphState::Mesh& mesh = state_.morphs.meshes[index];
    std::ranges::fill(mesh.weights, 0.0f);
    std::ranges::fill(mesh.active, 0);
    mesh.dirty = true;
    const bool withinUnit = state_.kind == WPPuppetLayer::CompositionKind::Model;
    for (const LayerSample& layer : layers_) {
      const auto& meshes = layer.animation->morphMeshTracks;
      if (index >= meshes.size() || (meshes[index].flags & 1) == 0) continue;
      for (const Animation::MorphTrack& track : meshes[index].tracks)
        if (const auto value = layer.frames.Sample(track.values); value && track.morph < mesh.weights.size())
          BlendShape(*value, layer, withinUnit, mesh.weights[track.morph], mesh.active[track.morph]);
    }
  }

  void BlendBoneAlpha() {
    state_.boneAlpha.assign(puppet_.bones.size(), 1.0f);
    for (const LayerSample& layer : layers_) {
      const Animation& animation = *layer.animation;
      for (std::size_t bone = 0; bone < std::min(puppet_.bones.size(), animation.boneCurves.size()); ++bone) {
        // A bone whose track is off only because inverse kinematics moves it still fades.
        if (bone < animation.boneTracks.size() && (animation.boneTracks[bone].flags & 3) == 1) continue;
        const std::optional<double> own = layer.frames.Sample(animation.boneCurves[bone]);
        if (!own) continue;
        const double old = state_.boneAlpha[bone];
        state_.boneAlpha[bone] =
            static_cast<float>(std::clamp(old + (*own - 1) * layer.weight, std::min(*own, old), std::max(*own, old)));
      }
    }
  }

  void BlendTargets(PuppetIkState& ik) const {
    for (std::size_t i = 0; i < ik.targets.size(); ++i) {
      const Trs& rest = ik.plan->targets[i];
      Trs pose = rest;
      for (const LayerSample& layer : layers_) BlendTrack(layer.animation->ikTargetTracks, i, layer, rest, pose);
      StoreIfFinite(ik.targets[i], MatrixOf(pose).Cast<float>());
    }
  }

  // Under a bottom layer of full weight, links that it has no curve for keep their weights of the frame before.
  void BlendLinkWeights(PuppetIkState& ik) const {
    const auto bottom = std::ranges::find_if(state_.layers, &WPPuppetLayer::Layer::Shown);
    if (bottom == state_.layers.end()) return;
    if (bottom->weight != 1 || bottom->additive || bottom->played->flags < 0) std::ranges::fill(ik.weights, 0.0f);
    for (const LayerSample& layer : layers_)
      for (std::size_t slot = 0; slot < ik.weights.size(); ++slot) {
        const auto& curves = layer.animation->linkCurves;
        const std::uint32_t id = ik.plan->linkIds[slot];
        if (id >= curves.size() || curves[id].flags & 1) continue;
        const std::optional<double> own = layer.frames.Sample(curves[id].values);
        if (!own) continue;
        float& weight = ik.weights[slot];
        const auto blended = static_cast<float>(weight + (layer.additive ? *own : *own - weight) * layer.weight);
        if (std::isfinite(blended)) weight = blended;
      }
  }

  // Layer by layer: a bone waits for each of its square roots, but its neighbours need not.
  void BlendBones() {
    const std::vector<WPPuppet::Bone>& bones = puppet_.bones;
    poses_.clear();
    for (const WPPuppet::Bone& bone : bones) poses_.push_back(bone.rest);
    for (const Contribution& layer : layers_) {
      for (std::size_t i = 0; i < bones.size(); ++i)
        BlendTrack(layer.animation->boneTracks, i, layer, bones[i].rest, poses_[i]);
      if (layer.lock && layer.lock->bone < bones.size()) layer.lock->Apply(poses_[layer.lock->bone]);
    }
    for (std::size_t i = 0; puppet_.rootOffsets && i < bones.size(); ++i)
      if (bones[i].parent < 0) poses_[i].translation += bones[i].rootOffset.Cast<double>();
  }

  // Its parent is finished.
  void PoseBone(std::uint32_t index) {
    const WPPuppet::Bone& bone = puppet_.bones[index];
    const bool hasChains = state_.ik && !state_.ik->plan->chains.empty();
    if (hasChains && state_.ik->plan->handleBones[index]) {
      LoadModel(index);
      return DeriveLocal(index);
    }

    const Matrix4d local = MatrixOf(poses_[index]);
    models_[index] = bone.parent >= 0 ? models_[bone.parent] * local : local;
    if (state_.ik) FollowLinks(*state_.ik, index);
    if (state_.physics.enabled && bone.simulation.Simulated()) Swing(index);
    if (!hasChains) return StoreIfFinite(state_.localBones[index], local.Cast<float>());
    SolveChain(*state_.ik, index);
    DeriveLocal(index);
  }

  // A source that comes later among the bones is still where the last pose had it.
  void FollowLinks(const PuppetIkState& ik, std::uint32_t bone) {
    const std::vector<PuppetIkPlan::BoneLink>& links = ik.plan->boneLinks;
    if (nextLink_ == links.size() || links[nextLink_].bone != bone) return;
    for (std::size_t i = nextLink_; i < links.size() && links[i].bone == bone; ++i)
      if (links[i].source < bone) StoreModel(links[i].source);
    StoreModel(bone);
    ApplyPuppetBoneLinks(ik, bone, nextLink_, state_.modelBones);
    LoadModel(bone);
  }

  void Swing(std::uint32_t bone) {
    PuppetLayerState::Physics& physics = state_.physics;
    if (physics.stepNow) {
      const Matrix4d& world = physics.stepWorld;
      const double scale = (Norm(AxisOf(world, 0)) + Norm(AxisOf(world, 1)) + Norm(AxisOf(world, 2))) / 3;
      physics.corrections[bone] =
          StepBonePhysics(puppet_.bones[bone].simulation, physics.states[bone], world * models_[bone],
                          physics.previousWorldBones[bone], scale, physics.dt);
    }
    models_[bone] = models_[bone] * physics.corrections[bone];
  }

  void SolveChain(PuppetIkState& ik, std::uint32_t root) {
    StoreModel(root);
    const std::int32_t chain = ik.plan->chainOfBone[root];
    if (chain < 0) return;
    SolvePuppetIk(puppet_, ik, chain, state_.modelBones);
    for (const std::uint32_t bone : ik.plan->chains[chain].bones) LoadModel(bone);
  }

  void DeriveLocal(std::uint32_t bone) {
    const std::int32_t parent = puppet_.bones[bone].parent;
    const std::optional<Matrix4d> intoParent = parent >= 0 ? InvertAffine(models_[parent]) : std::nullopt;
    StoreIfFinite(state_.localBones[bone], (intoParent ? *intoParent * models_[bone] : models_[bone]).Cast<float>());
  }

  void StoreModel(std::size_t bone) { StoreIfFinite(state_.modelBones[bone], models_[bone].Cast<float>()); }
  void LoadModel(std::size_t bone) { models_[bone] = Widened(state_.modelBones[bone]); }

  const WPPuppet& puppet_;
  PuppetLayerState& state_;
  std::vector<Contribution>& layers_;
  std::vector<Trs>& poses_;
  std::vector<Matrix4d>& models_;
  std::size_t nextLink_ = 0;
};

}  // namespace

void WPPuppet::evaluatePose(PuppetLayerState& state) const {
  thread_local Scratch scratch;
  PoseEvaluation(*this, state, scratch).Run();
}

}  // namespace zadaradud
