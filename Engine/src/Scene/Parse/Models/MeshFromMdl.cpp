#include <algorithm>
#include <cstring>
#include <string>

#include "Scene/Parse/Models/MdlMesh.h"
#include "Scene/Parse/Models/WPMdlParser.h"

namespace zadaradud {

namespace {

// One attribute of all vertices, a value after the other.
struct Column {
  Column(std::string name, VertexType type, const void* values)
      : attribute{std::move(name), type, true}, values(static_cast<const std::byte*>(values)) {}

  SceneVertexArray::SceneVertexAttribute attribute;
  const std::byte* values;
};

// The size is known to the compiler, which makes a few plain moves of each copy.
template <std::size_t bytes>
void Scatter(const std::byte* in, std::size_t count, std::byte* out, std::size_t stride) {
  for (std::size_t i = 0; i < count; ++i) std::memcpy(out + i * stride, in + i * bytes, bytes);
}

SceneVertexArray Interleave(const std::vector<Column>& columns, std::size_t count) {
  std::vector<SceneVertexArray::SceneVertexAttribute> attributes;
  for (const Column& column : columns) attributes.push_back(column.attribute);
  SceneVertexArray vertices(std::move(attributes), count);

  auto* const storage = reinterpret_cast<std::byte*>(vertices.Storage().data());
  constexpr std::size_t attributeBytes = 16;
  const std::size_t stride = columns.size() * attributeBytes;
  // Attribute by attribute, but only as many vertices at a time as stay in the cache.
  constexpr std::size_t batch = 256;
  for (std::size_t first = 0; first < count; first += batch) {
    const std::size_t some = std::min(batch, count - first);
    std::byte* out = storage + first * stride;
    for (const Column& column : columns) {
      const int components = SceneVertexArray::TypeCount(column.attribute.type);
      const std::byte* const in = column.values + first * components * 4;
      if (components == 1) Scatter<4>(in, some, out, stride);
      if (components == 2) Scatter<8>(in, some, out, stride);
      if (components == 3) Scatter<12>(in, some, out, stride);
      if (components == 4) Scatter<16>(in, some, out, stride);
      out += attributeBytes;
    }
  }
  vertices.SetUsed(vertices.Capacity());
  return vertices;
}

// Shaders ask for coordinates of the width that they need, and get them out of wider ones.
void AliasCoordinates(SceneVertexArray& vertices) {
  const auto has = [&](const std::string& name) {
    return std::ranges::any_of(vertices.Attributes(), [&](const auto& attribute) { return attribute.name == name; });
  };
  for (const std::string set : {"", "C1", "C2", "C3", "C4", "C5"}) {
    const std::string two = "a_TexCoord" + set, three = "a_TexCoordVec3" + set, four = "a_TexCoordVec4" + set;
    const std::string& widest = has(four) ? four : three;
    if (!has(widest)) continue;
    if (!has(three)) vertices.AddAlias(three, widest);
    if (!has(two)) vertices.AddAlias(two, widest);
  }
}

void AddMeshIndices(SceneMesh::Submesh& submesh, const WPMdl::Mesh& mesh) {
  if (mesh.triangles.empty()) {
    constexpr std::uint32_t nothing = 0;
    return submesh.AddIndexArray(SceneIndexArray::FromUInt32({&nothing, 1}));
  }
  const std::span<const std::uint32_t> indices(mesh.triangles.front().data(), mesh.triangles.size() * 3);
  if (std::ranges::max(indices) > 0xFFFF) return submesh.AddIndexArray(SceneIndexArray::FromUInt32(indices));

  SceneIndexArray narrow((mesh.triangles.size() + 1) / 2);
  const std::span<std::uint32_t> words = narrow.Storage();
  const std::size_t pairs = indices.size() / 2;
  for (std::size_t i = 0; i < pairs; ++i) words[i] = indices[i * 2] | indices[i * 2 + 1] << 16;
  if (indices.size() % 2 != 0) words[pairs] = indices.back();
  narrow.SetUsed(indices.size(), false);
  submesh.AddIndexArray(std::move(narrow));
}

const WPMdl::Mesh::Stream* FindStream(const WPMdl::Mesh& mesh, std::uint32_t bit) {
  const auto stream = std::ranges::find(mesh.streams, bit, &WPMdl::Mesh::Stream::bit);
  return stream == mesh.streams.end() ? nullptr : &*stream;
}

}  // namespace

void WPMdlParser::GenMeshFromMdl(SceneMesh::Submesh& submesh, const WPMdl::Mesh& mesh) {
  if (mesh.positions.empty()) return;
  const std::size_t count = mesh.positions.size();
  constexpr std::uint32_t position = 0x1, widePosition = 0x10000;
  const bool onlyWide = (mesh.vertexFormat & position) == 0 && FindStream(mesh, widePosition);

  std::vector<Column> columns;
  if (!onlyWide) columns.emplace_back("a_Position", VertexType::Float3, mesh.positions.data());
  if (!mesh.normals.empty()) columns.emplace_back("a_Normal", VertexType::Float3, mesh.normals.data());
  if (!mesh.tangents.empty()) columns.emplace_back("a_Tangent4", VertexType::Float4, mesh.tangents.data());
  std::vector<Vector4f> firstBoneOnly;
  if (!mesh.blendIndices.empty()) {
    if (mesh.blendWeights.empty()) firstBoneOnly.assign(count, {1, 0, 0, 0});
    const auto& weights = mesh.blendWeights.empty() ? firstBoneOnly : mesh.blendWeights;
    columns.emplace_back("a_BlendIndices", VertexType::UInt4, mesh.blendIndices.data());
    columns.emplace_back("a_BlendWeights", VertexType::Float4, weights.data());
  }
  for (const WPMdl::Mesh::Stream& stream : mesh.streams)
    columns.emplace_back(std::ranges::find(WPMdlVertexBits(), stream.bit, &MdlVertexBit::bit)->name,
                         static_cast<VertexType>(stream.components - 1), stream.data.data());

  SceneVertexArray vertices = Interleave(columns, count);
  if (onlyWide) vertices.AddAlias("a_Position", "a_PositionVec4");
  AliasCoordinates(vertices);
  submesh.AddVertexArray(std::move(vertices));
  AddMeshIndices(submesh, mesh);
  if (!mesh.parts.empty()) submesh.drawRanges = DrawRangesWithout(mesh, {});
}

void WPMdlParser::GenTextureChannelMesh(SceneMesh::Submesh& submesh, const WPMdl::Mesh& mesh,
                                        const Vector2f& sourceSize, const Vector2f& targetSize) {
  const std::size_t count = mesh.positions.size();
  if (count == 0 || !(sourceSize.x() > 0) || !(sourceSize.y() > 0)) return;
  constexpr std::uint32_t coordinates = 0x8, wideCoordinates = 0x20;
  const auto* const wide = FindStream(mesh, wideCoordinates);
  const auto* const narrow = FindStream(mesh, coordinates);

  std::vector<Vector3f> places(count);
  std::vector<Vector4f> coordinate(count);
  for (std::size_t i = 0; i < count; ++i) {
    const float u = mesh.positions[i].x() / sourceSize.x(), v = mesh.positions[i].y() / sourceSize.y();
    places[i] = {(u - 0.5f) * targetSize.x(), (v - 0.5f) * targetSize.y(), 0};
    if (wide)
      std::copy_n(&wide->data[i * 4], 4, coordinate[i].data);
    else
      coordinate[i] = {narrow ? narrow->data[i * 2] : 0, narrow ? narrow->data[i * 2 + 1] : 0, u, 1 - v};
  }
  std::vector<std::array<std::uint32_t, 4>> firstBone;
  if (mesh.blendIndices.empty()) firstBone.resize(count);
  const auto& bones = mesh.blendIndices.empty() ? firstBone : mesh.blendIndices;
  submesh.AddVertexArray(Interleave({{"a_Position", VertexType::Float3, places.data()},
                                     {"a_TexCoordVec4", VertexType::Float4, coordinate.data()},
                                     {"a_BlendIndices", VertexType::UInt4, bones.data()}},
                                    count));
  AddMeshIndices(submesh, mesh);
}

}  // namespace zadaradud
