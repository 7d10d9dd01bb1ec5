#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Scene/Parse/Models/MdlFile.h"
#include "Scene/Parse/Models/WPMdl.h"
#include "Scene/SceneMesh.h"

namespace zadaradud {

// A puppet's mask is painted into the first. One that lies inside it goes into the second, and is multiplied with it.
inline constexpr const char* kPuppetMaskTarget = "_rt_puppet_mask";
inline constexpr const char* kNextPuppetMaskTarget = "_rt_puppet_mask_intermediate";

// What a vertex may consist of. A file has the attributes whose bits its format names, in the order of the table.
struct MdlVertexBit {
  std::uint32_t bit;
  std::uint8_t bytes;
  const char* name;
};
std::span<const MdlVertexBit> WPMdlVertexBits();

// Adds a quad that covers the target, with a material of its own.
void AddWholeQuad(SceneMesh& mesh, const char* target);

// Reads the next mesh. Older files have one vertex format for all, newer ones replace it by the mesh's own.
bool ReadMdlMesh(const MdlFile& file, MdlCursor& cursor, int version, std::uint32_t vertexFormat, WPMdl::Mesh& mesh);

// Vertices of the mesh's format, interleaved, into its lists.
void ReadVertices(const std::byte* bytes, std::size_t count, WPMdl::Mesh& mesh);

// Finds the mask around each: the first whose outer parts hold all its inner ones.
void LinkNestedMasks(std::vector<WPMdl::Mesh::MaskBlock>& masks);

// What draws the parts, once each and in the mesh's order; a single empty range, which draws nothing, when none of them
// can be drawn.
std::vector<SceneMesh::DrawRange> DrawRangesOf(const WPMdl::Mesh& mesh, std::vector<std::uint32_t> parts);
std::vector<SceneMesh::DrawRange> DrawRangesWithout(const WPMdl::Mesh& mesh, const std::vector<std::uint32_t>& parts);

}  // namespace zadaradud
