// Lists the nodes of a scene: those of its tree, and those that stand beside it. No entry is null.
#pragma once

#include <vector>

namespace zadaradud {

class SceneImageEffectLayer;
class SceneNode;
struct ScenePostProcess;

// The node itself, then all below it, level by level. A tree may be deeper than the stack.
std::vector<const SceneNode*> SubtreeOf(const SceneNode& root);

void AppendNodesOf(const SceneImageEffectLayer& chain, std::vector<const SceneNode*>& nodes);
void AppendNodesOf(const ScenePostProcess& process, std::vector<const SceneNode*>& nodes);

}  // namespace zadaradud
