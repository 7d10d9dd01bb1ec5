#include "Scene/Puppet/WPPuppet.h"

#include <algorithm>
#include <cmath>

#include "Scene/Puppet/PuppetIkPlan.h"
#include "Scene/Puppet/RootMotion.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

void PrepareBindPose(WPPuppet& puppet) {
  std::vector<Matrix4d> models;
  for (WPPuppet::Bone& bone : puppet.bones) {
    const std::size_t index = models.size();
    if (bone.parent != -1 && static_cast<std::uint32_t>(bone.parent) >= index) {
      ZLOG_ERROR("puppet bone %zu names bind parent %u that is not before it; treated as a root", index,
                 static_cast<unsigned>(bone.parent));
      bone.parent = -1;
    }
    models.push_back((bone.parent >= 0 ? models[bone.parent] : puppet.RootFrame(bone)) * Widened(bone.bindMatrix));
    StoreIfFinite(bone.bindModel, models.back().Cast<float>());
    bone.inverseBind = Matrix4f::Identity();
    if (const std::optional<Matrix4d> inverse = InvertAffine(models.back()))
      StoreIfFinite(bone.inverseBind, inverse->Cast<float>());
    else
      ZLOG_INFO("puppet bone %zu has a singular bind transform; using an identity inverse", index);
    bone.rest = TrsOf(bone.hasReference ? bone.referenceMatrix : bone.bindMatrix);
  }
}

void PrepareFrames(WPPuppet::Animation& animation) {
  const bool plays = animation.fps > 0 && std::isfinite(animation.fps) && animation.frameCount >= 1;
  animation.length = plays ? animation.frameCount / animation.fps : 0;
  animation.frameTime = plays ? 1 / animation.fps : 0;
  for (auto* const tracks : {&animation.boneTracks, &animation.ikTargetTracks})
    for (WPPuppet::Animation::BoneTrack& track : *tracks)
      for (WPPuppet::BoneFrame& frame : track.frames) {
        frame.quaternion = QuatOfAngles(frame.rotation.Cast<double>());
        frame.finite = AllFinite(frame.position) && AllFinite(frame.rotation) && AllFinite(frame.scale);
      }
}

double Wrapped(double time, double period) {
  double within = std::fmod(time, period);
  if (within < 0) within += period;
  return within < period ? within : 0;
}

}  // namespace

void WPPuppet::prepared() {
  PrepareBindPose(*this);
  for (Animation& animation : animations) PrepareFrames(animation);
  for (Animation& animation : animations) PrepareRootReferences(*this, animation);
  simulated = std::ranges::any_of(bones, [](const Bone& bone) { return bone.simulation.Simulated(); });
  ikPlan = PreparePuppetIk(*this);
}

Matrix4d WPPuppet::RootFrame(const Bone& root) const {
  return rootOffsets ? linalg::Translation(root.rootOffset.Cast<double>()) : Matrix4d::Identity();
}

std::tuple<std::int64_t, std::int64_t, double> WPPuppet::Animation::getInterpolationInfo(double* time) const {
  if (!time || !std::isfinite(*time) || !(frameTime > 0) || !(length > 0) || frameCount < 1) return {0, 0, 0};
  const std::int64_t count = frameCount;
  if (mode == AnimationMode::Single) {
    *time = std::clamp(*time, 0.0, length);
  } else if (mode == AnimationMode::Mirror) {
    *time = Wrapped(*time, 2 * length);
    if (*time / frameTime >= 2.0 * frameCount) *time = 0;
  } else {
    *time = Wrapped(*time, length);
  }

  const double position = *time / frameTime, fraction = position - std::floor(position);
  const auto frame = static_cast<std::int64_t>(position);
  if (mode == AnimationMode::Mirror) {
    const auto folded = [count](std::int64_t each) { return each <= count ? each : 2 * count - each; };
    return {folded(frame), folded(frame + 1), fraction};
  }
  // A time a hair before the end may round up to it. A loop is not at its start then: its root would jump back.
  if (*time >= length || frame >= count) return {count, count, 0};
  return {frame, frame + 1, fraction};
}

}  // namespace zadaradud
