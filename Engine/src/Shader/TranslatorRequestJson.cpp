#include "Shader/TranslatorRequestJson.h"

#include <stdexcept>
#include <utility>

namespace zadaradud::shader {
namespace {

using nlohmann::json;

const char* KindName(ShaderType kind) {
  if (kind == ShaderType::Vertex) return "vertex";
  if (kind == ShaderType::Fragment) return "fragment";
  throw std::runtime_error("shader stage kind must be vertex or fragment");
}

json TextureJson(const TranslatorShaderTextureInfo& texture) {
  json entry = {{"slot", texture.slot},
                {"present", texture.present},
                {"enabled", texture.enabled},
                {"format", texture.format},
                {"components",
                 {{"compo1", texture.compo1},
                  {"compo2", texture.compo2},
                  {"compo3", texture.compo3},
                  {"compo4", texture.compo4}}}};
  if (texture.videoPlanes == 1) entry["video_planes"] = "nv12_biplanar";
  if (texture.sampleCount) entry["sample_count"] = *texture.sampleCount;
  return entry;
}

}  // namespace

json BuildTranslatorShaderRequestJson(const TranslatorShaderRequest& request) {
  json stages = json::array(), combos = json::array(), textures = json::array(), properties = json::array();
  for (const auto& stage : request.stages) stages.push_back({{"kind", KindName(stage.kind)}, {"source", stage.source}});
  for (const auto& [name, value] : request.combos) combos.push_back({{"name", name}, {"value", value}});
  for (const auto& texture : request.textures) textures.push_back(TextureJson(texture));
  for (const auto& property : request.properties)
    properties.push_back({{"name", property.name}, {"value", {{"kind", property.kind}, {"value", property.value}}}});

  json document = {
      {"shader_name", request.shaderName},  {"target", "metal_msl"},       {"cache_policy", {{"mode", "disabled"}}},
      {"stages", std::move(stages)},        {"combos", std::move(combos)}, {"textures", std::move(textures)},
      {"properties", std::move(properties)}};
  if (request.cacheEnabled) document["cache_policy"] = {{"mode", "enabled"}, {"scene_id", request.sceneId}};
  if (const auto& geometry = request.pointGeometry)
    document["point_geometry"] = {{"source", geometry->source},
                                  {"max_vertices", geometry->maxVertices},
                                  {"output_index_attribute", geometry->outputIndexAttribute}};
  return document;
}

}  // namespace zadaradud::shader
