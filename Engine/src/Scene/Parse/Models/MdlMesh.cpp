#include "Scene/Parse/Models/MdlMesh.h"

#include <algorithm>

namespace zadaradud {

namespace {

using Mesh = WPMdl::Mesh;
using ull = unsigned long long;

bool ReadHead(const MdlFile& file, MdlCursor& cursor, int version, Mesh& mesh, std::uint32_t& vertexBytes) {
  mesh.material = cursor.Text();
  mesh.flags = cursor.Read<std::int32_t>();
  if (mesh.flags & Mesh::kAuxWord) mesh.auxFlag = cursor.Read<std::int32_t>() == 1;
  if (version >= 17) {
    mesh.boundsMin = cursor.Read<Vector3f>();
    mesh.boundsMax = cursor.Read<Vector3f>();
    mesh.hasBounds = cursor.ok();
  }
  if (version >= 15) mesh.vertexFormat = cursor.Read<std::uint32_t>();
  vertexBytes = cursor.Read<std::uint32_t>();
  return cursor.ok() || file.Refuse(" is not complete: the mesh header is cut short");
}

bool ReadVertexBlock(const MdlFile& file, MdlCursor& cursor, std::uint32_t bytes, Mesh& mesh,
                     std::size_t& vertexCount) {
  std::uint32_t stride = 0;
  for (const MdlVertexBit& row : WPMdlVertexBits())
    if (mesh.vertexFormat & row.bit) stride += row.bytes;
  if (stride == 0 ? bytes != 0 : bytes % stride != 0)
    return file.Refuse(": vertex data of %u bytes is not a whole number of %u-byte vertices", bytes, stride);
  vertexCount = stride == 0 ? 0 : bytes / stride;
  constexpr std::size_t most = 0x2000000;
  if (vertexCount > most) return file.Refuse(": a mesh of %llu vertices is over the limit", ull{vertexCount});
  if (bytes > cursor.left())
    return file.Refuse(" is not complete: %u bytes of vertices declared, %llu left", bytes, ull{cursor.left()});
  ReadVertices(cursor.Take(bytes), vertexCount, mesh);
  return true;
}

// Returns the largest index.
template <typename Index>
std::uint32_t Widen(const std::byte* in, std::vector<std::array<std::uint32_t, 3>>& triangles) {
  std::uint32_t largest = 0;
  for (auto& triangle : triangles) {
    std::array<Index, 3> corners;
    std::memcpy(&corners, in, sizeof corners);
    in += sizeof corners;
    for (int i = 0; i < 3; ++i) largest = std::max(largest, triangle[i] = corners[i]);
  }
  return largest;
}

bool ReadTriangles(const MdlFile& file, MdlCursor& cursor, std::size_t vertexCount, Mesh& mesh) {
  const auto bytes = cursor.Read<std::uint32_t>();
  if (!cursor.ok()) return file.Refuse(" is not complete: the index size is missing");
  const bool wide = vertexCount >= 65536;
  const std::uint32_t triangleBytes = wide ? 12 : 6;
  if (bytes % triangleBytes != 0)
    return file.Refuse(": %u bytes of indices are not a whole number of triangles", bytes);
  const std::uint32_t count = bytes / triangleBytes;
  constexpr std::uint32_t most = 0x1000000;
  if (count > most) return file.Refuse(": %llu triangles are over the limit", ull{count});
  if (bytes > cursor.left())
    return file.Refuse(" is not complete: %u bytes of indices declared, %llu left", bytes, ull{cursor.left()});
  const std::byte* const indices = cursor.Take(bytes);
  if (vertexCount == 0 || count == 0) return true;
  mesh.triangles.resize(count);
  const std::uint32_t largest =
      wide ? Widen<std::uint32_t>(indices, mesh.triangles) : Widen<std::uint16_t>(indices, mesh.triangles);
  return largest < vertexCount || file.Refuse(": an index names vertex %u of %llu", largest, ull{vertexCount});
}

bool ReadSecondCoordinates(const MdlFile& file, MdlCursor& cursor, std::size_t vertexCount, Mesh& mesh) {
  struct Entry {
    Vector2f coordinate;
    std::uint32_t word;
  };
  cursor.Skip(3);
  const auto bytes = cursor.Read<std::uint32_t>();
  std::vector<Entry> entries;
  if (!cursor.ok() || bytes != std::uint64_t{vertexCount} * sizeof(Entry) || !cursor.Read(entries, vertexCount))
    return file.Refuse(": the second texture-coordinate payload of %u bytes does not fit %llu vertices", bytes,
                       ull{vertexCount});
  mesh.texCoord2.reserve(vertexCount);
  mesh.texCoord2Word.reserve(vertexCount);
  for (const Entry& entry : entries) {
    mesh.texCoord2.push_back(entry.coordinate);
    mesh.texCoord2Word.push_back(entry.word);
  }
  return true;
}

bool ReadParts(const MdlFile& file, MdlCursor& cursor, std::size_t vertexCount, Mesh& mesh) {
  const auto missing = [&] { return file.Refuse(" is not complete: the parts table is missing"); };
  if (cursor.left() == 0) return file.Refuse(" is not complete: the parts header is missing");
  const auto flag = cursor.Read<std::uint8_t>();
  if (flag > 1) return file.Refuse(": the parts flag byte is %u, only 0 and 1 are valid", unsigned{flag});
  if (flag == 1) {
    const bool present = cursor.Read<std::uint8_t>() != 0;
    if (!cursor.ok()) return missing();
    if (present && !ReadSecondCoordinates(file, cursor, vertexCount, mesh)) return false;
  }
  const bool table = cursor.Read<std::uint8_t>() != 0;
  if (!cursor.ok()) return missing();
  if (!table) return true;

  const auto bytes = cursor.Read<std::uint32_t>();
  constexpr std::uint32_t most = 0x1000000;
  std::vector<std::array<std::uint32_t, 4>> parts;
  if (!cursor.ok() || bytes > most || bytes % 16 != 0 || !cursor.Read(parts, bytes / 16))
    return file.Refuse(": the parts table of %u bytes is not valid", bytes);
  for (const auto& [id, ignored, firstIndex, indexCount] : parts) mesh.parts.push_back({id, firstIndex, indexCount});
  return true;
}

bool ReadMasks(const MdlFile& file, MdlCursor& cursor, Mesh& mesh) {
  constexpr std::uint32_t mostMasks = 4096, mostParts = 0x100000;
  constexpr std::size_t smallestMask = 21;
  const auto count = cursor.Read<std::uint32_t>();
  if (!cursor.ok() || count > mostMasks || !cursor.Fits(count, smallestMask))
    return file.Refuse(" is not complete: %u masks cannot fit in the file", count);
  for (std::uint32_t i = 0; i < count; ++i) {
    Mesh::MaskBlock& mask = mesh.masks.emplace_back();
    mask.id = cursor.Read<std::int32_t>();
    cursor.Skip(4);
    mask.name = cursor.Text();
    mask.tag = cursor.Read<std::int32_t>();
    for (auto* const list : {&mask.outerParts, &mask.innerParts}) {
      const auto parts = cursor.Read<std::uint32_t>();
      if (!cursor.ok() || parts > mostParts || !cursor.Read(*list, parts))
        return file.Refuse(" is not complete: a mask lists %u parts that cannot fit", parts);
    }
  }
  LinkNestedMasks(mesh.masks);
  return true;
}

}  // namespace

bool ReadMdlMesh(const MdlFile& file, MdlCursor& cursor, int version, std::uint32_t vertexFormat, Mesh& mesh) {
  mesh.vertexFormat = vertexFormat;
  std::uint32_t vertexBytes = 0;
  std::size_t vertexCount = 0;
  return ReadHead(file, cursor, version, mesh, vertexBytes) &&
         ReadVertexBlock(file, cursor, vertexBytes, mesh, vertexCount) &&
         ReadTriangles(file, cursor, vertexCount, mesh) &&
         (version < 21 || ReadParts(file, cursor, vertexCount, mesh)) &&
         (version < 22 || ReadMasks(file, cursor, mesh));
}

}  // namespace zadaradud
