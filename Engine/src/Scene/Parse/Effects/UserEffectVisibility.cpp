#include "Scene/Parse/Effects/UserEffectVisibility.h"

#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"

namespace zadaradud {

void ResolveUserEffectVisibility(ParseContext& ctx, std::vector<wpscene::WPImageEffect>& effects,
                                 std::string_view owner) {
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!runtime) return;
  for (wpscene::WPImageEffect& effect : effects) {
    if (effect.visibleSetting.is_null() || effect.visibleScripted) continue;
    effect.visible = ResolveBoolSetting(*runtime, effect.visibleSetting, owner)->getBool();
    runtime->properties->NoteLoadOnlyProperty(UserPropertyName(effect.visibleSetting));
  }
}

}  // namespace zadaradud
