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
  for (std::size_t i = 0; i < update.shapes.size(); ++i) {
    const ModelDataShapeUpdate& given = update.shapes[i];
    if (given.vertices) shapes[i].vertexBytes = given.vertices->size;
    if (given.indices || given.indexBufferNull) shapes[i].indexBytes = given.indices ? given.indices->size : 0;
    if (given.remove) shapes[i] = {};  // its place stays, as in the model: later updates go by the same indices
  }
  return shapes;
}

void MadeByScripts::AddLayer(std::string key, std::uint32_t model, std::size_t targetBytes) {
  if (!layers_.emplace(std::move(key), Layer{model, targetBytes}).second) return;
  targetBytes_ += targetBytes;
  if (model != kNoModel) ++models_[model].layers;
}

void MadeByScripts::RemoveLayer(const std::string& key) {
  if (const auto text = texts_.extract(key)) textBytes_ -= text.mapped();
  const auto layer = layers_.extract(key);
  if (!layer) return;
  const auto [model, targetBytes] = layer.mapped();
  targetBytes_ -= targetBytes;
  if (model == kNoModel) return;
  --models_[model].layers;
  ForgetIfUnused(model);
}

std::size_t MadeByScripts::RoomForText(std::string_view layer) const {
  const std::size_t* const own = Find(texts_, layer);
  return limits_.textBytes - std::min(limits_.textBytes, textBytes_ - (own ? *own : 0));
}

void MadeByScripts::ReplaceText(std::string_view layer, std::size_t bytes) {
  std::size_t* const own = Find(texts_, layer);
  textBytes_ -= std::exchange(own ? *own : texts_[std::string(layer)], bytes);
  textBytes_ += bytes;
}

bool MadeByScripts::HasRoomForModel(std::uint32_t token, const ModelDataUpdate& update) const {
  const auto known = models_.find(token);
  const std::vector<Shape> before = known == models_.end() ? std::vector<Shape>() : known->second.shapes;
  return modelBytes_ - Bytes(before) + Bytes(Updated(before, update)) <= limits_.modelBytes;
}

void MadeByScripts::ReplaceModel(std::uint32_t token, const ModelDataUpdate& update) {
  std::vector<Shape>& shapes = models_[token].shapes;
  modelBytes_ -= Bytes(shapes);
  shapes = Updated(std::move(shapes), update);
  modelBytes_ += Bytes(shapes);
}

void MadeByScripts::RemoveModel(std::uint32_t token) {
  models_[token].removed = true;
  ForgetIfUnused(token);
}

void MadeByScripts::ForgetIfUnused(std::uint32_t token) {
  const Model& model = models_.at(token);
  if (!model.removed || model.layers > 0) return;
  modelBytes_ -= Bytes(model.shapes);
  models_.erase(token);
}

}  // namespace zadaradud
