// What can be known about a draw without running it. Each proof is prepared with the draw, and checked against the
// uniforms of every frame, which costs next to nothing. Each is absent for many draws, and says no when in doubt.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "Platform/Gpu/Types.h"
#include "Scene/MetalRender/Draws/QuadCoverage.h"
#include "Scene/MetalRender/Draws/ShaderReflection.h"
#include "Scene/SceneMesh.h"

namespace zadaradud::metal {

struct ScenePassDescription;

// The quad that a draw shows, and where a frame's uniforms put it.
class PlacedQuad {
 public:
  // For a submesh that never changes.
  static std::optional<PlacedQuad> Prepare(const MetalShaderReflection& reflection, const SceneMesh::Submesh& submesh);

  // To clip space. `uniforms` is the draw's block; none when that is too short.
  std::optional<Matrix4f> transform(std::span<const std::byte> uniforms) const;
  // It lies beside the picture.
  bool misses(std::span<const std::byte> uniforms) const;

  const MetalQuad& quad() const { return quad_; }

 private:
  MetalQuad quad_;
  std::optional<std::uint32_t> matrixOffset_;  // none: the positions are in clip space
};

// A quad that replaces what it covers. Where it covers its whole target, nothing of the old picture is needed.
class OverwriteProof {
 public:
  static std::optional<OverwriteProof> Prepare(const ScenePassDescription& pass,
                                               const MetalShaderReflection& reflection, const PlacedQuad& quad);

  // `uniforms` is the draw's block.
  bool holds(const gpu::TextureDesc& target, std::span<const std::byte> uniforms);

 private:
  struct Answer {
    std::uint32_t width = 0, height = 0;
    std::array<std::uint32_t, 16> matrix{};  // its bits, so that it equals itself whatever it holds
    bool covers = false;
  };

  PlacedQuad quad_;
  bool blendingEnabled_ = false;
  std::optional<Answer> last_;
};

// A plain colour, blended over its target. While its opacity is 0, the draw leaves no trace.
class NoopProof {
 public:
  static std::optional<NoopProof> Prepare(const ScenePassDescription& pass, const MetalShaderReflection& reflection);

  bool holds(const gpu::TextureDesc& target, std::span<const std::byte> uniforms) const;

 private:
  struct Factor {
    std::optional<std::uint32_t> offset;  // in the uniforms; none for a constant
    float constant = 0;
  };
  std::array<std::vector<Factor>, 4> channelFactors_;
};

}  // namespace zadaradud::metal
