#include "Scripting/Engine/MadeByScripts.h"

#include <algorithm>
#include <utility>

#include "Runtime/Layers/ModelData.h"

namespace zadaradud {

std::size_t MadeByScripts::Bytes(const std::vector<Shape>& shapes) {
  constexpr std::size_t kMaterialAndMesh = 16 << 10;
  std::size_t bytes = 0;
  for (const Shape& shape : shapes) bytes += kMaterialAndMesh + shape.vertexBytes + shape.indexBytes;
  return bytes;
}

std::vector<MadeByScripts::Shape> MadeByScripts::Updated(std::vector<Shape> shapes, const ModelDataUpdate& update) {
  shapes.resize(std::max(shapes.size(), update.shapes.size()));
  std::vector<Shape> updated;
  for (std::size_t i = 0; i < shapes.size(); ++i) {
    if (i < update.shapes.size()) {
      const ModelDataShapeUpdate& given = update.shapes[i];
      if (given.remove) continue;
      if (given.vertices) shapes[i].vertexBytes = given.vertices->size;
      if (given.indices || given.indexBufferNull) shapes[i].indexBytes = given.indices ? given.indices->size : 0;
    }
    updated.push_back(shapes[i]);
  }
  return updated;
}

void MadeByScripts::AddLayer(std::string key, std::uint32_t model) {
  const auto drawn = models_.find(model);
  layers_[std::move(key)] = drawn == models_.end() ? nullptr : drawn->second;
}

bool MadeByScripts::HasRoomForModel(std::uint32_t token, const ModelDataUpdate& update) const {
  const auto known = models_.find(token);
  const std::vector<Shape> before = known == models_.end() ? std::vector<Shape>() : known->second->shapes;
  return modelBytes_ - Bytes(before) + Bytes(Updated(before, update)) <= limits_.modelBytes;
}

void MadeByScripts::ReplaceModel(std::uint32_t token, const ModelDataUpdate& update) {
  std::shared_ptr<Model>& model = models_[token];
  if (!model) model = std::make_shared<Model>(modelBytes_);
  modelBytes_ -= Bytes(model->shapes);
  model->shapes = Updated(std::move(model->shapes), update);
  modelBytes_ += Bytes(model->shapes);
}

}  // namespace zadaradud
