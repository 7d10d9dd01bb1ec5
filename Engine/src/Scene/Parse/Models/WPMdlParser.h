// Reads model and puppet files, and makes meshes and materials of them. Keeps nothing between calls; the builders of
// layers call it on the thread that loads the scene.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "Fs/VFS.h"
#include "Scene/Parse/Models/WPMdl.h"
#include "Scene/SceneMesh.h"

namespace zadaradud {

struct WPShaderInfo;
namespace wpscene {
struct WPMaterial;
}

struct WPMdlParser {
  // The path starts below "/assets/". False, with a line in the log, for what is no sound model.
  static bool Parse(std::string_view path, const fs::VFS& vfs, WPMdl& out);

  // One submesh for each mesh that has vertices, with the material of the same index. With masks there are more: those
  // that paint what a mask lets through into the mask targets, and those that are drawn inside it.
  static void GenPuppetMesh(SceneMesh& sceneMesh, const WPMdl& model, bool withMasks);
  static void GenMeshFromMdl(SceneMesh::Submesh& submesh, const WPMdl::Mesh& mesh);
  // The masks around a mask, the nearest first.
  static std::vector<std::int32_t> MaskChain(const WPMdl::Mesh& mesh, std::int32_t mask);

  // The mesh laid flat over a target, to paint textures in the places that its vertices have in the source picture.
  static void GenTextureChannelMesh(SceneMesh::Submesh& submesh, const WPMdl::Mesh& mesh, const Vector2f& sourceSize,
                                    const Vector2f& targetSize);

  // What a material needs to draw a mesh that bones and morphs move. Nothing for a model without bones.
  static void AddPuppetMatInfo(wpscene::WPMaterial& material, const WPMdl& model, std::size_t mesh);
  static void AddPuppetShaderInfo(WPShaderInfo& info, const WPMdl& model);
};

}  // namespace zadaradud
