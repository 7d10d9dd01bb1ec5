#include "Runtime/Layers/StretchMesh.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "Scene/SceneMesh.h"

namespace zadaradud {

namespace {

// In floats from the start of a vertex; nothing when the vertex has no room for x and y there.
std::optional<std::size_t> PositionOffset(const SceneVertexArray& array) {
  const SceneVertexArray::AttributeOffsets offsets = array.GetAttrOffsetMap();
  const auto position = offsets.find("a_Position");
  if (position == offsets.end()) return std::nullopt;
  const std::size_t offset = position->second.offset / sizeof(float);
  return offset + 2 <= array.Stride() ? std::optional(offset) : std::nullopt;
}

// The quad that multiplies one of a puppet's masks with another fills its target, whatever the layer's size.
bool CoversItsTarget(const SceneMesh::Submesh& submesh) { return !submesh.target.empty() && !submesh.maskPass; }

struct Bounds {
  Vector2f min{std::numeric_limits<float>::infinity(), std::numeric_limits<float>::infinity()};
  Vector2f max = -min;

  void Add(float x, float y) {
    min = {std::min(min.x(), x), std::min(min.y(), y)};
    max = {std::max(max.x(), x), std::max(max.y(), y)};
  }
  bool Empty() const { return min.x() > max.x() || min.y() > max.y(); }
};

std::optional<Bounds> PositionBounds(const SceneMesh& mesh) {
  Bounds bounds;
  std::unordered_set<const float*> seen;
  for (const SceneMesh::Submesh& submesh : *mesh.submeshes) {
    if (CoversItsTarget(submesh)) continue;
    for (const SceneVertexArray& array : submesh.vertexArrays) {
      const std::optional<std::size_t> offset = PositionOffset(array);
      if (!offset) return std::nullopt;
      if (!seen.insert(array.Data().data()).second) continue;
      for (std::size_t i = 0; i < array.VertexCount(); ++i) {
        const float* const position = array.Data().data() + i * array.Stride() + *offset;
        bounds.Add(position[0], position[1]);
      }
    }
  }
  return bounds.Empty() ? std::nullopt : std::optional(bounds);
}

// Without vertices. Shaders may know an attribute by another name than its own.
SceneVertexArray WithLayoutOf(const SceneVertexArray& array) {
  SceneVertexArray empty(array.Attributes(), array.Capacity() / array.Stride());
  const SceneVertexArray::AttributeOffsets known = array.GetAttrOffsetMap();
  for (const auto& [name, attribute] : empty.GetAttrOffsetMap())
    for (const auto& [alias, other] : known)
      if (alias != name && other.offset == attribute.offset) empty.AddAlias(alias, name);
  return empty;
}

SceneVertexArray Stretch(const SceneVertexArray& array, const Vector2f& centre, const Vector2f& factor) {
  SceneVertexArray stretched = WithLayoutOf(array);
  std::ranges::copy(array.Data(), stretched.Storage().begin());
  stretched.SetUsed(array.Size());
  stretched.SetUsed(array.UploadSize());
  const std::size_t offset = *PositionOffset(array);
  for (std::size_t i = 0; i < array.VertexCount(); ++i)
    for (std::size_t axis = 0; axis < 2; ++axis) {
      float& value = stretched.Storage()[i * array.Stride() + offset + axis];
      value = std::fma(factor[axis], value - centre[axis], centre[axis]);
    }
  return stretched;
}

// Submeshes that draw parts of one array go on sharing it: a puppet has several for each of its masks.
template <class Array>
class Copies {
 public:
  Array Of(const Array& array, const auto& makeCopy) {
    if (array.Data().empty()) return array.Share();
    auto copy = copies_.find(array.Data().data());
    if (copy == copies_.end()) copy = copies_.emplace(array.Data().data(), makeCopy()).first;
    return copy->second.Share();
  }

 private:
  std::unordered_map<const void*, Array> copies_;
};

}  // namespace

std::shared_ptr<SceneMesh> StretchMesh(const SceneMesh& mesh, const Vector2f& factor) {
  const std::optional<Bounds> bounds = PositionBounds(mesh);
  if (!bounds) return nullptr;
  const Vector2f centre = (bounds->min + bounds->max) * 0.5f;

  auto stretched = std::make_shared<SceneMesh>(mesh.update);
  stretched->materials = mesh.materials;
  Copies<SceneVertexArray> vertices;
  Copies<SceneIndexArray> indices;
  for (const SceneMesh::Submesh& submesh : *mesh.submeshes) {
    SceneMesh::Submesh& copy = stretched->submeshes->emplace_back();
    copy.materialIndex = submesh.materialIndex;
    copy.target = submesh.target;
    copy.maskPass = submesh.maskPass;
    copy.vertexDynamic = submesh.vertexDynamic;
    copy.indexDynamic = submesh.indexDynamic;
    copy.drawRanges = submesh.drawRanges;
    for (const SceneVertexArray& array : submesh.vertexArrays) {
      const auto stretch = [&] { return Stretch(array, centre, factor); };
      copy.AddVertexArray(CoversItsTarget(submesh) ? array.Share() : vertices.Of(array, stretch));
    }
    for (const SceneIndexArray& array : submesh.indexArrays)
      copy.AddIndexArray(indices.Of(array, [&] { return array.Copy(); }));
  }
  if (mesh.update != MeshUpdate::Static) {
    // The renderer compares the revisions of what a node draws, so the count goes on.
    stretched->sharedRevision = std::make_shared<std::atomic<std::uint64_t>>(mesh.Revision());
    stretched->MarkChanged();
  }
  return stretched;
}

}  // namespace zadaradud
