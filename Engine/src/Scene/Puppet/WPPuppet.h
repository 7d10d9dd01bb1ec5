// The skeleton of a model, with all that hangs on it. The model reader fills it, prepared() finishes it, and from then
// on layers share it and nobody changes it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <tuple>
#include <vector>

#include "Scene/Puppet/BoneSimulation.h"
#include "Scene/Puppet/PoseMath.h"
#include "Scene/Puppet/PuppetMorphs.h"
#include "Utils/Linalg.h"

namespace zadaradud {

struct PuppetIkPlan;
struct PuppetLayerState;

struct WPPuppet {
  struct Bone {
    std::string name;
    std::uint32_t flags = 0;  // 2: driven by inverse kinematics
    Matrix4f bindMatrix = Matrix4f::Identity();
    Matrix4f referenceMatrix = Matrix4f::Identity();
    bool hasReference = false;  // rests in the reference pose
    BoneSimulation simulation;
    std::int32_t parent = -1;  // comes before the bone; -1 for a root
    Vector3f hitBoxSize;       // half extents
    Matrix4f hitBoxMatrix = Matrix4f::Identity();
    bool hasHitBox = false;
    Matrix4f extraMatrix = Matrix4f::Identity();
    bool hasExtraMatrix = false;
    Vector3f rootOffset;

    // Worked out by prepared().
    Trs rest;  // relative to its parent
    Matrix4f bindModel = Matrix4f::Identity();
    Matrix4f inverseBind = Matrix4f::Identity();
  };

  struct BoneFrame {
    Vector3f position;
    Vector3f rotation;  // angles
    Vector3f scale;

    // Worked out by prepared().
    bool finite = true;
    Quat quaternion;  // of the angles
  };

  enum class AnimationMode : std::int32_t { Loop = 0, Mirror = 1, Single = 2 };

  struct Animation {
    struct BoneTrack {
      std::uint32_t index = 0;
      std::int32_t flags = 0;  // 1: switched off, 2: because inverse kinematics drives the bone
      std::vector<BoneFrame> frames;
    };
    struct LinkCurve {
      std::uint32_t flags = 0;  // 1: switched off
      std::vector<float> values;
    };
    struct MorphTrack {
      std::uint16_t morph = 0;
      std::vector<float> values;
    };
    struct MorphMeshTrack {
      std::uint32_t flags = 0;  // 1: the mesh has curves
      float value = 0;
      std::vector<MorphTrack> tracks;
    };
    struct Event {
      std::int32_t frame = 0;
      std::string name;
    };
    // Plays a part of another animation.
    struct Clip {
      std::uint16_t source = 0;
      std::uint32_t firstFrame = 0;
      std::uint32_t lastFrame = 0;
      std::int32_t startOffset = 0;
      std::uint32_t rootBone = 0xFFFFFFFF;  // none
    };

    std::int32_t id = 0;
    double fps = 0;
    std::int32_t frameCount = 0;  // a curve has one value more
    AnimationMode mode = AnimationMode::Loop;
    std::string name;
    std::vector<BoneTrack> boneTracks;
    std::vector<BoneTrack> ikTargetTracks;
    std::vector<LinkCurve> linkCurves;
    std::int32_t headerWord = 0;
    std::int32_t flags = 0;
    std::vector<std::vector<float>> textureChannels;
    Clip clip;
    bool hasClip = false;
    std::vector<std::vector<float>> boneCurves;  // alpha per bone
    std::vector<MorphMeshTrack> morphMeshTracks;
    std::array<std::int32_t, 6> extraWords{};
    bool hasExtraWords = false;
    std::vector<std::vector<float>> boneCurves2;
    std::vector<Event> events;

    // Worked out by prepared(), in seconds.
    double length = 0;
    double frameTime = 0;
    // The root bone of a clip that walks, at its first and its last frame.
    Matrix4d rootStart = Matrix4d::Identity();
    Matrix4d rootEnd = Matrix4d::Identity();
    Matrix3d rootStartInverse = Matrix3d::Identity();  // of its turn
    bool rootInvertible = false;                       // without that, it doesn't walk

    // Its clip plays the animation's own tracks.
    bool CutFromItself() const { return (flags & 0x400) != 0; }

    // The two frames at a time and how far it lies between them. Wraps or clamps the time.
    std::tuple<std::int64_t, std::int64_t, double> getInterpolationInfo(double* time) const;
  };

  struct Attachment {
    std::uint16_t bone = 0;
    std::string name;
    Matrix4f matrix = Matrix4f::Identity();
  };

  struct IkTarget {
    std::string name;
    std::uint32_t bone = 0;
    std::uint32_t flags = 0;
    Matrix4f matrix = Matrix4f::Identity();
    Matrix4f referenceMatrix = Matrix4f::Identity();
    bool hasReference = false;
  };
  // Three words as the file has them, in this order, and what they are.
  struct BoneLink {
    std::uint32_t bone = 0;
    std::uint32_t linkId = 0;
    std::uint32_t sourceBone = 0;
    std::uint32_t flags = 0;
    std::uint32_t extraWord = 0;
    float extraScale = 0;
  };
  struct BoneNeighbour {
    std::uint32_t bone = 0;
    Vector3f values;
  };
  struct IkChainLink {
    std::array<std::uint32_t, 4> values{};  // end bone, flags, and the bits of length and smallest reach
    std::vector<std::uint32_t> bones;
  };
  struct IkChainSegment {
    std::uint32_t bone = 0;
    std::vector<IkChainLink> links;
  };
  struct IkChain {
    std::uint32_t bone = 0;
    std::vector<std::uint32_t> targets;
    std::vector<IkChainSegment> segments;
  };

  std::vector<Bone> bones;
  std::vector<std::uint32_t> boneRemap;  // the order in which hit boxes are tried
  std::vector<Animation> animations;
  std::vector<Attachment> attachments;
  std::vector<IkTarget> ikTargets;
  std::vector<BoneLink> boneLinks;
  std::vector<float> neighbourWeights;  // rest lengths that replace the measured ones
  std::vector<std::vector<BoneNeighbour>> boneNeighbours;
  std::vector<IkChain> ikChains;
  bool skinningAlpha = false;  // bones have an alpha of their own
  bool rootOffsets = false;    // roots are moved by their offsets

  // Worked out by prepared(), but for the morphs.
  bool simulated = false;
  std::shared_ptr<const PuppetIkPlan> ikPlan;
  std::vector<PuppetMorphMeshInfo> morphs;  // for each mesh; empty when none has any

  // Called once, after everything is read.
  void prepared();
  // What a bone without a parent is placed in.
  Matrix4d RootFrame(const Bone& root) const;
  // Blends a layer's animation layers into its pose, and lets links, physics and inverse kinematics act on it.
  void evaluatePose(PuppetLayerState& layer) const;
};

}  // namespace zadaradud
