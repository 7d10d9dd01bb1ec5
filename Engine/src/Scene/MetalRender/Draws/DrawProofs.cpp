#include "Scene/MetalRender/Draws/DrawProofs.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "Scene/MetalRender/Draws/BlendState.h"
#include "Scene/MetalRender/Passes/ScenePassDescription.h"

namespace zadaradud::metal {
namespace {

using Indices = std::array<std::uint32_t, 6>;

// Blending multiplies the old pixel by 0, which leaves something of one that is not a finite number.
bool HoldsOnlyFiniteValues(gpu::Format format) {
  using enum gpu::Format;
  constexpr std::array kFormats{R8, R16, RG8, RG16, RGBA8, RGBA8_sRGB, BGRA8, BGRA8_sRGB, RGB10A2, BGR10A2, RGBA16};
  return std::ranges::find(kFormats, format) != kFormats.end();
}

bool WritesAllThatItCovers(const ScenePassDescription& pass) {
  const auto& view = pass.viewport;
  return !pass.depthOnly && !pass.depthTest && !pass.depthWrite && !pass.writesSceneDepth && pass.writesAlpha &&
         pass.cullMode == gpu::Cull::None && view.x == 0 && view.y == 0 && view.width == 1 && view.height == 1;
}

std::optional<Indices> TwoTriangles(const SceneMesh::Submesh& submesh) {
  if (submesh.indexArrays.empty()) {
    if (submesh.vertexArrays.front().VertexCount() != 4) return std::nullopt;
    return Indices{0, 1, 2, 1, 2, 3};
  }
  const SceneIndexArray& array = submesh.indexArrays.front();
  const auto& ranges = submesh.drawRanges;
  const bool allDrawn =
      ranges.empty() || (ranges.size() == 1 && ranges[0].firstIndex == 0 && ranges[0].indexCount == 6);
  if (array.DrawIndexCount() != 6 || !allDrawn) return std::nullopt;

  Indices indices{};
  if (array.Width() == SceneIndexWidth::Bits32) {
    std::memcpy(indices.data(), array.Data().data(), sizeof indices);
  } else {
    std::array<std::uint16_t, 6> narrow{};
    std::memcpy(narrow.data(), array.Data().data(), sizeof narrow);
    std::ranges::copy(narrow, indices.begin());
  }
  return indices;
}

std::optional<Vector3f> PositionOf(const SceneMesh::Submesh& submesh, const std::string& input, std::uint32_t vertex) {
  for (const SceneVertexArray& array : submesh.vertexArrays) {
    const auto offsets = array.GetAttrOffsetMap();
    const auto attribute = offsets.find(input);
    if (attribute == offsets.end()) continue;
    const std::size_t first = attribute->second.offset / sizeof(float) + std::size_t{vertex} * array.Stride();
    if (array.Stride() == 0 || first + 3 > array.Size()) return std::nullopt;
    const float* const position = array.Data().data() + first;
    return Vector3f{position[0], position[1], position[2]};
  }
  return std::nullopt;
}

std::optional<MetalQuad> QuadOf(const SceneMesh::Submesh& submesh, const std::string& input) {
  const std::optional<Indices> indices = TwoTriangles(submesh);
  if (!indices) return std::nullopt;
  MetalQuad quad;
  std::vector<std::uint32_t> corners;
  for (std::size_t i = 0; i < indices->size(); ++i) {
    const auto known = std::ranges::find(corners, (*indices)[i]);
    quad.indices[i] = static_cast<std::uint8_t>(known - corners.begin());
    if (known == corners.end()) corners.push_back((*indices)[i]);
  }
  if (corners.size() != 4) return std::nullopt;
  for (std::size_t i = 0; i < 4; ++i) {
    const std::optional<Vector3f> position = PositionOf(submesh, input, corners[i]);
    if (!position) return std::nullopt;
    quad.positions[i] = *position;
  }
  return quad;
}

bool TakesThreeFloats(const MetalShaderReflection& reflection, const std::string& input) {
  const auto found = std::ranges::find(reflection.vertexInputs, input, &MetalVertexInput::name);
  return found != reflection.vertexInputs.end() &&
         (found->format == "r32g32b32_sfloat" || found->format == "r32g32b32a32_sfloat");
}

// Where these numbers of a member begin that is no array, when the block has them.
std::optional<std::uint32_t> OffsetOf(const MetalShaderReflection& reflection, const MetalUniformMember* member,
                                      std::uint32_t first, std::uint32_t count) {
  if (!member || member->arrayCount != 0 || member->elementCount < std::uint64_t{first} + count) return std::nullopt;
  const std::uint64_t end = member->offset + (std::uint64_t{first} + count) * sizeof(float);
  if (end > reflection.uniformBlocks.front().size) return std::nullopt;
  return member->offset + first * static_cast<std::uint32_t>(sizeof(float));
}

}  // namespace

std::optional<PlacedQuad> PlacedQuad::Prepare(const MetalShaderReflection& reflection,
                                              const SceneMesh::Submesh& submesh) {
  if (!reflection.vertexPosition) return std::nullopt;
  const auto& [input, matrix] = *reflection.vertexPosition;
  if (!TakesThreeFloats(reflection, input)) return std::nullopt;

  PlacedQuad placed;
  if (!matrix.empty()) {
    const MetalUniformMember* const member = reflection.member(matrix);
    placed.matrixOffset_ = OffsetOf(reflection, member, 0, 16);
    if (!placed.matrixOffset_ || member->size < 64) return std::nullopt;
  }
  const std::optional<MetalQuad> quad = QuadOf(submesh, input);
  if (!quad) return std::nullopt;
  placed.quad_ = *quad;
  return placed;
}

std::optional<Matrix4f> PlacedQuad::transform(std::span<const std::byte> uniforms) const {
  Matrix4f transform = Matrix4f::Identity();
  if (!matrixOffset_) return transform;
  if (*matrixOffset_ + sizeof transform > uniforms.size()) return std::nullopt;
  std::memcpy(&transform, uniforms.data() + *matrixOffset_, sizeof transform);
  return transform;
}

bool PlacedQuad::misses(std::span<const std::byte> uniforms) const {
  const std::optional<Matrix4f> matrix = transform(uniforms);
  return matrix && QuadMissesViewport(quad_, *matrix);
}

std::optional<OverwriteProof> OverwriteProof::Prepare(const ScenePassDescription& pass,
                                                      const MetalShaderReflection& reflection, const PlacedQuad& quad) {
  const MetalBlendState blend = ToMetalBlendState(pass.blendMode, pass.alphaBlendRule);
  if (!reflection.fragmentAlwaysWrites || !WritesAllThatItCovers(pass) || !BlendReplacesDestination(blend))
    return std::nullopt;
  OverwriteProof proof;
  proof.quad_ = quad;
  proof.blendingEnabled_ = blend.on;
  return proof;
}

bool OverwriteProof::holds(const gpu::TextureDesc& target, std::span<const std::byte> uniforms) {
  if (target.samples != 1 || (blendingEnabled_ && !HoldsOnlyFiniteValues(target.format))) return false;
  const std::optional<Matrix4f> transform = quad_.transform(uniforms);
  if (!transform) return false;
  Answer now{target.width, target.height, std::bit_cast<std::array<std::uint32_t, 16>>(*transform)};
  if (last_ && last_->width == now.width && last_->height == now.height && last_->matrix == now.matrix)
    return last_->covers;
  now.covers = QuadCoversViewport(quad_.quad(), *transform, now.width, now.height);
  last_ = now;
  return now.covers;
}

std::optional<NoopProof> NoopProof::Prepare(const ScenePassDescription& pass, const MetalShaderReflection& reflection) {
  if (pass.depthOnly || pass.depthWrite || pass.writesSceneDepth || pass.sampleCount != 1) return std::nullopt;
  if (!BlendKeepsDestinationAtZeroAlpha(ToMetalBlendState(pass.blendMode, pass.alphaBlendRule))) return std::nullopt;
  if (reflection.uniformBlocks.size() > 1) return std::nullopt;

  NoopProof proof;
  for (std::size_t channel = 0; channel < 4; ++channel) {
    const auto& factors = reflection.fragmentColour[channel];
    if (!factors || factors->empty()) return std::nullopt;
    for (const MetalColourFactor& factor : *factors) {
      Factor& kept = proof.channelFactors_[channel].emplace_back();
      kept.constant = std::bit_cast<float>(factor.constantBits);
      if (factor.uniform.empty()) continue;
      kept.offset = OffsetOf(reflection, reflection.member(factor.uniform), factor.component, 1);
      if (!kept.offset) return std::nullopt;
    }
  }
  return proof;
}

bool NoopProof::holds(const gpu::TextureDesc& target, std::span<const std::byte> uniforms) const {
  if (target.samples != 1 || (target.format != gpu::Format::RGBA8 && target.format != gpu::Format::BGRA8)) return false;
  bool transparent = false;
  for (std::size_t channel = 0; channel < 4; ++channel) {
    // No product may get near infinity on its way, in whatever order it is made: that times 0 is not 0.
    double largest = 1;
    for (const Factor& factor : channelFactors_[channel]) {
      float value = factor.constant;
      if (factor.offset) {
        if (*factor.offset + sizeof value > uniforms.size()) return false;
        std::memcpy(&value, uniforms.data() + *factor.offset, sizeof value);
      }
      if (!std::isfinite(value)) return false;
      largest *= std::max(std::abs(value), 1.0f);
      transparent = transparent || (channel == 3 && value == 0);
    }
    if (!(largest < 1e30)) return false;
  }
  return transparent;
}

}  // namespace zadaradud::metal
