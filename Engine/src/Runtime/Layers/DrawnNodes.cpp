#include "Runtime/Layers/DrawnNodes.h"

#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"

namespace zadaradud {

std::vector<const SceneNode*> SubtreeOf(const SceneNode& root) {
  std::vector<const SceneNode*> nodes{&root};
  for (std::size_t i = 0; i < nodes.size(); ++i)
    for (const std::shared_ptr<SceneNode>& child : nodes[i]->Children()) nodes.push_back(child.get());
  return nodes;
}

void AppendNodesOf(const SceneImageEffectLayer& chain, std::vector<const SceneNode*>& nodes) {
  for (std::size_t i = 0; i < chain.EffectCount(); ++i) {
    if (!chain.GetEffect(i)) continue;
    for (const SceneImageEffectNode& pass : chain.GetEffect(i)->passes)
      if (pass.node) nodes.push_back(pass.node.get());
  }
  for (const std::shared_ptr<SceneNode>& extra : chain.extraNodes)
    if (extra) nodes.push_back(extra.get());
  nodes.push_back(&chain.FinalNode());
}

void AppendNodesOf(const ScenePostProcess& process, std::vector<const SceneNode*>& nodes) {
  for (const auto& step : process.steps)
    if (const auto* pass = std::get_if<ScenePostProcessPass>(&step); pass && pass->node)
      nodes.push_back(pass->node.get());
}

}  // namespace zadaradud
