#include "Scene/Parse/Models/ShadowCasterSlots.h"

#include <utility>

#include "Scene/SceneMesh.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

std::uint32_t PutShadowCaster(SceneNode& node, std::size_t material, std::size_t count, SceneMaterial caster) {
  SceneMesh& mesh = *node.mesh;
  node.shadowSlots.resize(count, kNoShadowCasterSlot);
  std::uint32_t& slot = node.shadowSlots[material];
  if (slot < mesh.materials.size() && mesh.materials[slot]) {
    *mesh.materials[slot] = std::move(caster);
  } else {
    slot = static_cast<std::uint32_t>(mesh.materials.size());
    mesh.AddMaterial(std::move(caster));
  }
  return slot;
}

}  // namespace zadaradud
