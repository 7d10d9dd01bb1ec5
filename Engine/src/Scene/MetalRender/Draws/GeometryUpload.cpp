#include "Scene/MetalRender/Draws/GeometryUpload.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <limits>
#include <string_view>

#include "Scene/RenderGraph/StaticHash.h"
#include "Scene/SceneNode.h"
#include "Utils/EnvironmentSwitch.h"

namespace zadaradud::metal {
namespace {

// A shader may read a vertex as wider than it is, or read an attribute that the mesh lacks in its place: never more
// than four numbers behind the last vertex.
constexpr std::size_t kPadding = 16;

// Off, indexed meshes are uploaded whole instead of the parts that changed.
std::atomic<bool>& DynamicUploadDeltaSwitch() {
  static std::atomic<bool> on = SwitchedOnByEnvironment("ZORVANE_PARTICLE_UPLOAD_DELTA");
  return on;
}

std::size_t IndexBytes(SceneIndexWidth width) { return width == SceneIndexWidth::Bits32 ? 4 : 2; }

std::size_t DrawIndexBytes(const SceneIndexArray& indices) {
  return indices.DrawIndexCount() * IndexBytes(indices.Width());
}

bool SameAttributes(const SceneVertexArray& array, const DrawGeometry::VertexArrayShape& shape) {
  return array.Stride() * sizeof(float) == shape.stride &&
         std::ranges::equal(array.Attributes(), shape.attributes, [](const auto& a, const auto& b) {
           return a.type == b.type && a.padToVec4 == b.padToVec4 && a.name == b.name;
         });
}

bool MakeStatic(gpu::Device& device, std::size_t bytes, const void* data, PerFrameSlot<gpu::Buffer>& buffers) {
  const auto buffer = device.makeBuffer(bytes + kPadding);
  if (!buffer) return false;
  std::memcpy(buffer->contents(), data, bytes);
  buffers.fill(buffer);
  return true;
}

// Both or none: a draw must never meet a missing buffer.
bool MakeDynamic(gpu::Device& device, std::size_t capacity, PerFrameSlot<gpu::Buffer>& buffers) {
  PerFrameSlot<gpu::Buffer> made;
  for (auto& buffer : made) {
    buffer = device.makeBuffer(capacity + kPadding);
    if (!buffer) return false;
  }
  buffers = std::move(made);
  return true;
}

bool AddVertices(gpu::Device& device, const SceneVertexArray& array, DrawGeometry& geometry, std::string& error) {
  const std::size_t capacity = array.Capacity() * sizeof(float), used = array.Size() * sizeof(float);
  if ((geometry.dynamicVertices ? capacity : used) == 0) {
    error = "a draw step has an empty vertex buffer";
    return false;
  }
  geometry.shapes.push_back({array.Stride() * sizeof(float), capacity, array.Attributes()});
  auto& buffers = geometry.vertices.emplace_back();
  if (geometry.dynamicVertices ? MakeDynamic(device, capacity, buffers)
                               : MakeStatic(device, used, array.Data().data(), buffers))
    return true;
  error = "a vertex buffer could not be allocated";
  return false;
}

bool AddIndices(gpu::Device& device, const SceneIndexArray& array, DrawGeometry& geometry, std::string& error) {
  geometry.indexCapacity = array.Capacity() * sizeof(std::uint32_t);
  const std::size_t used = DrawIndexBytes(array);
  if (geometry.dynamicIndices && geometry.indexCapacity == 0) {
    error = "a draw step has an empty index buffer";
    return false;
  }
  if (!geometry.dynamicIndices && used == 0) return true;
  if (geometry.dynamicIndices ? MakeDynamic(device, geometry.indexCapacity, geometry.indices)
                              : MakeStatic(device, used, array.Data().data(), geometry.indices))
    return true;
  error = "an index buffer could not be allocated";
  return false;
}

// The texts for storage that is too small, in the words of what is stored.
struct GrowthTexts {
  const char *shared, *fixed, *noMemory;
};
constexpr GrowthTexts kVertexGrowth{"shared model geometry grew without replacing its layout",
                                    "a dynamic mesh outgrew the storage prepared for it",
                                    "a vertex buffer could not be allocated"};
constexpr GrowthTexts kIndexGrowth{"shared model indices grew without replacing their layout",
                                   "a dynamic mesh outgrew the index storage prepared for it",
                                   "an index buffer could not be allocated"};

class DynamicUpload {
 public:
  DynamicUpload(gpu::Device& device, const SceneMesh& mesh, const SceneMesh::Submesh& submesh, DrawGeometry& geometry,
                std::size_t slot, std::string& error)
      : device_(device), mesh_(mesh), submesh_(submesh), geometry_(geometry), slot_(slot), error_(error) {}

