// An animation that walks plays on the spot, and the way that its root bone would have gone is handed to the scene,
// which moves the layer instead.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Scene/Puppet/LayerSample.h"
#include "Scene/Puppet/WPPuppetLayer.h"

namespace zadaradud {

struct PuppetLayerState;

// Holds the root bone of one animation layer where its first frame has it.
struct RootLock {
  std::uint32_t bone = 0;
  std::int32_t axes = 0;  // the animation's flags
  Vector3d wayBack;       // weighted like the layer
  Matrix3d inverseHeading;

  void Apply(Trs& root) const;
};

// A bone's place and turn in the model's space, straight from the tracks. Scales are left out.
Matrix4d BoneModelMatrix(const WPPuppet& puppet, std::span<const WPPuppet::Animation::BoneTrack> tracks,
                         std::uint32_t bone, const FramePair& frames);

// Notes where the root bone of an animation that walks begins and ends.
void PrepareRootReferences(const WPPuppet& puppet, WPPuppet::Animation& animation);

// Appends the step that a shown layer has made since the last pose to the state's. Nothing for a layer that stays put.
std::optional<RootLock> TakeRootStep(const WPPuppet& puppet, PuppetLayerState& state, std::size_t layer,
                                     const LayerSample& sample);

}  // namespace zadaradud
