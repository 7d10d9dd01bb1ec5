#pragma once

#include <cstddef>
#include <filesystem>
#include <memory>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace zadaradud::rg {

// A directed graph that owns its nodes. A node's id is its place in the order of adding; nodes are never removed.
// Neighbour lists are sorted and hold no id twice, so every walk over the graph meets the nodes in the same order.
//
// Scripts can ask for a new graph with every frame, so nodes, their texts and their lists lie one after the other in a
// few blocks, which are freed as they are. A graph that was moved from can only be assigned to or destroyed.
class DependencyGraph {
 public:
  DependencyGraph();

  // Never destroyed: what it owns must come from the memory that it is made with.
  struct Node {
    // One statement of the Graphviz language that declares this node.
    virtual std::string ToGraphviz() const;

    std::size_t id = 0;

   protected:
    ~Node() = default;
  };

  template <class Kind>
  Kind* AddNode() {
    Kind* const node = std::pmr::polymorphic_allocator<>(memory_.get()).new_object<Kind>(memory_.get());
    Enter(*node);
    return node;
  }
  // A copy that lives as long as the nodes do.
  std::string_view Keep(std::string_view text);

  // `from` must come before `to`. False when the edge was there already or an id names no node.
  bool Connect(std::size_t from, std::size_t to);

  // Valid until the next node or edge is added; empty for an id that names no node.
  std::span<const std::size_t> GetNodeOut(std::size_t id) const;
  std::span<const std::size_t> GetNodeIn(std::size_t id) const;

  std::size_t NodeCount() const { return nodes_.size(); }
  std::size_t EdgeCount() const { return edgeCount_; }

  // Writes the graph for `dot`, for a developer who wants to look at it.
  void ToGraphviz(const std::filesystem::path& path) const;

 private:
  // Most nodes have one neighbour on each side, and that one needs no list.
  class Neighbours {
   public:
    std::span<const std::size_t> ids() const { return {size_ > 1 ? many_ : &one_, size_}; }
    bool insert(std::size_t id, std::pmr::memory_resource& memory);

   private:
    std::size_t size_ = 0;
    union {
      std::size_t one_ = 0;
      std::size_t* many_;  // with room for the next power of two
    };
  };
  struct Entry {
    const Node* node;
    Neighbours out, in;
  };

  void Enter(Node& node);

  std::unique_ptr<std::pmr::monotonic_buffer_resource> memory_;
  std::vector<Entry> nodes_;
  std::size_t edgeCount_ = 0;
};

// The text as it may stand between the quotes of a Graphviz label.
std::string EscapeGraphvizLabel(std::string_view text);

}  // namespace zadaradud::rg
