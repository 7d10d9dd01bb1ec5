// The way through the scene's tree that decides which layer is drawn after which.
#pragma once

#include <memory>
#include <vector>

#include "Scene/RenderCommon/DrawEmitter.h"

namespace zadaradud {

// Visits the tree once for each view. Children follow their parent in the order of the tree, or the one that the scene
// asks for: the author's own, or back to front for translucent layers. Keeps its place on a stack of its own, since a
// scene may chain more parents than the thread's stack could hold.
class SceneWalk {
 public:
  SceneWalk(Scene& scene, const SceneTree& tree, GraphRecorder& recorder, DrawEmitter& emitter, bool customSorting,
            bool trackOwners);

  void walkScene();

  bool hiddenMeshBeforeOutput = false;  // a layer that would have begun the picture is left out while hidden
  std::vector<std::weak_ptr<SceneNode>> transparentOrder;  // of the last view, as far as layers were sorted by depth

 private:
  using Shared = std::shared_ptr<SceneNode>;  // always inside its parent's list, which does not change meanwhile

  struct Step {
    enum class Kind {
      Visit,
      VisitAlone,  // without its children
      EnterOwner,  // of a layer that is sorted by depth
      SetOwner,
      SetGroupDepth,
      SetCompositeDepth,
      ClearChainInput,
      DrawChain,
    };
    Kind kind;
    const Shared* node = nullptr;
    SceneImageEffectLayer* layer = nullptr;
    SceneNode* owner = nullptr;
    int depth = 0;
  };

  // A descendant that is drawn on its own, out of the order of the tree.
  struct Entry {
    const Shared* node = nullptr;
    int groupDepth = 0;
  };

  enum class Mirrored { Drawn, ChildrenOnly, Nothing };

  void run(const Step& step);
  void visit(const Shared& node, bool recurse);
  bool leaveOutWhileHidden(const Shared& node);
  Mirrored mirrored(SceneNode& node) const;
  void draw(const Shared& node);
  void planChildren(SceneNode& parent);

  std::vector<Entry> flatten(SceneNode& parent) const;
  std::vector<Entry> customSortedChildren(SceneNode& parent) const;
  std::vector<Entry> transparentSortedChildren(SceneNode& parent) const;

  Scene& scene_;
  const SceneTree& tree_;
  GraphRecorder& recorder_;
  DrawEmitter& emitter_;
  const bool customSorting_;
  const bool trackOwners_;
  int compositeDepth_ = 0;
  std::vector<Step> steps_;  // the next one last
};

}  // namespace zadaradud
