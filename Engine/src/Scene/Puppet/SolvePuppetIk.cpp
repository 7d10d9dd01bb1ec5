// Reaches backwards and forwards: the joints are laid out from the targets to the base, and from the base outwards
// again, until the ends are there.
#include <algorithm>
#include <optional>
#include <ranges>

#include "Scene/Puppet/IkRope.h"
#include "Scene/Puppet/PuppetIkState.h"
#include "Scene/Puppet/WPPuppet.h"

namespace zadaradud {
namespace {

using Plan = PuppetIkPlan;
using Link = Plan::Link;

bool IsRope(const Link& link) { return (link.flags & Link::Rope) != 0; }

class ChainSolver {
 public:
  ChainSolver(const WPPuppet& puppet, PuppetIkState& state, const Plan::Chain& chain, std::span<Matrix4f> transforms)
      : puppet_(puppet), state_(state), plan_(*state.plan), chain_(chain), transforms_(transforms) {}

  void Solve() {
    constexpr int kMostRounds = 10;
    DrawTargets();
    const Vector3d root = At(chain_.root);
    SwingRopes();
    for (int round = 0; round < kMostRounds; ++round) {
      for (const Plan::Segment& segment : chain_.segments | std::views::reverse) ReachBackwards(segment);
      if (round == 0)
        for (const Plan::GroundingLink& grounding : chain_.groundingLinks) KeepKneesOffGround(grounding);
      if (ReachForwards(root)) break;
    }
    for (const Plan::Segment& segment : chain_.segments) Orient(segment);
  }

 private:
  Vector3d At(std::uint32_t bone) const { return PositionOf(transforms_[bone]); }
  void Put(std::uint32_t bone, const Vector3d& place) { SetPosition(transforms_[bone], place); }
  double Rest(std::uint32_t bone) const { return plan_.restLengths[bone]; }
  const Link& LinkOf(const Plan::GroundingLink& of) const { return chain_.segments[of.segment].links[of.link]; }
  IkRope Rope(const Link& link) const { return {puppet_, state_, link, transforms_}; }

  void DrawTargets() {
    using enum Plan::TargetLink::Kind;
    auto grounding = chain_.groundingLinks.begin();
    for (const Plan::TargetLink& link : chain_.targetLinks) {
      const Link* const leg = link.kind == Grounding ? &LinkOf(*grounding++) : nullptr;
      const float weight = state_.weights[link.slot];
      if (!std::isfinite(weight)) continue;
      Matrix4f& target = state_.targets[link.target];
      const Matrix4f& source = transforms_[link.source];
      if (link.kind == Whole || link.kind == Position)
        BlendLink(target, source, weight, link.kind == Position);
      else if (std::isnormal(SquaredNorm(AxisOf(source, 0))))
        BlendLink(target, OnAxis(target, source, leg), weight, false);
    }
  }

  // The target, moved onto the source's x axis; with a leg, no further along it than that reaches.
  Matrix4f OnAxis(Matrix4f target, Matrix4f source, const Link* leg) const {
    const Vector3d origin = PositionOf(source), axis = Normalized(AxisOf(source, 0));
    const double along = Dot(PositionOf(target) - origin, axis);
    const double spare = leg ? leg->length - Norm(origin - At(leg->path.front())) : 0;
    if (leg && spare > 0 && along >= 0) {
      SetPosition(source, origin + axis * std::min(along, spare));
      return source;
    }
    SetPosition(target, leg ? origin : origin + axis * along);
    return target;
  }

  void SwingRopes() {
    for (const Plan::Segment& segment : chain_.segments) {
      bool swung = false;
      for (const Link& link : segment.links | std::views::filter(IsRope)) {
        Rope(link).Swing();
        swung = state_.inverseValid;
      }
      if (swung) state_.seeded[segment.bone] = true;
    }
  }

