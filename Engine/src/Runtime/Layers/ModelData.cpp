// Not built yet: what others call already does nothing.
#include "Runtime/Layers/ModelData.h"

namespace zadaradud {

std::optional<Vector3f> ModelData::ModelDataLayerColor(std::string_view) const { return std::nullopt; }
bool ModelData::SetModelDataLayerColor(std::string_view, const Vector3f&) { return false; }
std::optional<Vector2f> ModelData::ModelDataLayerBoxCentre(std::string_view) const { return std::nullopt; }
void ModelData::ForgetModelDataLayer(std::string_view) {}

}  // namespace zadaradud
