// What a puppet's file says of inverse kinematics and of bones that follow others, checked and laid out for the frames.
// Made once for a puppet and shared by its layers. Every index in it is good.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "Scene/Puppet/PoseMath.h"

namespace zadaradud {

struct WPPuppet;

struct PuppetIkPlan {
  // A path of bones whose end is pulled somewhere.
  struct Link {
    enum Flag : std::uint32_t { HasTarget = 0x1, AlwaysBends = 0x2, Rope = 0x4 };

    std::uint32_t bone = 0;  // the end
    std::uint32_t flags = 0;
    std::int32_t target = -1;  // that the end reaches for; -1 for none
    std::int32_t pole = -1;    // that the joints bend towards
    double length = 0;
    double minReach = 0;
    std::vector<std::uint32_t> path;       // from the segment's bone to the end; two bones at least
    std::vector<Vector3d> restDirections;  // of each step of the path
  };
  // The links that begin at one bone.
  struct Segment {
    std::uint32_t bone = 0;
    std::vector<Link> links;
  };
  // A bone draws a target to itself, as strongly as an animated weight says.
  struct TargetLink {
    enum class Kind : std::uint32_t { Whole = 0, Position = 1, OntoAxis = 2, Grounding = 3 };

    std::uint32_t target = 0;
    std::uint32_t source = 0;
    std::uint32_t slot = 0;
    Kind kind = Kind::Whole;
  };
  // The link whose reach bounds a target link of the kind Grounding.
  struct GroundingLink {
    std::uint32_t targetLink = 0;
    std::uint32_t segment = 0;
    std::uint32_t link = 0;
  };
  struct Chain {
    std::uint32_t root = 0;
    std::vector<Segment> segments;
    std::vector<std::uint32_t> bones;  // all on its paths, each once
    std::vector<TargetLink> targetLinks;
    std::vector<GroundingLink> groundingLinks;
  };
  // A bone is drawn to another one, as strongly as an animated weight says.
  struct BoneLink {
    std::uint32_t bone = 0;
    std::uint32_t source = 0;
    std::uint32_t slot = 0;
  };
  using Target = Trs;  // at rest

  std::vector<Chain> chains;
  std::vector<BoneLink> boneLinks;  // sorted by bone

  // For each bone; empty without chains.
  std::vector<std::int32_t> chainOfBone;  // that begins at it; -1 for none
  std::vector<std::uint8_t> handleBones;  // only the solver moves it
  std::vector<double> restLengths;
  std::vector<Matrix4f> restTransforms;  // in the model's space

  std::vector<Target> targets;
  std::vector<std::uint32_t> linkIds;  // for each slot of a weight, which of an animation's curves it follows
  bool usesSceneForces = false;        // there is a rope
};

// Null for a puppet without any of it. What points outside the skeleton is left out.
std::shared_ptr<const PuppetIkPlan> PreparePuppetIk(const WPPuppet& puppet);

}  // namespace zadaradud
