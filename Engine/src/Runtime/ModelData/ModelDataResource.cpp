#include "Runtime/ModelData/ModelDataResource.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "Runtime/ModelData/CopyVertices.h"

namespace zadaradud {
namespace {

using Submesh = SceneMesh::Submesh;
using Refusal = const char*;  // null for none

constexpr Refusal kBadVertices = "Inconsistent vertex buffer size";
constexpr Refusal kBadIndices = "Incorrect index buffer type";
constexpr Refusal kNotDynamic = "Model data not created as dynamic";

std::vector<SceneVertexArray::SceneVertexAttribute> Attributes(std::uint32_t format) {
  std::vector<SceneVertexArray::SceneVertexAttribute> attributes;
  for (const ModelDataAttribute& attribute : kModelDataAttributes)
    if (format & attribute.bit) attributes.push_back({attribute.name, static_cast<VertexType>(attribute.floats - 1)});
  return attributes;
}

std::size_t VertexBytes(std::uint32_t format) {
  std::size_t bytes = 0;
  for (const ModelDataAttribute& attribute : kModelDataAttributes)
    if (format & attribute.bit) bytes += attribute.floats * sizeof(float);
  return bytes;
}

bool HoldsWholeVertices(const ModelDataBuffer& buffer, std::uint32_t format) {
  const std::size_t each = VertexBytes(format);
  return each != 0 && buffer.type == ModelDataElement::Float && buffer.size % each == 0;
}

ModelDataElement ElementOf(const SceneIndexArray& indices) {
  return indices.Width() == SceneIndexWidth::Bits32 ? ModelDataElement::UInt32 : ModelDataElement::UInt16;
}
std::size_t BytesOf(ModelDataElement index) { return index == ModelDataElement::UInt16 ? 2 : 4; }

ModelDataBuffer VerticesOf(const Submesh& submesh) {
  const SceneVertexArray& array = submesh.vertexArrays.front();
  return {ModelDataElement::Float, std::as_bytes(array.Data()).data(), array.Size() * sizeof(float)};
}

ModelDataBuffer IndexBytes(const Submesh& submesh) {
  const SceneIndexArray& array = submesh.indexArrays.front();
  const ModelDataElement type = ElementOf(array);
  return {type, std::as_bytes(array.Data()).data(), array.DrawIndexCount() * BytesOf(type)};
}

SceneIndexArray MakeIndices(const ModelDataBuffer& buffer) {
  if (buffer.type == ModelDataElement::UInt16)
    return SceneIndexArray(std::span(reinterpret_cast<const std::uint16_t*>(buffer.data), buffer.size / 2));
  return SceneIndexArray::FromUInt32({reinterpret_cast<const std::uint32_t*>(buffer.data), buffer.size / 4});
}

bool GivesBounds(const ModelDataUpdate& update) { return update.boundsMin && update.boundsMax; }

Refusal CheckBounds(const ModelDataUpdate& update) {
  const bool sound = !GivesBounds(update) || (AllFinite(*update.boundsMin) && AllFinite(*update.boundsMax));
  return sound ? nullptr : "Invalid model bounds";
}

void TakeBounds(const Vector3f& low, const Vector3f& high, bool given, ModelDataResource& resource) {
  resource.boundsMin = low;
  resource.boundsMax = high;
  resource.hasBounds = given;
}

class Preparation {
 public:
  Preparation(const ModelDataResource* existing, const ModelData::MaterialFactory& materials, std::string& error)
      : existing_(existing), materials_(materials), error_(error) {}

