#include "Scene/Puppet/IkRope.h"

#include <algorithm>

#include "Scene/Puppet/SceneForceState.h"
#include "Scene/Puppet/WPPuppet.h"

namespace zadaradud {

using enum BoneSimulation::Flag;

IkRope::IkRope(const WPPuppet& puppet, PuppetIkState& state, const PuppetIkPlan::Link& link,
               std::span<Matrix4f> transforms)
    : state_(state),
      link_(link),
      transforms_(transforms),
      end_(puppet.bones[link.bone].simulation),
      lastPoint_(link.path.size() - (end_.Has(IkFreeEnd) ? 1 : 2)) {}

void IkRope::Swing() {
  if (!state_.inverseValid) return;
  const std::uint32_t base = link_.path.front();
  Place(base, PositionOf(transforms_[base]));
  if (!end_.Has(IkFreeEnd)) TieEnd(PositionOf(transforms_[base]));
  for (std::size_t i = 1; i <= lastPoint_; ++i) {
    const std::uint32_t bone = link_.path[i];
    if (!state_.seeded[base]) {
      Place(bone, PositionOf(transforms_[bone]));
      state_.previousPositions[bone] = state_.positions[bone];
    }
    if (state_.stepped) Fly(bone);
    SetPosition(transforms_[bone], ModelPoint(bone));
  }
}

void IkRope::TieEnd(const Vector3d& base) {
  Vector3d goal = PositionOf(link_.target >= 0 ? state_.targets[link_.target] : transforms_[link_.bone]);
  if (!end_.Has(IkStretches) && link_.length > 0 && link_.length < Norm(goal - base))
    goal = base + DirectionOr(goal - base) * link_.length;
  Place(link_.bone, goal);
}

// A point goes as far as it went in the frame before, and a little further with the forces.
void IkRope::Fly(std::uint32_t bone) {
  const Vector3d here = state_.positions[bone], way = here - state_.previousPositions[bone];
  const double squaredStep = state_.dt * state_.dt;
  Vector3d next = here + way;
  if (squaredStep > 0x1p-23 && end_.translationDamping > 0.01f && SquaredNorm(way) > 1e-4)
    next -= way * end_.translationDamping;
  if (const SceneForceState* const forces = state_.sceneForces.get()) {
    const Vector3f weight = end_.Has(Gravity) ? forces->Gravity() * end_.mass : Vector3f{};
    const Vector3f wind = forces->WindAt(static_cast<float>(next.x()), static_cast<float>(state_.time));
    next += (weight + wind).Cast<double>() * squaredStep;
  }
  if (!AllFinite(next)) return;
  state_.previousPositions[bone] = here;
  state_.positions[bone] = next;
}

void IkRope::ConstrainRope(bool forward) {
  if (!state_.inverseValid) return;
  const std::vector<std::uint32_t>& path = link_.path;
  double stretch = 1;
  if (end_.Has(IkStretches) && link_.length > 0)
    stretch = std::max(1.0, Norm(ModelPoint(path.back()) - ModelPoint(path.front())) / link_.length);

  for (std::size_t i = 1; i <= lastPoint_; ++i) {
    const std::size_t outer = forward ? i : path.size() - i;
    const Vector3d a = ModelPoint(path[outer - 1]), b = ModelPoint(path[outer]);
    const double distance = Norm(b - a), missing = state_.plan->restLengths[path[outer]] * stretch - distance;
    if (std::abs(missing) <= 0.001) continue;
    const Vector3d push = (distance > 0.01 ? (b - a) * (1 / distance) : Vector3d{0.707, 0.707, 0}) * missing;
    // The base never gives way, or a dangling rope would come off its bone. Nor does the end, where a pass starts.
    const double outerShare = outer == 1 ? 1 : i == 1 ? 0 : 0.5;
    Place(path[outer - 1], a - push * (1 - outerShare));
    Place(path[outer], b + push * outerShare);
  }
}

void IkRope::Place(std::uint32_t bone, const Vector3d& modelPoint) {
  if (const Vector3d point = Transformed(state_.world, modelPoint); AllFinite(point)) state_.positions[bone] = point;
  SetPosition(transforms_[bone], modelPoint);
}

}  // namespace zadaradud
