// Not built yet: what others call already does nothing.
#include "Runtime/Layers/ModelData.h"

namespace zadaradud {

std::optional<Vector3f> ModelData::ModelDataLayerColor(std::string_view) const { return std::nullopt; }
bool ModelData::SetModelDataLayerColor(std::string_view, const Vector3f&) { return false; }
std::optional<Vector2f> ModelData::ModelDataLayerBoxCentre(std::string_view) const { return std::nullopt; }
void ModelData::ForgetModelDataLayer(std::string_view) {}

// Not built yet: for the natives of scripts.
std::uint32_t ModelData::CreateModelData(const ModelDataUpdate&, std::string&) { return {}; }
std::string ModelData::CreateModelDataLayer(std::uint32_t, const ModelDataLayerOptions&, std::string_view) {
  return {};
}
void ModelData::DestroyModelData(std::uint32_t) {}
bool ModelData::UpdateModelData(std::uint32_t, const ModelDataUpdate&, bool, std::string&) { return {}; }

}  // namespace zadaradud
