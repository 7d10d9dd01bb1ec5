#include <algorithm>
#include <array>
#include <cstring>

#include "Scene/Parse/Models/MdlMesh.h"

namespace zadaradud {

namespace {

constexpr auto kVertexBits = std::to_array<MdlVertexBit>({
    {0x1, 12, "a_Position"},
    {0x10000, 16, "a_PositionVec4"},
    {0x2000000, 12, "a_PositionC1"},
    {0x2, 12, "a_Normal"},
    {0x4, 16, "a_Tangent4"},
    {0x800000, 16, "a_BlendIndices"},
    {0x1000000, 16, "a_BlendWeights"},
    {0x8, 8, "a_TexCoord"},
    {0x10, 12, "a_TexCoordVec3"},
    {0x20, 16, "a_TexCoordVec4"},
    {0x40, 8, "a_TexCoordC1"},
    {0x80, 12, "a_TexCoordVec3C1"},
    {0x100, 16, "a_TexCoordVec4C1"},
    {0x200, 8, "a_TexCoordC2"},
    {0x400, 12, "a_TexCoordVec3C2"},
    {0x800, 16, "a_TexCoordVec4C2"},
    {0x1000, 8, "a_TexCoordC3"},
    {0x2000, 12, "a_TexCoordVec3C3"},
    {0x4000, 16, "a_TexCoordVec4C3"},
    {0x20000, 8, "a_TexCoordC4"},
    {0x40000, 12, "a_TexCoordVec3C4"},
    {0x80000, 16, "a_TexCoordVec4C4"},
    {0x100000, 8, "a_TexCoordC5"},
    {0x200000, 12, "a_TexCoordVec3C5"},
    {0x400000, 16, "a_TexCoordVec4C5"},
    {0x8000, 16, "a_Color"},
});

// Where an attribute goes: one value after the other.
struct Column {
  std::byte* out;
  std::size_t bytes;
};

template <typename T>
std::byte* Room(std::vector<T>& values, std::size_t count) {
  values.resize(count);
  return reinterpret_cast<std::byte*>(values.data());
}

std::byte* RoomFor(const MdlVertexBit& row, std::size_t count, WPMdl::Mesh& mesh) {
  switch (row.bit) {
    case 0x1:
      return Room(mesh.positions, count);
    case 0x2:
      return Room(mesh.normals, count);
    case 0x4:
      return Room(mesh.tangents, count);
    case 0x800000:
      return Room(mesh.blendIndices, count);
    case 0x1000000:
      return Room(mesh.blendWeights, count);
  }
  const auto components = static_cast<std::uint8_t>(row.bytes / 4);
  return Room(mesh.streams.emplace_back(WPMdl::Mesh::Stream{row.bit, components, {}}).data, count * components);
}

// The size is known to the compiler, which makes a few plain moves of each copy.
template <std::size_t bytes>
void Gather(const std::byte* in, std::size_t stride, std::size_t count, std::byte* out) {
  for (std::size_t i = 0; i < count; ++i) std::memcpy(out + i * bytes, in + i * stride, bytes);
}

}  // namespace

std::span<const MdlVertexBit> WPMdlVertexBits() { return kVertexBits; }

void ReadVertices(const std::byte* bytes, std::size_t count, WPMdl::Mesh& mesh) {
  std::vector<Column> columns;
  std::size_t stride = 0;
  for (const MdlVertexBit& row : kVertexBits) {
    if ((mesh.vertexFormat & row.bit) == 0) continue;
    columns.push_back({RoomFor(row, count, mesh), row.bytes});
    stride += row.bytes;
  }

  // Attribute by attribute, but only as many vertices at a time as stay in the cache.
  constexpr std::size_t batch = 256;
  for (std::size_t first = 0; first < count; first += batch) {
    const std::byte* in = bytes + first * stride;
    const std::size_t some = std::min(batch, count - first);
    for (const Column& column : columns) {
      std::byte* const out = column.out + first * column.bytes;
      if (column.bytes == 8) Gather<8>(in, stride, some, out);
      if (column.bytes == 12) Gather<12>(in, stride, some, out);
      if (column.bytes == 16) Gather<16>(in, stride, some, out);
      in += column.bytes;
    }
  }

  const auto wide = std::ranges::find(mesh.streams, 0x10000u, &WPMdl::Mesh::Stream::bit);
  if (mesh.positions.empty() && wide != mesh.streams.end()) {
    mesh.positions.resize(count);
    for (std::size_t i = 0; i < count; ++i)
      mesh.positions[i] = {wide->data[i * 4], wide->data[i * 4 + 1], wide->data[i * 4 + 2]};
  }
}

}  // namespace zadaradud
