#include "Scene/Particle/Vertices/RopeStrip.h"

#include <algorithm>
#include <array>

#include "Scene/Particle/ParticleMaths.h"

namespace zadaradud {
namespace {

using particle_maths::Mix;

double Smoothstep(double x) { return x * x * (3 - 2 * x); }

// The curve from one station to the next. It leaves each in the direction from the one before it to the one after it.
class Gap {
 public:
  Gap(std::span<const RopeStation> stations, std::size_t i) : from_(stations[i]), to_(stations[i + 1]) {
    const auto handle = [&](const Vector3d& tangent) {
      return (linalg::SquaredNorm(tangent) < 1e-24 ? to_.position - from_.position : tangent) * 0.15;
    };
    p1_ = from_.position + handle(to_.position - stations[i == 0 ? 0 : i - 1].position);
    p2_ = to_.position - handle(stations[std::min(i + 2, stations.size() - 1)].position - from_.position);
  }

  RopeStation At(double t) const {
    const double s = 1 - t;
    return {from_.position * (s * s * s) + p1_ * (3 * s * s * t) + p2_ * (3 * s * t * t) + to_.position * (t * t * t),
            Mix(from_.colour, to_.colour, t), Mix(from_.halfWidth, to_.halfWidth, t)};
  }
  Vector3d Slope(double t) const {
    const double s = 1 - t;
    return (p1_ - from_.position) * (3 * s * s) + (p2_ - p1_) * (6 * s * t) + (to_.position - p2_) * (3 * t * t);
  }

 private:
  const RopeStation &from_, &to_;
  Vector3d p1_, p2_;
};

Vector4f With(const Vector3d& v, double w) { return Vector4d{v[0], v[1], v[2], w}.Cast<float>(); }

}  // namespace

struct RopeStrip::Piece {
  RopeStation start, end;
  Vector3d before, after;  // the neighbours that would give the piece its curve
  double u, length;        // of the picture, in pieces
};

void RopeStrip::Write(std::span<const RopeStation> stations, const RopeTexture& texture, bool tapered) {
  const std::uint32_t pieces = PiecesPerGap();
  const double length = (texture.extent - 1) * pieces + 1;
  for (std::size_t i = 0; i + 1 < stations.size(); ++i) {
    if (!(linalg::SquaredNorm(stations[i + 1].position - stations[i].position) >= 1e-12)) continue;
    needed_ += pieces;
    const Gap gap(stations, i);
    for (std::uint32_t j = 0; j < pieces && !free_.empty(); ++j) {
      const double a = Smoothstep(double(j) / pieces), b = Smoothstep(double(j + 1) / pieces), reach = (b - a) / 0.45;
      const RopeStation start = gap.At(a), end = gap.At(b);
      WritePiece({start, end, end.position - gap.Slope(a) * reach, start.position + gap.Slope(b) * reach,
                  double(i * pieces + j) + texture.offset, length},
                 tapered);
    }
  }
}

void RopeStrip::WritePiece(const Piece& piece, bool tapered) {
  const std::size_t floats = layout_.FloatsPerVertex(), slot = floats / 4 - 2, count = layout_.VerticesPerPiece();
  std::array<Vector4f, 7> vertex{With(piece.start.position, piece.start.halfWidth),
                                 With(piece.end.position, piece.length), With(piece.before, piece.u),
                                 With(piece.after, piece.end.halfWidth), piece.end.colour.Cast<float>()};
  vertex[slot + 1] = piece.start.colour.Cast<float>();

  constexpr Vector4f kCorners[] = {{0, 1, 0, 0}, {1, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 0, 0}};
  float* out = free_.data();
  for (std::size_t k = 0; k < count; ++k) {
    vertex[slot] = layout_.geometry ? Vector4f{static_cast<float>(k), 0, 0, 0} : kCorners[k];
    if (tapered && !layout_.thick) {
      const double along = layout_.geometry ? Smoothstep(double(k / 2) / double(count / 2 - 1)) : kCorners[k][1];
      vertex[0][3] = static_cast<float>(Mix(piece.start.halfWidth, piece.end.halfWidth, along));
      vertex[slot + 1][3] = static_cast<float>(Mix(piece.start.colour[3], piece.end.colour[3], along));
    }
    for (std::size_t a = 0; a < floats / 4; ++a) out = std::copy_n(vertex[a].data, 4, out);
  }
  free_ = free_.subspan(count * floats);
}

}  // namespace zadaradud
