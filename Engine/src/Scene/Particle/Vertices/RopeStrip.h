#pragma once

#include <cstddef>
#include <optional>
#include <span>

#include "Scene/Particle/Vertices/ParticleMesh.h"
#include "Utils/Linalg.h"

namespace zadaradud {

// A point that a rope runs through.
struct RopeStation {
  Vector4d place;  // the fourth number is one along the picture, where it lies there by itself
  Vector4d colour;
  double halfWidth = 0;
};

// Between the places of two stations.
double SquaredDistance(const Vector4d& a, const Vector4d& b);

// A picture that lies evenly from station to station.
struct RopeTexture {
  double length = 0, offset = 0;  // in pieces
};

// Writes smooth strips through stations, one after the other, until the vertices are used up; it counts on from there.
class RopeStrip {
 public:
  RopeStrip(const ParticleLayout& layout, std::span<float> vertices) : layout_(layout), free_(vertices) {}

  // Without a texture, the stations tell how the picture lies. In the thin layout a `tapered` strip's vertices each get
  // the width and the alpha of their own place.
  void Write(std::span<const RopeStation> stations, const std::optional<RopeTexture>& texture, bool tapered);

  std::uint32_t PiecesPerGap() const { return layout_.PiecesPerGap(); }
  std::size_t Needed() const { return needed_; }  // pieces

 private:
  struct Piece;

  void WritePiece(const Piece& piece, bool tapered);

  ParticleLayout layout_;
  std::span<float> free_;
  std::size_t needed_ = 0;
};

}  // namespace zadaradud
