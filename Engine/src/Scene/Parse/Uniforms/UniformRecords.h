// What the shader value updater knows of every pass of every node.
#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "Scene/Parse/Uniforms/WPShaderValueData.h"
#include "Scene/Parse/Uniforms/WPUniformInfo.h"

namespace zadaradud {

// Nodes are known by address alone, so whoever destroys one forgets it here first.
class UniformRecords {
 public:
  struct Pass {
    std::uint32_t index = 0;
    std::optional<WPShaderValueData> data;
    std::optional<WPUniformInfo> info;
  };

  struct Node {
    std::vector<Pass> passes;           // by index
    std::vector<SceneNode*> followers;  // nodes whose draws follow this one's parallax, in the order they came

    bool HasData() const { return FirstData() != nullptr; }
    const WPShaderValueData* FirstData() const;  // of the lowest pass that has any
    const Pass* Find(std::uint32_t pass) const;
    Pass& At(std::uint32_t pass);
  };

  // A pass's own record, or the one of pass 0.
  struct Draw {
    const WPShaderValueData* data = nullptr;
    const WPUniformInfo* info = nullptr;
    bool hasFollowers = false;
  };
  Draw Find(const SceneNode* node, std::uint32_t pass) const;

  void SetData(SceneNode* node, std::uint32_t pass, const WPShaderValueData& data);
  void SetInfo(SceneNode* node, std::uint32_t pass, const WPUniformInfo& info) { nodes_[node].At(pass).info = info; }
  void Forget(const SceneNode* node);

  const Node* FindNode(const SceneNode* node) const;
  Node* FindNode(const SceneNode* node);
  Node& NodeOf(const SceneNode* node) { return nodes_[node]; }

 private:
  std::unordered_map<const SceneNode*, Node> nodes_;
};

}  // namespace zadaradud
