// One model that a script has made: its shapes, as one mesh whose vertices all its layers share.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Runtime/Layers/ModelData.h"
#include "Scene/LineOfSight.h"
#include "Scene/SceneMesh.h"

namespace zadaradud {

struct ModelDataShape {
  std::uint32_t vertexFormat = 0;
  std::string materialName;
  bool vertexDynamic = false;
  bool indexDynamic = false;
  std::uint32_t submeshIndex = 0;  // it has one array of vertices, and at most one of indices
  std::shared_ptr<ModelDataMaterial> modelMaterial;
};

struct ModelDataResource {
  std::vector<std::optional<ModelDataShape>> shapes;  // as the script counts them; removed ones leave gaps
  std::shared_ptr<SceneMesh> mesh;
  Vector3f boundsMin, boundsMax;
  bool hasBounds = false;  // the script gave them; otherwise they are those of the vertices
  bool destroyRequested = false;
  StringSet layerNames;  // that draw it

  Box Bounds() const { return {boundsMin.Cast<double>(), boundsMax.Cast<double>()}; }
};

// A new model from the update; what that doesn't give is taken from the existing one, if there is one.
// Null, with the reason in the error, when it is refused.
std::shared_ptr<ModelDataResource> PrepareModelData(const ModelDataUpdate& update, const ModelDataResource* existing,
                                                    const ModelData::MaterialFactory& materials, std::string& error);

// Overwrites the beginnings of dynamic buffers. False, with the reason in the error and nothing written, when any
// shape's update is refused.
bool WriteModelData(const ModelDataUpdate& update, ModelDataResource& resource, std::string& error);

}  // namespace zadaradud
