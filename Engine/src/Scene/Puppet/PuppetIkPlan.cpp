#include "Scene/Puppet/PuppetIkPlan.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <utility>

#include "Scene/Puppet/WPPuppet.h"

namespace zadaradud {
namespace {

using Plan = PuppetIkPlan;

Plan::TargetLink::Kind KindOf(const WPPuppet::BoneLink& link) {
  using enum Plan::TargetLink::Kind;
  return link.flags & 0x10000 ? Grounding : link.flags & 0x2 ? OntoAxis : link.flags & 0x1 ? Position : Whole;
}

class Planner {
 public:
  explicit Planner(const WPPuppet& puppet)
      : puppet_(puppet), slotOfId_(puppet.boneLinks.size(), -1), lastChainOf_(puppet.bones.size()) {}

  Plan Run() {
    AddBoneLinks();
    if (puppet_.ikChains.empty()) return std::move(plan_);
    AddTargets();
    MeasureRestPose();
    plan_.chainOfBone.assign(puppet_.bones.size(), -1);
    for (const WPPuppet::IkChain& chain : puppet_.ikChains) AddChain(chain);
    if (plan_.chains.empty()) return {.boneLinks = std::move(plan_.boneLinks), .linkIds = std::move(plan_.linkIds)};
    for (std::uint32_t bone = 0; IsBone(bone); ++bone)
      plan_.handleBones.push_back(IsHandle(bone) && plan_.chainOfBone[bone] < 0);
    return std::move(plan_);
  }

 private:
  struct TargetsOfBone {
    std::int32_t first = -1, last = -1, pole = -1;
  };

  bool IsBone(std::uint32_t bone) const { return bone < puppet_.bones.size(); }
  bool IsHandle(std::uint32_t bone) const { return (puppet_.bones[bone].flags & 0x2) != 0; }
  bool IsSound(const WPPuppet::BoneLink& link) const {
    return IsBone(link.bone) && IsBone(link.sourceBone) && link.linkId < puppet_.boneLinks.size();
  }

  std::uint32_t SlotOf(const WPPuppet::BoneLink& link) {
    std::int32_t& slot = slotOfId_[link.linkId];
    if (slot < 0) {
      slot = static_cast<std::int32_t>(plan_.linkIds.size());
      plan_.linkIds.push_back(link.linkId);
    }
    return static_cast<std::uint32_t>(slot);
  }

  void AddBoneLinks() {
    for (const WPPuppet::BoneLink& link : puppet_.boneLinks)
      if (IsSound(link) && !IsHandle(link.bone)) plan_.boneLinks.push_back({link.bone, link.sourceBone, SlotOf(link)});
    std::ranges::stable_sort(plan_.boneLinks, {}, &Plan::BoneLink::bone);
  }

  void AddTargets() {
    targetsOf_.resize(puppet_.bones.size());
    for (const WPPuppet::IkTarget& target : puppet_.ikTargets) {
      const auto index = static_cast<std::int32_t>(plan_.targets.size());
      plan_.targets.push_back(TrsOf(target.hasReference ? target.referenceMatrix : target.matrix));
      if (!IsBone(target.bone)) continue;
      TargetsOfBone& known = targetsOf_[target.bone];
      if (target.flags == 1) known.pole = index;
      if (target.flags != 0) continue;
      known.last = index;
      if (known.first < 0) known.first = index;
    }
  }

  void MeasureRestPose() {
    for (std::size_t i = 0; i < puppet_.bones.size(); ++i) {
      const WPPuppet::Bone& bone = puppet_.bones[i];
      const Matrix4d local = Widened(bone.hasReference ? bone.referenceMatrix : bone.bindMatrix);
      const Matrix4d around = bone.parent >= 0 ? Widened(plan_.restTransforms[bone.parent]) : puppet_.RootFrame(bone);
      StoreIfFinite(plan_.restTransforms.emplace_back(Matrix4f::Identity()), (around * local).Cast<float>());
      const float given = i < puppet_.neighbourWeights.size() ? puppet_.neighbourWeights[i] : 0;
      plan_.restLengths.push_back(given > 0 && std::isfinite(given) ? given : Norm(PositionOf(local)));
    }
  }

  Vector3d RestDirection(std::uint32_t from, std::uint32_t to) {
    if (from < puppet_.boneNeighbours.size())
      for (const WPPuppet::BoneNeighbour& neighbour : puppet_.boneNeighbours[from]) {
        if (!Work()) break;
        const Vector3d given = neighbour.values.Cast<double>();
        if (neighbour.bone == to && AllFinite(given) && SquaredNorm(given) > 1e-12) return given;
      }
    return PositionOf(plan_.restTransforms[to]) - PositionOf(plan_.restTransforms[from]);
  }

