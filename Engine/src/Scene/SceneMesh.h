#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Scene/SceneIndexArray.h"
#include "Scene/SceneMaterial.h"
#include "Scene/SceneVertexArray.h"

namespace zadaradud {

enum class MeshUpdate : std::uint8_t {
  Static = 0,   // a change needs a new render graph
  Dynamic = 1,  // rewritten in place, within the storage it was made with
  Growing = 2,  // rewritten in place, and may get larger arrays
};

// What a node draws: submeshes, each with the material that its index names. Meshes may share their submeshes and
// still have materials of their own.
class SceneMesh {
 public:
  struct DrawRange {
    std::uint32_t firstIndex = 0;
    std::uint32_t indexCount = 0;
  };

  struct Submesh {
    std::int32_t materialIndex = 0;
    std::string target;                               // the render target that it draws into; empty for the node's own
    bool maskPass = false;                            // a puppet's mask: its target is cleared first
    std::optional<bool> vertexDynamic, indexDynamic;  // absent: as the mesh
    std::vector<SceneVertexArray> vertexArrays;
    std::vector<SceneIndexArray> indexArrays;  // only the first is drawn
    std::vector<DrawRange> drawRanges;         // empty draws everything; a single (0, 0) draws nothing

    void AddVertexArray(SceneVertexArray&& array) { vertexArrays.push_back(std::move(array)); }
    void AddIndexArray(SceneIndexArray&& array) { indexArrays.push_back(std::move(array)); }
  };

  using Submeshes = std::shared_ptr<std::vector<Submesh>>;

  explicit SceneMesh(MeshUpdate update, Submeshes shared = std::make_shared<std::vector<Submesh>>())
      : update(update), submeshes(std::move(shared)) {}

  void AddMaterial(SceneMaterial&& material) {
    materials.push_back(std::make_shared<SceneMaterial>(std::move(material)));
  }
  // Null when the mesh has none or its first slot is empty.
  std::shared_ptr<SceneMaterial> FirstMaterial() const { return materials.empty() ? nullptr : materials.front(); }

  // Called after the contents of a dynamic mesh changed; the renderer uploads them at the next draw.
  void MarkChanged();
  // 0 until the first change.
  std::uint64_t Revision() const;

  const MeshUpdate update;
  Submeshes submeshes;                                         // never null
  std::vector<std::shared_ptr<SceneMaterial>> materials;       // a slot may be empty
  std::shared_ptr<std::atomic<std::uint64_t>> sharedRevision;  // of all meshes that share the submeshes, when they do

 private:
  std::atomic<std::uint64_t> revision_{0};
};

}  // namespace zadaradud
