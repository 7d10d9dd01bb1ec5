#pragma once

#include <cstdint>

namespace zadaradud {

class Scene;
class SceneNode;

// Brings a material of the node that samples the shadow atlas to the scene as it is now: with an atlas, or without.
// The other version is built when it is first needed, and kept. Called for every draw while a render graph is built.
void SelectSceneShadowMaterial(Scene& scene, SceneNode* node, std::uint32_t pass);

}  // namespace zadaradud