  // Each link would have the segment's bone somewhere else: it goes to their middle.
  void ReachBackwards(const Plan::Segment& segment) {
    Vector3d sum;
    int count = 0;
    for (const Link& link : segment.links | std::views::reverse) {
      if (IsRope(link)) {
        Rope(link).ConstrainRope(false);
        continue;
      }
      ReachBackwards(link);
      sum += At(segment.bone);
      ++count;
    }
    if (count > 0) Put(segment.bone, sum * (1.0 / count));
  }

  void ReachBackwards(const Link& link) {
    const Vector3d base = At(link.path.front());
    Vector3d goal = link.target >= 0 ? PositionOf(state_.targets[link.target]) : At(link.bone);
    const Vector3d outwards = DirectionOr(goal - base);
    const double reach = std::max(Norm(goal - base), link.minReach);
    if (Norm(goal - base) < link.minReach) goal = base + outwards * link.minReach;

    Vector3d pole = link.pole >= 0 ? PositionOf(state_.targets[link.pole]) - goal : Vector3d{};
    pole -= outwards * Dot(pole, outwards);
    const Vector3d normal = DirectionOr(Cross(outwards, pole));
    const bool bends = reach < link.length || (link.flags & Link::AlwaysBends) != 0;

    Put(link.bone, goal);
    double placed = 0;
    for (std::size_t i = link.path.size() - 1; i > 0; --i) {
      const std::uint32_t child = link.path[i], parent = link.path[i - 1];
      Vector3d back = -outwards;
      if (bends) {
        back = At(parent) - At(child);
        if (i > 1) back = -LimitDirection(parent, -back);
        if (i + 1 == link.path.size() || link.length / 2 > placed + Rest(child)) {
          if (SquaredNorm(pole) > 0.01) back -= normal * Dot(back, normal);
          // No mirror image: the pole's length throws the joint far to its side, and puppets are made for that.
          if (const double side = Dot(back, pole); side < 0) back -= pole * (2 * side);
        }
      }
      Put(parent, At(child) + DirectionOr(back, -outwards) * Rest(child));
      placed += Rest(child);
    }
  }

  // Joints that bend along the x axis of the bone that grounds the leg are mirrored to the other side.
  void KeepKneesOffGround(const Plan::GroundingLink& grounding) {
    constexpr int kMostSteps = 32;
    const Matrix4f& ground = transforms_[chain_.targetLinks[grounding.targetLink].source];
    const std::vector<std::uint32_t>& path = LinkOf(grounding).path;
    if (!(Norm(AxisOf(ground, 0)) > 0) || path.size() < 3) return;
    const Vector3d axis = Normalized(AxisOf(ground, 0));
    const double distance = Norm(PositionOf(ground) - At(path.front()));
    double left = distance;
    for (std::size_t i = 1, step = 0; step < kMostSteps && (left -= Rest(path[i])) >= 0; ++i, ++step) {
      const Vector3d before = At(path[i - 1]), span = At(path[i + 1]) - before;
      const Vector3d across = Cross(span, Cross(axis, span));
      const double depth = Dot(At(path[i]) - before, Normalized(across));
      if (SquaredNorm(across) >= 0.01f && depth > 0x1p-23) {
        Put(path[i], At(path[i]) - Normalized(across) * (2 * depth));
        i = 1;  // so the second joint is looked at next, and the first not again
        left = distance;
      }
      if (i + 2 >= path.size()) break;
    }
  }

  // True when every end is at its target.
  bool ReachForwards(const Vector3d& root) {
    bool there = true;
    for (const Plan::Segment& segment : chain_.segments)
      for (const Link& link : segment.links) {
        if (IsRope(link)) {
          Rope(link).ConstrainRope(true);
          continue;
        }
        if (segment.bone == chain_.root && puppet_.bones[chain_.root].parent >= 0) Put(chain_.root, root);
        for (std::size_t i = 1; i < link.path.size(); ++i) {
          const std::uint32_t parent = link.path[i - 1], child = link.path[i];
          const Vector3d direction = DirectionOr(At(child) - At(parent));
          Put(child, At(parent) + (i > 1 ? LimitDirection(parent, direction) : direction) * Rest(child));
        }
        there &= link.target < 0 || SquaredNorm(At(link.bone) - PositionOf(state_.targets[link.target])) <= 0.1;
      }
    return there;
  }

