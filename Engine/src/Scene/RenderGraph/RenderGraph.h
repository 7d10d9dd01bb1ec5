#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Scene/RenderGraph/DependencyGraph.h"
#include "Scene/RenderGraph/Pass.h"
#include "Scene/RenderGraph/PassNode.h"
#include "Scene/RenderGraph/TexNode.h"

namespace zadaradud::rg {

// One frame of a scene as passes over versions of textures, with what must happen before what.
//
// The scene is turned into a graph on the render thread whenever its layers change; the scene host owns the graph, and
// the renderer reads it. Passes are recorded through RenderGraphBuilder. Ids are those of the dependency graph, shared
// by passes and textures.
class RenderGraph {
 public:
  // Null for an id that names nothing of that sort.
  PassNode* getPassNode(std::size_t id) const { return id < passNodes_.size() ? passNodes_[id] : nullptr; }
  TexNode* getTexNode(std::size_t id) const { return id < texNodes_.size() ? texNodes_[id] : nullptr; }
  Pass* getPass(std::size_t id) const { return id < passes_.size() ? passes_[id].get() : nullptr; }
  const DependencyGraph& dependencies() const { return graph_; }

  PassNode* createPassNode(std::string_view name, PassNode::Type type);
  // The pass that stands for a target's content before the frame.
  PassNode* createBookkeepingWriter();
  void attachPayload(std::size_t id, std::unique_ptr<Pass> payload);

  // Version 0 of a texture.
  TexNode* createTexVersion(const TexNode::Desc& desc);
  // The version after the newest one of the texture.
  TexNode* createNextVersion(TexNode* tex);
  // Null when the graph has no texture of that key yet.
  TexNode* latestVersion(std::string_view key) const;

  // `before` must happen before `after`. True when that was not known yet.
  bool connect(std::size_t before, std::size_t after);
  // The same between two passes; anything else is ignored.
  void orderBefore(std::size_t before, std::size_t after);
  // Whether what the graph knows already makes pass `before` run before pass `after`.
  bool mustPrecede(std::size_t before, std::size_t after) const;

  // The passes to run, first to last (PassOrder.h). Kept until the graph changes, and valid as long.
  const std::vector<std::size_t>& topologicalOrder() const;

  // Of the given passes in this order: the keys of targets that are read before a later pass writes them, so that
  // their content must survive from one frame to the next.
  std::vector<std::string> getCarriedOverKeys(std::span<const std::size_t> order) const;
  // For each place in the order, the textures that are used there for the last time.
  std::vector<std::vector<const TexNode*>> getLastReadTexs(std::span<const std::size_t> order) const;

 private:
  template <class Node>
  Node* add();
  TexNode* addVersion(const TexNode::Desc& kept);
  const PassNode* runningPass(std::size_t id) const;

  DependencyGraph graph_;
  // By id. A node is either a pass or a texture, so one of the first two is null.
  std::vector<PassNode*> passNodes_;
  std::vector<TexNode*> texNodes_;
  std::vector<std::unique_ptr<Pass>> passes_;
  std::unordered_map<std::string_view, TexNode*> latestVersions_;  // by the key that the versions hold

  mutable std::vector<std::size_t> order_;
  mutable bool orderValid_ = false;
  // A node was visited by the current search when its entry holds that search's number.
  mutable std::vector<std::size_t> visited_;
  mutable std::vector<std::size_t> toVisit_;
  mutable std::size_t search_ = 0;
};

}  // namespace zadaradud::rg