  std::shared_ptr<ModelDataResource> Run(const ModelDataUpdate& update) {
    const ModelDataShapeUpdate unchanged;
    made_->shapes.resize(std::max(update.shapes.size(), existing_ ? existing_->shapes.size() : 0));
    for (std::size_t i = 0; i < made_->shapes.size(); ++i)
      if (!AddShape(i, i < update.shapes.size() ? update.shapes[i] : unchanged)) return nullptr;
    if (const Refusal refusal = CheckBounds(update)) return Refuse(refusal), nullptr;

    made_->mesh = std::make_shared<SceneMesh>(anyDynamic_ ? MeshUpdate::Growing : MeshUpdate::Static, submeshes_);
    made_->mesh->sharedRevision = std::make_shared<std::atomic<std::uint64_t>>(0);
    made_->mesh->MarkChanged();
    if (GivesBounds(update))
      TakeBounds(*update.boundsMin, *update.boundsMax, true, *made_);
    else if (existing_ && existing_->hasBounds)
      TakeBounds(existing_->boundsMin, existing_->boundsMax, true, *made_);
    else if (!box_.Empty())
      TakeBounds(box_.low, box_.high, false, *made_);
    return made_;
  }

 private:
  bool Refuse(Refusal why) {
    error_ = why;
    return false;
  }

  bool AddShape(std::size_t index, const ModelDataShapeUpdate& given) {
    const bool existed = existing_ && index < existing_->shapes.size() && existing_->shapes[index];
    if (given.remove || (!existed && !given.vertices && !given.vertexFormat && !given.materialName)) return true;
    const ModelDataShape before = existed ? *existing_->shapes[index] : ModelDataShape{};
    ModelDataShape shape = before;
    if (given.vertexFormat.value_or(0) != 0) shape.vertexFormat = *given.vertexFormat;
    if (given.materialName && !given.materialName->empty()) shape.materialName = *given.materialName;
    shape.vertexDynamic = given.vertexDynamic.value_or(shape.vertexDynamic);
    shape.indexDynamic = given.indexDynamic.value_or(shape.indexDynamic);
    if (shape.vertexFormat == 0) return Refuse("Vertex format missing");
    if (shape.materialName.empty()) return Refuse("Material missing");

    const Submesh* const old = existed ? &(*existing_->mesh->submeshes)[before.submeshIndex] : nullptr;
    if (!given.vertices && !old) return Refuse("Vertex buffer missing");
    const ModelDataBuffer vertices = given.vertices ? *given.vertices : VerticesOf(*old);
    if (!HoldsWholeVertices(vertices, shape.vertexFormat) || vertices.size >= std::size_t{1} << 34)
      return Refuse(kBadVertices);

    std::optional<ModelDataBuffer> indices = given.indices;
    if (!indices && old && !old->indexArrays.empty()) indices = IndexBytes(*old);
    if (given.indexBufferNull) indices.reset();
    if (indices && (indices->type == ModelDataElement::Float || indices->size % BytesOf(indices->type) != 0))
      return Refuse(kBadIndices);

    const bool sameMaterial = shape.materialName == before.materialName && shape.vertexFormat == before.vertexFormat;
    if (!sameMaterial && !LoadMaterial(shape)) return false;
    AddSubmesh(shape, vertices, indices);
    made_->shapes[index] = std::move(shape);
    return true;
  }

  bool LoadMaterial(ModelDataShape& shape) {
    std::string why;
    shape.modelMaterial = materials_ ? materials_(shape.materialName, shape.vertexFormat, why) : nullptr;
    if (!shape.modelMaterial || !shape.modelMaterial->sceneMaterial)
      return Refuse(why.empty() ? "Invalid material" : why.c_str());
    return (shape.modelMaterial->requiredAttributes & ~shape.vertexFormat) == 0 ||
           Refuse("Shader expecting more vertex data");
  }

  void AddSubmesh(ModelDataShape& shape, const ModelDataBuffer& vertices,
                  const std::optional<ModelDataBuffer>& indices) {
    shape.submeshIndex = static_cast<std::uint32_t>(submeshes_->size());
    Submesh& submesh = submeshes_->emplace_back();
    submesh.materialIndex = static_cast<std::int32_t>(shape.submeshIndex);
    submesh.vertexDynamic = shape.vertexDynamic;
    submesh.indexDynamic = shape.indexDynamic;
    anyDynamic_ |= shape.vertexDynamic || shape.indexDynamic;

    SceneVertexArray array(Attributes(shape.vertexFormat), vertices.size / VertexBytes(shape.vertexFormat));
    const PointBox box = CopyVertices(vertices.data, array.Stride(), array.Storage());
    if (shape.vertexFormat & kModelDataPosition) box_.Widen(box);
    array.SetUsed(array.Capacity());
    submesh.AddVertexArray(std::move(array));
    if (indices) submesh.AddIndexArray(MakeIndices(*indices));
  }

