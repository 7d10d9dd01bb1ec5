#include "Scene/Puppet/RootMotion.h"

#include <utility>

#include "Scene/Puppet/PuppetLayerState.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using Animation = WPPuppet::Animation;
using Layer = WPPuppetLayer::Layer;

constexpr std::int32_t kAlongX = 0x800, kAlongZ = 0x2000, kHeading = 0x8000, kAnyMotion = 0x1F800;

bool MovesAlong(std::int32_t flags, int axis) { return (flags & kAlongX << axis) != 0; }

// How far the root has turned about the y axis since the animation's first frame.
Matrix3d HeadingOf(const Animation& animation, const Matrix4d& root) {
  const Vector3d ahead = Linear(root) * animation.rootStartInverse.Column(2);
  const double length = std::hypot(ahead.x(), ahead.z());
  if (!(length > 0) || std::isinf(length)) return Matrix3d::Identity();
  const double sine = ahead.x() / length, cosine = ahead.z() / length;
  return {cosine, 0, -sine, 0, 1, 0, sine, 0, cosine};
}

// What the layers above leave of a layer.
double ShareLeft(std::span<const Layer> above) {
  double share = 1;
  for (const Layer& layer : above)
    if (layer.Shown() && !layer.additive) share *= 1 - layer.previousWeight;
  return share;
}

Matrix4d RootAtStart(const WPPuppet& puppet, const Animation& played, const LayerSample& sample) {
  const Animation::Clip& clip = played.clip;
  if (clip.startOffset == 0) return played.rootStart;
  const std::int64_t frame = played.CutFromItself() ? 0 : std::int64_t{clip.firstFrame} + clip.startOffset;
  return BoneModelMatrix(puppet, frame >= 0 ? sample.animation->boneTracks : std::span<const Animation::BoneTrack>(),
                         clip.rootBone, {std::max<std::int64_t>(frame, 0), std::max<std::int64_t>(frame, 0)});
}

// 1 when the layer went on from its end to its start, -1 the other way round. A mirror only turns round.
int Wraps(const Layer& layer) {
  if (!layer.rootHistory || layer.played->mode == WPPuppet::AnimationMode::Mirror) return 0;
  if (layer.rate >= 0) return layer.time < layer.previousEffectiveTime ? 1 : 0;
  return layer.played->mode == WPPuppet::AnimationMode::Loop && layer.time > layer.previousEffectiveTime ? -1 : 0;
}

WPPuppetLayer::RootMotionStep StepBetween(const Animation& played, Matrix4d before, const Matrix4d& now, int wraps,
                                          double share) {
  Vector3d way = PositionOf(now) - PositionOf(before);
  if (wraps != 0) {
    const Matrix4d &left = wraps > 0 ? played.rootEnd : played.rootStart,
                   &entered = wraps > 0 ? played.rootStart : played.rootEnd;
    way += PositionOf(left) - PositionOf(entered);
    before = Affine(Linear(before) * Inverse(Linear(left)) * Linear(entered), {});
  }
  const Matrix3d headingBefore = HeadingOf(played, before), heading = HeadingOf(played, now);
  way += (headingBefore - heading) * PositionOf(played.rootStart);

  WPPuppetLayer::RootMotionStep step{Transposed(heading) * way * share};
  for (int axis = 0; axis < 3; ++axis)
    if (!MovesAlong(played.flags, axis)) step.translation[axis] = 0;
  if (played.flags & kHeading) step.yaw = share * AnglesOf(Transposed(headingBefore) * heading).y();
  return step;
}

void Append(std::vector<WPPuppetLayer::RootMotionStep>& steps, const WPPuppetLayer::RootMotionStep& step) {
  constexpr std::size_t kMostSteps = 64;
  const bool moves = step.translation != Vector3d{} || step.yaw != 0;
  if (moves && AllFinite(step.translation) && std::isfinite(step.yaw) && steps.size() < kMostSteps)
    steps.push_back(step);
}

}  // namespace

