#pragma once

#include <cstddef>
#include <cstdint>

namespace zadaradud {

class SceneNode;
struct SceneMaterial;

// Gives one of the first `count` materials of the node's mesh the material that draws its shadow, in place of an
// earlier one. Returns where the caster stands among the mesh's materials, which is the number of its pass.
std::uint32_t PutShadowCaster(SceneNode& node, std::size_t material, std::size_t count, SceneMaterial caster);

}  // namespace zadaradud