  bool run() {
    for (std::size_t i = 0; i < submesh_.vertexArrays.size(); ++i) {
      if (!uploadVertices(submesh_.vertexArrays[i], i)) return false;
    }
    return !geometry_.dynamicIndices || uploadIndices(submesh_.indexArrays.front());
  }

 private:
  bool uploadVertices(const SceneVertexArray& array, std::size_t i) {
    DrawGeometry::VertexArrayShape& shape = geometry_.shapes[i];
    if (!SameAttributes(array, shape)) return fail("a dynamic mesh changed its vertex layout after preparation");
    if (!geometry_.dynamicVertices) return true;
    if (array.Size() * sizeof(float) > shape.capacity) {
      if (!grow(geometry_.vertices[i], shape.capacity, array.Capacity() * sizeof(float), kVertexGrowth)) return false;
      geometry_.uploadedRevisions = {};
    }
    const bool activePartOnly = geometry_.indexed && DynamicUploadDeltaSwitch();
    const std::size_t floats = activePartOnly ? array.UploadSize() : array.Size();
    if (floats != 0) std::memcpy(geometry_.vertices[i][slot_]->contents(), array.Data().data(), floats * sizeof(float));
    return true;
  }

  bool uploadIndices(const SceneIndexArray& array) {
    const std::size_t bytes = DrawIndexBytes(array);
    if (bytes > geometry_.indexCapacity) {
      if (!grow(geometry_.indices, geometry_.indexCapacity, array.Capacity() * sizeof(std::uint32_t), kIndexGrowth))
        return false;
      geometry_.indexContents = {};
    }
    if (bytes == 0) return true;
    DrawGeometry::IndexSlotContent& content = geometry_.indexContents[slot_];
    const bool continues = DynamicUploadDeltaSwitch() && content.revision == array.Revision();
    const std::size_t held = continues ? content.bytes : 0;
    if (held < bytes) {
      const auto* const from = reinterpret_cast<const std::byte*>(array.Data().data());
      std::memcpy(geometry_.indices[slot_]->contents() + held, from + held, bytes - held);
    }
    content = {array.Revision(), std::min(array.ByteSize(), std::max(bytes, held))};
    return true;
  }

  // Buffers that frames on their way still read stay alive with them.
  bool grow(PerFrameSlot<gpu::Buffer>& buffers, std::size_t& capacity, std::size_t wanted, const GrowthTexts& texts) {
    if (mesh_.update != MeshUpdate::Growing) return fail(geometry_.owner ? texts.shared : texts.fixed);
    const std::size_t larger = std::max(2 * capacity, wanted);
    if (!MakeDynamic(device_, larger, buffers)) return fail(texts.noMemory);
    capacity = larger;
    return true;
  }

  bool fail(const char* text) {
    error_ = text;
    return false;
  }

