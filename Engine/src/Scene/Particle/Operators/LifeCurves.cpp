#include "Scene/Particle/Operators/LifeCurves.h"

#include <cmath>
#include <span>
#include <utility>

namespace zadaradud::particle_op {
namespace {

using namespace particle_maths;

// One number of four particles, which also spares the branches that particles of all ages would mislead.
// Like movement, curves work in floats: converting would cost more than the work.
using Four = float __attribute__((vector_size(16)));

// As Particle::LifeFraction.
template <std::size_t N>
Four LifeFractions(std::span<Particle, N> p) {
  const auto seconds = [&p](std::size_t i) { return static_cast<float>(p[i % N].lifetime); };
  const Four left = Four{seconds(0), seconds(1), seconds(2), seconds(3)} /
                    Four{p[0].initLifetime, p[1 % N].initLifetime, p[2 % N].initLifetime, p[3 % N].initLifetime};
  return 1 - (left > 0 ? left : 0);
}

// How far a change has come. One without a length happens at once.
class Progress {
 public:
  Progress() = default;
  explicit Progress(const Between<double>& time)
      : start_(static_cast<float>(time.min)),
        perLife_(time.max > time.min ? static_cast<float>(1 / (time.max - time.min)) : HUGE_VALF) {}

  Four operator()(Four life) const {
    const Four share = (life - start_) * perLife_, begun = share > 0 ? share : 0;
    return begun > 1 ? 1 : begun;
  }

 private:
  float start_ = 0, perLife_ = 0;
};

// The curves as they are in this step. One that is not there is never asked.

struct FadeNow {
  explicit FadeNow(const std::optional<AlphaFade>& curve) {
    if (!curve) return;
    in = curve->fadeInTime;
    out = curve->fadeOutTime;
    rise = 1 / in;
    fall = 1 / (1 - out);
  }
  Four operator()(Four life) const { return (life < in ? life * rise : 1) * (life > out ? (1 - life) * fall : 1); }

  float in = 0, out = 0, rise = 0, fall = 0;
};

struct NumberNow {
  explicit NumberNow(const std::optional<NumberChange>& curve) {
    if (!curve) return;
    progress = Progress(curve->time);
    start = static_cast<float>(curve->value.min * curve->factor());
    change = static_cast<float>((curve->value.max - curve->value.min) * curve->factor());
  }
  Four operator()(Four life) const { return start + change * progress(life); }

  Progress progress;
  float start = 0, change = 0;
};

struct ColourNow {
  explicit ColourNow(const std::optional<ColourChange>& curve) {
    if (!curve) return;
    progress = Progress(curve->time);
    Between<Vector3d> ends = curve->colour;
    if (const auto shift = curve->tint.Shifted())
      ends = {OverrideTint::Moved(ends.min, shift->delta), OverrideTint::Moved(ends.max, shift->delta)};
    const Vector3f from = Narrow(ends.min), by = Narrow(ends.max - ends.min);
    start = Four{from[0], from[1], from[2], 1};
    change = Four{by[0], by[1], by[2], 0};
  }

  Progress progress;
  Four start{}, change{};  // red, green, blue, and an alpha that stays: a particle has them side by side
};

template <std::size_t N>
void Multiply(std::span<Particle, N> particles, float Particle::*field, Four factors) {
  for (std::size_t i = 0; i < N; ++i) particles[i].*field *= factors[i];
}

template <std::size_t N>
void Multiply(std::span<Particle, N> particles, const ColourNow& colour, Four life) {
  const Four share = colour.progress(life);
  for (std::size_t i = 0; i < N; ++i) {
    Particle& p = particles[i];
    const Four look = Four{p.color[0], p.color[1], p.color[2], p.alpha} * (colour.start + colour.change * share[i]);
    p.color = {look[0], look[1], look[2]};
    p.alpha = look[3];
  }
}

// A fade comes before a change of alpha: the other order would round differently.
bool Join(LifeCurves& curves, const LifeCurves& next) {
  if ((next.fade && (curves.fade || curves.alpha)) || (next.alpha && curves.alpha) || (next.size && curves.size) ||
      (next.colour && curves.colour))
    return false;
  if (next.fade) curves.fade = next.fade;
  if (next.alpha) curves.alpha = next.alpha;
  if (next.size) curves.size = next.size;
  if (next.colour) curves.colour = next.colour;
  return true;
}

}  // namespace

void LifeCurves::operator()(const ParticleInfo& info) const {
  const FadeNow fadeNow(fade);
  const NumberNow alphaNow(alpha), sizeNow(size);
  const ColourNow colourNow(colour);
  const auto apply = [&](auto particles) {
    const Four life = LifeFractions(particles);
    if (colour) Multiply(particles, colourNow, life);
    if (fade) Multiply(particles, &Particle::alpha, fadeNow(life));
    if (alpha) Multiply(particles, &Particle::alpha, alphaNow(life));
    if (size) Multiply(particles, &Particle::size, sizeNow(life));
  };
  std::span<Particle> rest = info.particles;
  for (; rest.size() >= 4; rest = rest.subspan(4)) apply(rest.first<4>());
  for (; !rest.empty(); rest = rest.subspan(1)) apply(rest.first<1>());
}

void AppendOperator(std::vector<ParticleOperatorOp>& operators, ParticleOperatorOp op) {
  LifeCurves* const last = operators.empty() ? nullptr : operators.back().target<LifeCurves>();
  const LifeCurves* const next = op.target<LifeCurves>();
  if (!last || !next || !Join(*last, *next)) operators.push_back(std::move(op));
}

}  // namespace zadaradud::particle_op
