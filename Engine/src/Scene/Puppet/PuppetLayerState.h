// What the copies of a WPPuppetLayer share. For the files of this folder alone.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Scene/Puppet/BonePhysics.h"
#include "Scene/Puppet/PuppetIkState.h"
#include "Scene/Puppet/PuppetMorphs.h"
#include "Scene/Puppet/WPPuppet.h"
#include "Scene/Puppet/WPPuppetLayer.h"

namespace zadaradud {

// An animation layer while it plays.
struct WPPuppetLayer::Layer : AnimationLayer {
  const WPPuppet::Animation* played = nullptr;  // null when its id names none
  std::int32_t serial = 0;
  bool removeWhenFinished = false;
  bool ended = false;  // waits to be removed

  // In this frame.
  double weight = 0;
  std::int64_t frame0 = 0, frame1 = 0;
  double fraction = 0;

  // Before its clock went on.
  double previousWeight = 0;
  double previousTime = 0;

  // Where root motion left off.
  bool rootHistory = false;
  double previousEffectiveTime = 0;
  Matrix4d previousRoot = Matrix4d::Identity();

  bool Shown() const { return played && visible; }
  // The time within the animation: in the second half of a mirror it falls.
  double EffectiveTime() const;
  // Finds the frames at its time, which is wrapped or clamped.
  void FindFrames();
};

struct PuppetLayerState {
  struct ScriptWrite {
    bool local = false;  // relative to the bone's parent, else in the model's space
    std::size_t bone = 0;
    Matrix4f transform;
  };

  struct Physics {
    // For each bone; empty for a puppet without bones that swing.
    std::vector<BonePhysicsState> states;
    std::vector<Matrix4d> corrections;
    std::vector<Matrix4d> previousWorldBones;

    Matrix4d stepWorld = Matrix4d::Identity();  // where the layer was at the last step
    double time = 0, dt = 0;
    bool active = false;   // there was a frame
    bool enabled = false;  // and a step
    bool stepNow = false;
  };

  WPPuppetLayer::CompositionKind kind = WPPuppetLayer::CompositionKind::Image;

  std::optional<double> clock;               // the scene's time that the layers have reached
  std::vector<WPPuppetLayer::Layer> layers;  // from the bottom up
  std::vector<std::int32_t> finishedSerials;
  std::int32_t nextSerial = 0;

  // The pose, for each bone.
  std::vector<Matrix4f> skinning, modelBones, localBones;
  std::vector<float> boneAlpha;
  double lastTime = 0;
  bool poseValid = false;                 // it is the one for lastTime
  std::vector<ScriptWrite> scriptWrites;  // hold until the time changes

  bool rootMotion = false;
  std::vector<WPPuppetLayer::RootMotionStep> rootMotionSteps;

  Matrix4d layerWorld = Matrix4d::Identity();
  Physics physics;
  std::optional<PuppetIkState> ik;
  PuppetMorphState morphs;
};

}  // namespace zadaradud
