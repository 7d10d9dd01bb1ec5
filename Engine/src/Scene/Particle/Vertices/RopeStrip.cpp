#include "Scene/Particle/Vertices/RopeStrip.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Scene/Particle/ParticleMaths.h"

namespace zadaradud {
namespace {

using particle_maths::Mix;

double Smoothstep(double x) { return x * x * (3 - 2 * x); }

// The curve from one station to the next. It leaves each in the direction from the one before it to the one after it.
// The picture takes the same curve, or it would sway while the stations move along it.
class Gap {
 public:
  Gap(std::span<const RopeStation> stations, std::size_t i) : from_(stations[i]), to_(stations[i + 1]) {
    const auto handle = [&](const Vector4d& a, const Vector4d& b) {
      return (SquaredDistance(a, b) < 1e-24 ? to_.place - from_.place : b - a) * 0.15;
    };
    p1_ = from_.place + handle(stations[i == 0 ? 0 : i - 1].place, to_.place);
    p2_ = to_.place - handle(from_.place, stations[std::min(i + 2, stations.size() - 1)].place);
  }

  RopeStation At(double t) const {
    const double s = 1 - t;
    return {from_.place * (s * s * s) + p1_ * (3 * s * s * t) + p2_ * (3 * s * t * t) + to_.place * (t * t * t),
            Mix(from_.colour, to_.colour, t), Mix(from_.halfWidth, to_.halfWidth, t)};
  }
  Vector4d Slope(double t) const {
    const double s = 1 - t;
    return (p1_ - from_.place) * (3 * s * s) + (p2_ - p1_) * (6 * s * t) + (to_.place - p2_) * (3 * t * t);
  }

 private:
  const RopeStation &from_, &to_;
  Vector4d p1_, p2_;
};

// For a piece from one place along the picture to another.
RopeTexture TextureBetween(double from, double to) {
  const double share = to - from, length = 1 / (std::abs(share) < 1e-5 ? 1e-5 : share);
  return {length, from * length};
}

Vector4f With(const Vector4d& v, double w) { return Vector4d{v[0], v[1], v[2], w}.Cast<float>(); }

}  // namespace

double SquaredDistance(const Vector4d& a, const Vector4d& b) {
  const Vector4d way = b - a;
  return way[0] * way[0] + way[1] * way[1] + way[2] * way[2];
}

struct RopeStrip::Piece {
  RopeStation start, end;
  Vector4d before, after;  // the neighbours that would give the piece its curve
  RopeTexture texture;     // the offset is that of its start
};

void RopeStrip::Write(std::span<const RopeStation> stations, const std::optional<RopeTexture>& texture, bool tapered) {
  const std::uint32_t pieces = PiecesPerGap();
  for (std::size_t i = 0; i + 1 < stations.size(); ++i) {
    if (!(SquaredDistance(stations[i].place, stations[i + 1].place) >= 1e-12)) continue;
    needed_ += pieces;
    const Gap gap(stations, i);
    for (std::uint32_t j = 0; j < pieces && !free_.empty(); ++j) {
      const double a = Smoothstep(double(j) / pieces), b = Smoothstep(double(j + 1) / pieces), reach = (b - a) / 0.45;
      const RopeStation start = gap.At(a), end = gap.At(b);
      WritePiece({start, end, end.place - gap.Slope(a) * reach, start.place + gap.Slope(b) * reach,
                  texture ? RopeTexture{texture->length, double(i * pieces + j) + texture->offset}
                          : TextureBetween(start.place.w(), end.place.w())},
                 tapered);
    }
  }
}

void RopeStrip::WritePiece(const Piece& piece, bool tapered) {
  const std::size_t floats = layout_.FloatsPerVertex(), slot = floats / 4 - 2, count = layout_.VerticesPerPiece();
  std::array<Vector4f, 7> vertex{
      With(piece.start.place, piece.start.halfWidth), With(piece.end.place, piece.texture.length + 1),
      With(piece.before, piece.texture.offset), With(piece.after, piece.end.halfWidth), piece.end.colour.Cast<float>()};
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
