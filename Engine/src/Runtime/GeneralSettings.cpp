// Not built yet: what others call already does nothing.
#include "Runtime/GeneralSettings.h"

namespace zadaradud {

void GeneralSettings::RegisterSceneGeneral(const wpscene::WPSceneGeneral&) {}
void GeneralSettings::RegisterSceneForceSettings(const wpscene::WPSceneGeneral&) {}
void GeneralSettings::SeedSceneGeneralValue(std::string_view, std::span<const float>) {}
void GeneralSettings::CopySceneGeneralSettings(wpscene::WPSceneGeneral&) const {}
void GeneralSettings::SetSceneGeneralBloomWriter(BloomWriter) {}
void GeneralSettings::CommitSceneGeneralChanges() {}
void GeneralSettings::AliasSceneGeneralDriver(std::string_view, DynamicValue*) {}
void GeneralSettings::AddSceneGeneralUniformMaterial(std::shared_ptr<SceneMaterial>) {}

}  // namespace zadaradud
