#include "Scene/Uniforms/UniformRecords.h"

#include <algorithm>

namespace zadaradud {

const WPShaderValueData* UniformRecords::Node::FirstData() const {
  for (const Pass& pass : passes)
    if (pass.data) return &*pass.data;
  return nullptr;
}

const UniformRecords::Pass* UniformRecords::Node::Find(std::uint32_t pass) const {
  for (const Pass& candidate : passes)
    if (candidate.index == pass) return &candidate;
  return nullptr;
}

UniformRecords::Pass& UniformRecords::Node::At(std::uint32_t pass) {
  const auto at = std::ranges::lower_bound(passes, pass, {}, &Pass::index);
  if (at != passes.end() && at->index == pass) return *at;
  return *passes.insert(at, Pass{.index = pass});
}

UniformRecords::Draw UniformRecords::Find(const SceneNode* node, std::uint32_t pass) const {
  const Node* const record = FindNode(node);
  if (!record) return {};
  Draw draw;
  for (const Pass& candidate : record->passes) {
    if (candidate.index != 0 && candidate.index != pass) continue;
    if (candidate.data) draw.data = &*candidate.data;
    if (candidate.info) draw.info = &*candidate.info, draw.steps = candidate.steps;
  }
  return draw;
}

void UniformRecords::SetData(SceneNode* node, std::uint32_t pass, const WPShaderValueData& data) {
  NodeOf(node).At(pass).data = data;
  if (!data.ownerNode) return;
  std::vector<SceneNode*>& followers = NodeOf(data.ownerNode).followers;
  if (std::ranges::find(followers, node) == followers.end()) followers.push_back(node);
}

void UniformRecords::Forget(const SceneNode* node) {
  ++revision_;
  nodes_.erase(node);
  for (auto& [other, record] : nodes_) {
    std::erase(record.followers, node);
    for (Pass& pass : record.passes) {
      if (!pass.data) continue;
      if (pass.data->ownerNode == node) pass.data->ownerNode = nullptr;
      if (pass.data->layerNode == node) pass.data->layerNode = nullptr;
    }
  }
}

const UniformRecords::Node* UniformRecords::FindNode(const SceneNode* node) const {
  const auto it = nodes_.find(node);
  return it == nodes_.end() ? nullptr : &it->second;
}

UniformRecords::Node* UniformRecords::FindNode(const SceneNode* node) {
  ++revision_;
  const auto it = nodes_.find(node);
  return it == nodes_.end() ? nullptr : &it->second;
}

UniformRecords::Node& UniformRecords::NodeOf(const SceneNode* node) {
  ++revision_;
  return nodes_[node];
}

}  // namespace zadaradud