  // The direction from a joint to the next, within the angles that the joint allows in the picture's plane.
  Vector3d LimitDirection(std::uint32_t joint, const Vector3d& direction) const {
    const WPPuppet::Bone& bone = puppet_.bones[joint];
    const BoneSimulation& limits = bone.simulation;
    if (!limits.Has(BoneSimulation::IkAngleLimits) || bone.parent < 0) return direction;
    const double flat = std::hypot(direction.x(), direction.y());
    if (!(flat > 1e-12)) return direction;
    const Matrix3d straightOn = RotationOf(Rotation({1, 0, 0}, At(joint) - At(bone.parent)));
    const Vector3d seen = Transposed(straightOn) * Vector3d{direction.x() / flat, direction.y() / flat, 0};
    const double angle = std::atan2(seen.y(), seen.x());
    double turn = angle < limits.ikAngleMin ? limits.ikAngleMin - angle : 0;
    if (angle > limits.ikAngleMax && (turn == 0 || angle - limits.ikAngleMax < turn)) turn = limits.ikAngleMax - angle;
    if (turn == 0) return direction;
    const Vector3d allowed = straightOn * (MatrixOf(Vector3d{0, 0, turn}) * seen);
    return {flat * allowed.x(), flat * allowed.y(), direction.z()};
  }

  // How the link's step from the given bone of its path is turned out of its rest.
  Quat TurnOfStep(const Link& link, std::size_t step) const {
    return Rotation(link.restDirections[step], At(link.path[step + 1]) - At(link.path[step]));
  }
  void TurnFromRest(std::uint32_t bone, const Quat& turn) {
    SetLinear(transforms_[bone], RotationOf(turn) * Linear(Widened(plan_.restTransforms[bone])));
  }

  // A bone at which several links begin is turned by their average.
  void Orient(const Plan::Segment& segment) {
    Quat average;
    int count = 0;
    for (const Link& link : segment.links) {
      average = ++count == 1 ? TurnOfStep(link, 0) : Slerp(average, TurnOfStep(link, 0), 1.0 / count);
      for (std::size_t step = 1; step + 1 < link.path.size(); ++step)
        TurnFromRest(link.path[step], TurnOfStep(link, step));
      if (link.target >= 0) OrientEnd(link);
    }
    TurnFromRest(segment.bone, average);
  }

  void OrientEnd(const Link& link) {
    const BoneSimulation& settings = puppet_.bones[link.bone].simulation;
    Matrix4f& end = transforms_[link.bone];
    if (settings.Has(BoneSimulation::IkFreeEnd)) {
      if (link.path.size() > 2) SetLinear(end, Linear(Widened(transforms_[link.path[link.path.size() - 2]])));
      return;
    }
    const Matrix4f& target = state_.targets[link.target];
    const Vector3d away = PositionOf(target) - PositionOf(end);
    Matrix3d axes = UnitColumns(target);
    if (settings.Has(BoneSimulation::IkAims) && Norm(away) > 1) {
      const double share = std::min((Norm(away) - 1) / std::max(settings.ikAimDistance, 1.0f), 1.0);
      axes = RotationOf(Slerp(QuatFromRotation(axes), Rotation({1, 0, 0}, away), share));
    }
    SetLinear(end, axes);
  }

  const WPPuppet& puppet_;
  PuppetIkState& state_;
  const Plan& plan_;
  const Plan::Chain& chain_;
  const std::span<Matrix4f> transforms_;
};

}  // namespace

void SolvePuppetIk(const WPPuppet& puppet, PuppetIkState& state, std::size_t chain, std::span<Matrix4f> transforms) {
  ChainSolver(puppet, state, state.plan->chains[chain], transforms).Solve();
}

}  // namespace zadaradud
