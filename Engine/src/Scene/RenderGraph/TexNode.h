#pragma once

#include <cstdint>
#include <memory_resource>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/RenderGraph/DependencyGraph.h"

namespace zadaradud::rg {

struct PassNode;

// One version of one texture. Each pass that writes a texture makes a new version, so a reader says exactly which
// content it means. RenderGraph makes these nodes and links the versions; RenderGraphBuilder fills writer and readers.
struct TexNode final : DependencyGraph::Node {
  enum class Type : std::int32_t {
    Texture,       // its content comes from outside the graph: a picture file, a runtime image
    RenderTarget,  // passes of the graph write it
  };

  // The texts need to live only while a node is asked for.
  struct Desc {
    std::string_view name;  // for people
    std::string_view key;   // the texture's identity across its versions
    Type type = Type::RenderTarget;
  };

  explicit TexNode(std::pmr::memory_resource* memory) : readers(memory) {}

  std::string ToGraphviz() const override;

  std::string_view name;
  std::string_view key;
  Type type = Type::RenderTarget;
  std::size_t version = 0;
  std::size_t firstVersion = 0;  // the id of version 0: the same number for all versions
  TexNode* preVer = nullptr;
  TexNode* nextVer = nullptr;
  PassNode* writer = nullptr;
  std::pmr::vector<PassNode*> readers;  // in the order of their first read; for render targets only
};

}  // namespace zadaradud::rg