  gpu::Device& device_;
  const SceneMesh& mesh_;
  const SceneMesh::Submesh& submesh_;
  DrawGeometry& geometry_;
  const std::size_t slot_;
  std::string& error_;
};

}  // namespace

bool HasDynamicVertices(const SceneMesh& mesh, const SceneMesh::Submesh& submesh) {
  return mesh.update != MeshUpdate::Static && submesh.vertexDynamic.value_or(true);
}

bool HasDynamicIndices(const SceneMesh& mesh, const SceneMesh::Submesh& submesh) {
  return mesh.update != MeshUpdate::Static && !submesh.indexArrays.empty() && submesh.indexDynamic.value_or(true);
}

std::shared_ptr<DrawGeometry> MakeDrawGeometry(gpu::Device& device, const SceneMesh& mesh,
                                               const SceneMesh::Submesh& submesh, std::string& error) {
  auto geometry = std::make_shared<DrawGeometry>();
  geometry->indexed = !submesh.indexArrays.empty();
  geometry->dynamicVertices = HasDynamicVertices(mesh, submesh);
  geometry->dynamicIndices = HasDynamicIndices(mesh, submesh);
  for (const SceneVertexArray& array : submesh.vertexArrays) {
    if (!AddVertices(device, array, *geometry, error)) return nullptr;
  }
  if (geometry->indexed && !AddIndices(device, submesh.indexArrays.front(), *geometry, error)) return nullptr;
  return geometry;
}

std::uint64_t StaticGeometryHash(const SceneMesh::Submesh& submesh) {
  std::uint64_t hash = render::StaticHashMix(0, submesh.vertexArrays.size());
  for (const SceneVertexArray& array : submesh.vertexArrays)
    hash = render::StaticHashBytes(hash, array.Data().data(), array.Size() * sizeof(float));
  if (submesh.indexArrays.empty()) return hash;
  const SceneIndexArray& indices = submesh.indexArrays.front();
  return render::StaticHashBytes(hash, indices.Data().data(), DrawIndexBytes(indices));
}

bool CountDrawn(const SceneMesh::Submesh& submesh, PreparedPass& pass) {
  if (submesh.indexArrays.empty()) {
    pass.vertexCount = static_cast<std::uint32_t>(submesh.vertexArrays.front().VertexCount());
    return true;
  }
  const std::size_t count = submesh.indexArrays.front().DrawIndexCount();
  pass.indexCount = static_cast<std::uint32_t>(count);
  pass.drawRanges = submesh.drawRanges;
  return count <= std::numeric_limits<std::uint32_t>::max();
}

bool UploadDynamicMesh(gpu::Device& device, const ScenePassDescription& description, PreparedPass& pass,
                       std::size_t frameSlot, std::string& error) {
  const auto fail = [&](const char* text) {
    error = text;
    return false;
  };
  if (!description.node) return fail("a draw step lost its node");
  const SceneMesh* const mesh = description.node->mesh.get();
  if (!mesh) return fail("a draw step lost its mesh");
  if (description.submeshIndex >= mesh->submeshes->size())
    return fail("a draw step names a submesh that does not exist");

  const SceneMesh::Submesh& submesh = (*mesh->submeshes)[description.submeshIndex];
  DrawGeometry& geometry = *pass.geometry;
  if (submesh.vertexArrays.size() != geometry.vertices.size() || submesh.indexArrays.empty() == geometry.indexed)
    return fail("a dynamic mesh changed its binding shape after preparation");
  if (geometry.indexed && (submesh.indexArrays.front().Width() == SceneIndexWidth::Bits32) != pass.wideIndices)
    return fail("a dynamic mesh changed its index width after preparation");
  if (!CountDrawn(submesh, pass)) return fail("a dynamic mesh's index count is not addressable");

  const std::uint64_t revision = mesh->Revision();
  if (revision != 0 && geometry.uploadedRevisions[frameSlot] == revision) return true;
  if (!DynamicUpload(device, *mesh, submesh, geometry, frameSlot, error).run()) return false;
  geometry.uploadedRevisions[frameSlot] = revision;
  return true;
}

bool SetDynamicUploadDeltaForTests(bool on) { return DynamicUploadDeltaSwitch().exchange(on); }

}  // namespace zadaradud::metal
