#pragma once

#include <cstdint>
#include <memory_resource>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/RenderGraph/DependencyGraph.h"

namespace zadaradud::rg {

struct TexNode;

// One step of a frame. What it does is told by the payload that the graph keeps under the same id (Pass.h).
struct PassNode final : DependencyGraph::Node {
  enum class Type : std::int32_t {
    Draw,
    Copy,
    Clear,
    Virtual,  // stands for the content that a target holds when the frame starts; nothing runs
  };

  explicit PassNode(std::pmr::memory_resource* memory) : inputs(memory), outputs(memory) {}

  std::string ToGraphviz() const override;

  Type type = Type::Virtual;
  std::string_view name = "unknown pass";
  // The texture versions it uses, each once, in the order of their first use. RenderGraphBuilder records them.
  std::pmr::vector<TexNode*> inputs;
  std::pmr::vector<TexNode*> outputs;
};

}  // namespace zadaradud::rg