void RootLock::Apply(Trs& root) const {
  for (int axis = 0; axis < 3; ++axis)
    if (MovesAlong(axes, axis)) root.translation[axis] += wayBack[axis];
  if ((axes & kHeading) == 0) return;
  root.rotation = Mul(QuatFromRotation(inverseHeading), root.rotation);
  if ((axes & (kAlongX | kAlongZ)) == 0) root.translation = inverseHeading * root.translation;
}

Matrix4d BoneModelMatrix(const WPPuppet& puppet, std::span<const Animation::BoneTrack> tracks, std::uint32_t bone,
                         const FramePair& frames) {
  Matrix4d model = Matrix4d::Identity();
  for (; bone < puppet.bones.size(); bone = static_cast<std::uint32_t>(puppet.bones[bone].parent)) {
    Trs local{.translation = puppet.bones[bone].rest.translation, .rotation = puppet.bones[bone].rest.rotation};
    if (bone < tracks.size() && frames.Within(tracks[bone].frames.size())) {
      const WPPuppet::BoneFrame &a = tracks[bone].frames[frames.first], &b = tracks[bone].frames[frames.second];
      local.translation = frames.Lerp(a.position, b.position);
      local.rotation = Slerp(a.quaternion, b.quaternion, frames.fraction);
    }
    model = MatrixOf(local) * model;
  }
  return model;
}

void PrepareRootReferences(const WPPuppet& puppet, Animation& animation) {
  const Animation::Clip& clip = animation.clip;
  animation.rootInvertible = false;
  if (!animation.hasClip || (animation.flags & kAnyMotion) == 0 || clip.rootBone >= puppet.bones.size() ||
      clip.source >= puppet.animations.size())
    return;
  const bool own = animation.CutFromItself();
  const auto& tracks = own ? animation.boneTracks : puppet.animations[clip.source].boneTracks;
  const std::int64_t first = own ? 0 : clip.firstFrame;
  const std::int64_t last = own ? std::max<std::int64_t>(animation.frameCount, 0) : clip.lastFrame;
  animation.rootStart = BoneModelMatrix(puppet, tracks, clip.rootBone, {first, first});
  animation.rootEnd = BoneModelMatrix(puppet, tracks, clip.rootBone, {last, last});
  animation.rootStartInverse = Inverse(Linear(animation.rootStart));
  animation.rootInvertible = AllFinite(animation.rootStartInverse);
  if (!animation.rootInvertible)
    ZLOG_INFO("animation %d: its root bone's first frame cannot be inverted; it moves no layer", animation.id);
}

std::optional<RootLock> TakeRootStep(const WPPuppet& puppet, PuppetLayerState& state, std::size_t index,
                                     const LayerSample& sample) {
  Layer& layer = state.layers[index];
  const Animation& played = *layer.played;
  if (layer.weight == 0 || !state.rootMotion || (played.flags & kAnyMotion) == 0) {
    layer.rootHistory = false;
    return std::nullopt;
  }

  std::optional<RootLock> lock;
  const double share = ShareLeft(std::span(state.layers).subspan(index + 1));
  if (played.rootInvertible) {
    // Also while it is covered: else the layer would make up for all that way at once when it shows again.
    const Matrix4d root = BoneModelMatrix(puppet, sample.animation->boneTracks, played.clip.rootBone, sample.frames);
    if (!AllFinite(root)) return std::nullopt;
    const Matrix4d before = layer.rootHistory ? layer.previousRoot : RootAtStart(puppet, played, sample);
    if (share > 1e-4) {
      Append(state.rootMotionSteps, StepBetween(played, before, root, Wraps(layer), share * layer.weight));
      lock = {played.clip.rootBone, played.flags, (PositionOf(played.rootStart) - PositionOf(root)) * layer.weight,
              Transposed(HeadingOf(played, root))};
    }
    layer.previousRoot = root;
  }
  layer.rootHistory = true;
  layer.previousEffectiveTime = layer.EffectiveTime();
  return lock;
}

}  // namespace zadaradud
