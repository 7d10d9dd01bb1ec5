// What a build of the render graph asks about every node, found in one walk over the tree.
#pragma once

#include <cstddef>
#include <memory_resource>
#include <unordered_map>
#include <vector>

namespace zadaradud {

class Scene;
class SceneImageEffectLayer;
class SceneMesh;
class SceneNode;

// Trees may be as deep as the longest chain of parents in a scene file, so nothing here recurses.
class SceneTree {
 public:
  struct Facts {
    SceneNode* owner = nullptr;      // the layer that the node belongs to: it or its nearest ancestor with a name
    SceneNode* composite = nullptr;  // it or its nearest ancestor that draws its subtree into its own effects
    bool hidden = false;             // it or an ancestor is not visible
    bool omitted = false;            // one of those hidden ones is left out with its subtree
    bool producing = false;          // some other layer needs a picture from this subtree
  };

  explicit SceneTree(const Scene& scene);

  // Of a node outside the tree, such as the pass of an effect: nothing but defaults.
  const Facts& operator[](const SceneNode* node) const;
  // Ancestors first, in the order in which children are drawn.
  const std::vector<SceneNode*>& nodes() const { return nodes_; }

  bool drawsOwnComposite(const SceneNode* node) const { return node && (*this)[node].composite == node; }

 private:
  std::vector<SceneNode*> nodes_;
  std::pmr::monotonic_buffer_resource memory_;
  std::pmr::unordered_map<const SceneNode*, Facts> facts_{&memory_};
};

// Whether some other layer needs the picture of this one.
bool IsShownByOthers(const Scene& scene, const SceneNode& node);

// The effects that the node is drawn through at present; null for none.
SceneImageEffectLayer* ActiveEffectLayer(const Scene& scene, const SceneNode& node);

// Whether the mesh has a material there to draw with. One that could not be loaded leaves its slot empty, or stands
// there without a shader.
bool CanDraw(const SceneMesh& mesh, std::size_t materialSlot);

// Whether anything in the subtree has a mesh.
bool SubtreeHasMesh(const SceneNode& node);

// Whether it shows the reflection. Only models ask for one.
bool IsMirror(const SceneNode& node);

}  // namespace zadaradud
