// Shadows and the glow of lights in fog, planned once all layers are there. Not built yet: these do nothing.
#pragma once

namespace zadaradud {

class Scene;
struct ParseContext;

void PlanSceneShadows(Scene& scene, bool flat);  // the views and the cookie that lights project
void RefreshSceneShadows(Scene& scene);          // the same, with the shadow atlas

// False when a material is missing; the scene is as before then.
bool BuildVolumetrics(ParseContext& ctx);
void InstallVolumetrics(ParseContext& ctx);  // has them built anew when lights change

}  // namespace zadaradud
