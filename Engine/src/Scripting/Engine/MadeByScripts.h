// Keeps count of what scripts have made outside their own memory and is still alive: layers, texts and models.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Scripting/Engine/ScriptLimits.h"
#include "Utils/StringMap.h"

namespace zadaradud {

struct ModelDataUpdate;

class MadeByScripts {
 public:
  static constexpr std::uint32_t kNoModel = 0;

  explicit MadeByScripts(const ScriptLimits& limits) : limits_(limits) {}

  bool HasRoomForLayer() const { return layers_.size() < limits_.madeLayers && targetBytes_ < limits_.targetBytes; }
  void AddLayer(std::string key, std::uint32_t model, std::size_t targetBytes);
  void RemoveLayer(const std::string& key);

  // In bytes, in place of the text that the layer has from a script.
  std::size_t RoomForText(std::string_view layer) const;
  void ReplaceText(std::string_view layer, std::size_t bytes);

  // For the model as it is after the update has replaced its data; a token that is not known is a new model.
  bool HasRoomForModel(std::uint32_t token, const ModelDataUpdate& update) const;
  void ReplaceModel(std::uint32_t token, const ModelDataUpdate& update);
  void RemoveModel(std::uint32_t token);  // once no layer draws it

 private:
  struct Shape {
    std::size_t vertexBytes = 0, indexBytes = 0;
  };
  struct Layer {
    std::uint32_t model;
    std::size_t targetBytes;  // of the pictures that its effects work on
  };
  struct Model {
    std::vector<Shape> shapes;
    std::size_t layers = 0;  // that draw it
    bool removed = false;
  };

  static std::size_t Bytes(const std::vector<Shape>& shapes);
  static std::vector<Shape> Updated(std::vector<Shape> shapes, const ModelDataUpdate& update);
  void ForgetIfUnused(std::uint32_t token);

  const ScriptLimits& limits_;
  std::size_t textBytes_ = 0;
  StringMap<std::size_t> texts_;
  std::size_t modelBytes_ = 0;
  std::unordered_map<std::uint32_t, Model> models_;
  std::size_t targetBytes_ = 0;
  StringMap<Layer> layers_;
};

}  // namespace zadaradud
