#pragma once

#include <cstddef>
#include <span>

#include "Scene/Particle/Vertices/ParticleMesh.h"
#include "Utils/Linalg.h"

namespace zadaradud {

// A point that a rope runs through.
struct RopeStation {
  Vector3d position;
  Vector4d colour;
  double halfWidth = 0;
};

struct RopeTexture {
  double extent = 0;  // the picture's length, in stations
  double offset = 0;  // in pieces
};

// Writes smooth strips through stations, one after the other, until the vertices are used up; it counts on from there.
class RopeStrip {
 public:
  RopeStrip(const ParticleLayout& layout, std::span<float> vertices) : layout_(layout), free_(vertices) {}

  // In the thin layout a `tapered` strip's vertices each get the width and the alpha of their own place.
  void Write(std::span<const RopeStation> stations, const RopeTexture& texture, bool tapered);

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
