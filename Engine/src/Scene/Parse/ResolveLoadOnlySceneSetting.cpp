#include "Scene/Parse/ResolveLoadOnlySceneSetting.h"

#include <string>

#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud {
namespace {

void NoteProperty(SceneRuntimeContext& context, const nlohmann::json& setting) {
  const std::string property = UserPropertyName(setting);
  if (!property.empty()) context.properties->NoteLoadOnlyProperty(property);
}

}  // namespace

void ResolveLoadOnlySceneSetting(SceneRuntimeContext& context, const nlohmann::json& setting, bool& value) {
  if (!wpscene::SettingIsDriven(setting)) return;
  value = ResolveBoolSetting(context, setting, "")->getBool();
  NoteProperty(context, setting);
}

void ResolveLoadOnlySceneSetting(SceneRuntimeContext& context, const nlohmann::json& setting, float& value) {
  if (!wpscene::SettingIsDriven(setting)) return;
  value = ResolveFloatSetting(context, setting, "")->getFloat();
  NoteProperty(context, setting);
}

}  // namespace zadaradud
