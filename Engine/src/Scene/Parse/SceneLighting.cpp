// No shadows and no light in the fog yet. Their steps have their places in the scene's build already.
#include "Scene/Parse/SceneLighting.h"

namespace zadaradud {

void PlanSceneShadows(Scene&, bool) {}
void RefreshSceneShadows(Scene&) {}
bool BuildVolumetrics(ParseContext&) { return true; }
void InstallVolumetrics(ParseContext&) {}

}  // namespace zadaradud