  const ModelDataResource* const existing_;
  const ModelData::MaterialFactory& materials_;
  std::string& error_;
  const std::shared_ptr<ModelDataResource> made_ = std::make_shared<ModelDataResource>();
  const SceneMesh::Submeshes submeshes_ = std::make_shared<std::vector<Submesh>>();
  PointBox box_;
  bool anyDynamic_ = false;
};

Refusal CheckWrite(const ModelDataShapeUpdate& given, const ModelDataResource& resource, std::size_t index) {
  if (given.remove || given.indexBufferNull) return "Cannot delete shape or buffers in IModelData.update";
  if (index >= resource.shapes.size() || !resource.shapes[index]) return "Cannot add shapes in IModelData.update";
  const ModelDataShape& shape = *resource.shapes[index];
  const Submesh& submesh = (*resource.mesh->submeshes)[shape.submeshIndex];
  if (given.vertexFormat.value_or(0) != 0 && given.vertexFormat != shape.vertexFormat)
    return "Vertex format cannot be changed in IModelData.update";
  if (given.materialName && !given.materialName->empty() && given.materialName != shape.materialName)
    return "Material cannot be changed in IModelData.update";
  if (given.vertices) {
    if (!shape.vertexDynamic) return kNotDynamic;
    if (!HoldsWholeVertices(*given.vertices, shape.vertexFormat)) return kBadVertices;
    if (given.vertices->size > submesh.vertexArrays.front().Data().size_bytes())
      return "Vertex buffer size cannot increase";
  }
  if (!given.indices) return nullptr;
  if (submesh.indexArrays.empty()) return "Cannot add an index buffer in IModelData.update";
  const SceneIndexArray& indices = submesh.indexArrays.front();
  if (given.indices->type != ElementOf(indices)) return kBadIndices;
  if (!shape.indexDynamic) return kNotDynamic;
  return given.indices->size > indices.Data().size_bytes() ? "Index buffer size cannot increase" : nullptr;
}

// As many indices as before are drawn afterwards.
void WriteIndices(const ModelDataBuffer& buffer, SceneIndexArray& array) {
  const std::size_t each = BytesOf(buffer.type), count = buffer.size / each;
  if (count == 0) return;
  const std::int64_t drawn = array.indexCount;
  std::memcpy(array.Storage().data(), buffer.data, count * each);
  array.SetUsed(count, true);
  array.indexCount = drawn;
}

}  // namespace

std::shared_ptr<ModelDataResource> PrepareModelData(const ModelDataUpdate& update, const ModelDataResource* existing,
                                                    const ModelData::MaterialFactory& materials, std::string& error) {
  return Preparation(existing, materials, error).Run(update);
}

bool WriteModelData(const ModelDataUpdate& update, ModelDataResource& resource, std::string& error) {
  Refusal refusal = CheckBounds(update);
  for (std::size_t i = 0; !refusal && i < update.shapes.size(); ++i)
    refusal = CheckWrite(update.shapes[i], resource, i);
  if (refusal) {
    error = refusal;
    return false;
  }

  for (std::size_t i = 0; i < update.shapes.size(); ++i) {
    const ModelDataBuffer vertices = update.shapes[i].vertices.value_or(ModelDataBuffer{});
    const ModelDataBuffer indices = update.shapes[i].indices.value_or(ModelDataBuffer{});
    Submesh& submesh = (*resource.mesh->submeshes)[resource.shapes[i]->submeshIndex];
    if (vertices.size != 0) std::memcpy(submesh.vertexArrays.front().Storage().data(), vertices.data, vertices.size);
    if (indices.size != 0) WriteIndices(indices, submesh.indexArrays.front());
    if (vertices.size != 0 || indices.size != 0) resource.mesh->MarkChanged();
  }
  if (GivesBounds(update)) TakeBounds(*update.boundsMin, *update.boundsMax, true, resource);
  return true;
}

}  // namespace zadaradud