  std::optional<Plan::Link> MakeLink(std::uint32_t base, const WPPuppet::IkChainLink& read) {
    const auto [end, flags, lengthBits, reachBits] = read.values;
    const std::vector<std::uint32_t>& path = read.bones;
    if (path.size() < 2 || path.front() != base || path.back() != end || !IsBone(std::ranges::max(path)))
      return std::nullopt;
    Plan::Link link{.bone = end, .flags = flags, .pole = targetsOf_[end].pole, .path = path};
    if (flags & Plan::Link::HasTarget && (link.target = targetsOf_[end].last) < 0) return std::nullopt;

    for (std::size_t i = 1; i < path.size(); ++i) {
      link.length += plan_.restLengths[path[i]];
      link.restDirections.push_back(RestDirection(path[i - 1], path[i]));
    }
    if (const auto length = std::bit_cast<float>(lengthBits); length > 0 && std::isfinite(length)) link.length = length;
    if (const auto reach = std::bit_cast<float>(reachBits); std::isfinite(reach)) link.minReach = reach;
    return link;
  }

  void AddSegment(const WPPuppet::IkChainSegment& read, Plan::Chain& chain) {
    Plan::Segment segment{.bone = read.bone};
    const std::size_t number = plan_.chains.size() + 1;
    for (const WPPuppet::IkChainLink& each : read.links) {
      std::optional<Plan::Link> link = MakeLink(read.bone, each);
      if (!link) continue;
      plan_.usesSceneForces |= (link->flags & Plan::Link::Rope) != 0;
      for (const std::uint32_t bone : link->path)
        if (std::exchange(lastChainOf_[bone], number) != number) chain.bones.push_back(bone);
      segment.links.push_back(*std::move(link));
    }
    if (!segment.links.empty()) chain.segments.push_back(std::move(segment));
  }

  void AddTargetLinks(std::uint32_t target, Plan::Chain& chain) {
    using enum Plan::TargetLink::Kind;
    if (target >= puppet_.ikTargets.size()) return;
    const std::uint32_t handle = puppet_.ikTargets[target].bone;
    if (!IsBone(handle) || !IsHandle(handle) || !std::cmp_equal(targetsOf_[handle].first, target)) return;
    for (const WPPuppet::BoneLink& read : puppet_.boneLinks) {
      if (!Work()) return;
      if (read.bone != handle || !IsSound(read)) continue;
      const Plan::TargetLink link{target, read.sourceBone, SlotOf(read), KindOf(read)};
      if (link.kind == Whole || link.kind == Position)
        chain.targetLinks.push_back(link);
      else
        AddForLinksEndingAt(handle, link, chain);
    }
  }

  void AddForLinksEndingAt(std::uint32_t end, const Plan::TargetLink& link, Plan::Chain& chain) {
    for (std::uint32_t s = 0; s < chain.segments.size(); ++s)
      for (std::uint32_t l = 0; l < chain.segments[s].links.size() && Work(); ++l) {
        if (chain.segments[s].links[l].bone != end) continue;
        if (link.kind == Plan::TargetLink::Kind::Grounding)
          chain.groundingLinks.push_back({static_cast<std::uint32_t>(chain.targetLinks.size()), s, l});
        chain.targetLinks.push_back(link);
      }
  }

  // Targets, bone links and links multiply, so that a small file could ask for billions of target links.
  bool Work() { return workLeft_ != 0 && --workLeft_ != 0; }

  void AddChain(const WPPuppet::IkChain& read) {
    if (!IsBone(read.bone)) return;
    Plan::Chain chain{.root = read.bone};
    for (const WPPuppet::IkChainSegment& segment : read.segments) AddSegment(segment, chain);
    if (chain.segments.empty()) return;
    for (const std::uint32_t target : read.targets) AddTargetLinks(target, chain);
    plan_.chainOfBone[read.bone] = static_cast<std::int32_t>(plan_.chains.size());
    plan_.chains.push_back(std::move(chain));
  }

  const WPPuppet& puppet_;
  Plan plan_;
  std::vector<std::int32_t> slotOfId_;
  std::vector<std::size_t> lastChainOf_;  // of each bone, counted from 1
  std::vector<TargetsOfBone> targetsOf_;
  std::size_t workLeft_ = 1 << 20;
};

}  // namespace

std::shared_ptr<const PuppetIkPlan> PreparePuppetIk(const WPPuppet& puppet) {
  Plan plan = Planner(puppet).Run();
  if (plan.chains.empty() && plan.boneLinks.empty()) return nullptr;
  return std::make_shared<const Plan>(std::move(plan));
}

}  // namespace zadaradud
