// What the shader value updater knows of every pass of every node.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "Scene/Uniforms/UniformDraw.h"
#include "Scene/Uniforms/WPShaderValueData.h"
#include "Scene/WPUniformInfo.h"

namespace zadaradud {

// Nodes are known by address alone, so whoever destroys one forgets it here first.
class UniformRecords {
 public:
  struct Pass {
    std::uint32_t index = 0;
    std::optional<WPShaderValueData> data;
    std::optional<WPUniformInfo> info;
    std::vector<SendUniforms> steps;  // that hand over what the shader declares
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
    std::span<const SendUniforms> steps;
  };
  Draw Find(const SceneNode* node, std::uint32_t pass) const;

  // The same for the draws of a frame. They come in the same order as in the last one, and so each is found at once.
  void BeginDraw() { next_ = 0; }
  const Draw& FindNext(const SceneNode* node, std::uint32_t pass) {
    if (next_ == draws_.size()) draws_.emplace_back();
    FoundDraw& found = draws_[next_++];
    if (found.node != node || found.pass != pass || found.revision != revision_)
      found = {node, pass, revision_, Find(node, pass)};
    return found.draw;
  }

  void SetData(SceneNode* node, std::uint32_t pass, const WPShaderValueData& data);
  void Forget(const SceneNode* node);

  const Node* FindNode(const SceneNode* node) const;
  Node* FindNode(const SceneNode* node);
  Node& NodeOf(const SceneNode* node);

 private:
  struct FoundDraw {
    const SceneNode* node = nullptr;
    std::uint32_t pass = 0;
    std::uint64_t revision = 0;
    Draw draw;
  };

  std::unordered_map<const SceneNode*, Node> nodes_;
  std::uint64_t revision_ = 1;  // raised whenever a record may change
  std::vector<FoundDraw> draws_;
  std::size_t next_ = 0;
};

}  // namespace zadaradud
