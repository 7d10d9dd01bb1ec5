#pragma once

#include <cstddef>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace zadaradud::rg {

// A directed graph that owns its nodes. A node's id is its place in the order of adding; nodes are never removed.
// Neighbour lists are sorted and hold no id twice, so every walk over the graph meets the nodes in the same order.
class DependencyGraph {
 public:
  struct Node {
    virtual ~Node() = default;
    // One statement of the Graphviz language that declares this node.
    virtual std::string ToGraphviz() const;

    std::size_t id = 0;
  };

  std::size_t AddNode(std::unique_ptr<Node> node);
  // `from` must come before `to`. False when the edge was there already or an id names no node.
  bool Connect(std::size_t from, std::size_t to);

  // Valid until the next node or edge is added; empty for an id that names no node.
  const std::vector<std::size_t>& GetNodeOut(std::size_t id) const;
  const std::vector<std::size_t>& GetNodeIn(std::size_t id) const;

  std::size_t NodeCount() const { return nodes_.size(); }
  std::size_t EdgeCount() const { return edgeCount_; }

  // Writes the graph for `dot`, for a developer who wants to look at it.
  void ToGraphviz(const std::filesystem::path& path) const;

 private:
  std::vector<std::unique_ptr<Node>> nodes_;
  std::vector<std::vector<std::size_t>> out_;
  std::vector<std::vector<std::size_t>> in_;
  std::size_t edgeCount_ = 0;
};

// The text as it may stand between the quotes of a Graphviz label.
std::string EscapeGraphvizLabel(std::string_view text);

}  // namespace zadaradud::rg
