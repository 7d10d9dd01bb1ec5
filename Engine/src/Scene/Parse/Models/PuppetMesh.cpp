// The submeshes of a puppet with masks. For each mask, what it lets through is painted into the mask target, once for
// every mask around it and multiplied together, and then the parts inside of it are drawn.
#include <algorithm>
#include <array>

#include "Scene/Parse/Models/MdlMesh.h"
#include "Scene/Parse/Models/WPMdlParser.h"

namespace zadaradud {

namespace {

using Mesh = WPMdl::Mesh;
using Submesh = SceneMesh::Submesh;

Submesh& Append(SceneMesh& mesh) {
  Submesh& submesh = mesh.submeshes->emplace_back();
  submesh.materialIndex = static_cast<std::int32_t>(mesh.submeshes->size()) - 1;
  return submesh;
}

// All submeshes of one mesh use the same vertices and indices.
class MaskedMesh {
 public:
  MaskedMesh(SceneMesh& scene, const Mesh& mesh) : scene_(scene), mesh_(mesh), base_(scene.submeshes->size()) {
    Submesh& base = Append(scene);
    WPMdlParser::GenMeshFromMdl(base, mesh);
    std::vector<std::uint32_t> masked;
    for (const Mesh::MaskBlock& mask : mesh.masks)
      masked.insert(masked.end(), mask.outerParts.begin(), mask.outerParts.end());
    if (!masked.empty() && !mesh.parts.empty()) base.drawRanges = DrawRangesWithout(mesh, masked);
  }

  void Add(std::int32_t mask) {
    std::vector<std::int32_t> chain = WPMdlParser::MaskChain(mesh_, mask);
    chain.push_back(mask);
    for (std::size_t i = 0; i < chain.size(); ++i) {
      Submesh& pass = AddParts(mesh_.masks[chain[i]].innerParts);
      pass.target = i == 0 ? kPuppetMaskTarget : kNextPuppetMaskTarget;
      pass.maskPass = true;
      if (i > 0) AddWholeQuad(scene_, kPuppetMaskTarget);
    }
    AddParts(mesh_.masks[mask].outerParts);
  }

 private:
  Submesh& AddParts(const std::vector<std::uint32_t>& parts) {
    Submesh& submesh = Append(scene_);
    const Submesh& base = (*scene_.submeshes)[base_];
    submesh.AddVertexArray(base.vertexArrays.front().Share());
    submesh.AddIndexArray(base.indexArrays.front().Share());
    submesh.drawRanges = DrawRangesOf(mesh_, parts);
    return submesh;
  }

  SceneMesh& scene_;
  const Mesh& mesh_;
  const std::size_t base_;  // its place, as the list moves while it grows
};

}  // namespace

void AddWholeQuad(SceneMesh& mesh, const char* target) {
  Submesh& quad = Append(mesh);
  quad.target = target;
  SceneVertexArray corners({{"a_Position", VertexType::Float3, true}, {"a_TexCoord", VertexType::Float2, true}}, 4);
  for (const auto& corner :
       std::to_array<std::array<float, 5>>({{-1, -1, 0, 0, 1}, {1, -1, 0, 1, 1}, {1, 1, 0, 1, 0}, {-1, 1, 0, 0, 0}}))
    corners.AddVertex(corner.data());
  quad.AddVertexArray(std::move(corners));
  constexpr std::array<std::uint16_t, 6> triangles{0, 1, 2, 0, 2, 3};
  quad.AddIndexArray(SceneIndexArray(triangles));
}

std::vector<SceneMesh::DrawRange> DrawRangesOf(const Mesh& mesh, std::vector<std::uint32_t> parts) {
  std::ranges::sort(parts);
  parts.erase(std::unique(parts.begin(), parts.end()), parts.end());
  std::vector<SceneMesh::DrawRange> ranges;
  for (const std::uint32_t index : parts) {
    if (index >= mesh.parts.size()) break;
    const Mesh::Part& part = mesh.parts[index];
    const bool drawable =
        part.indexCount != 0 && std::uint64_t{part.firstIndex} + part.indexCount <= mesh.triangles.size() * 3;
    if (drawable) ranges.push_back({part.firstIndex, part.indexCount});
  }
  if (ranges.empty()) ranges.push_back({0, 0});
  return ranges;
}

std::vector<SceneMesh::DrawRange> DrawRangesWithout(const Mesh& mesh, const std::vector<std::uint32_t>& parts) {
  std::vector<bool> left(mesh.parts.size(), true);
  for (const std::uint32_t part : parts)
    if (part < left.size()) left[part] = false;
  std::vector<std::uint32_t> others;
  for (std::uint32_t i = 0; i < left.size(); ++i)
    if (left[i]) others.push_back(i);
  return DrawRangesOf(mesh, std::move(others));
}

std::vector<std::int32_t> WPMdlParser::MaskChain(const Mesh& mesh, std::int32_t mask) {
  // Each mask costs two passes for each one around it, which draw its parts again, so that a small file could ask for
  // millions.
  constexpr std::size_t deepest = 16, mostParts = 4096;
  std::vector<std::int32_t> chain;
  const auto isMask = [&](std::int32_t index) { return index >= 0 && std::size_t(index) < mesh.masks.size(); };
  if (!isMask(mask)) return chain;
  std::size_t parts = 0;
  for (std::int32_t around = mesh.masks[mask].parent;
       isMask(around) && chain.size() < std::min(deepest, mesh.masks.size()); around = mesh.masks[around].parent) {
    if ((parts += mesh.masks[around].innerParts.size()) > mostParts) break;
    chain.push_back(around);
  }
  return chain;
}

void WPMdlParser::GenPuppetMesh(SceneMesh& sceneMesh, const WPMdl& model, bool withMasks) {
  sceneMesh.submeshes->clear();
  for (const Mesh& mesh : model.meshes) {
    if (mesh.positions.empty()) continue;
    if (!withMasks) {
      GenMeshFromMdl(Append(sceneMesh), mesh);
      continue;
    }
    MaskedMesh masked(sceneMesh, mesh);
    for (std::size_t i = 0; i < mesh.masks.size(); ++i) masked.Add(static_cast<std::int32_t>(i));
  }
}

}  // namespace zadaradud
