#include "Scene/RenderGraph/DependencyGraph.h"

#include <algorithm>
#include <bit>
#include <fstream>

namespace zadaradud::rg {

namespace {

// Room for most graphs; pages that none of its nodes reaches cost nothing. Many smaller blocks, freed together, would
// go back to the system and have to be fetched again for the next graph.
constexpr std::size_t kFirstBlock = 2 << 20;

}  // namespace

DependencyGraph::DependencyGraph() : memory_(std::make_unique<std::pmr::monotonic_buffer_resource>(kFirstBlock)) {}

bool DependencyGraph::Neighbours::insert(std::size_t id, std::pmr::memory_resource& memory) {
  const std::span<const std::size_t> old = ids();
  // Ids mostly arrive in ascending order, so the place is usually at the back.
  const auto place = old.empty() || old.back() < id ? old.end() : std::ranges::lower_bound(old, id);
  if (place != old.end() && *place == id) return false;
  if (old.empty()) {
    one_ = id;
  } else {
    const bool full = std::has_single_bit(size_);
    std::size_t* const list = full ? std::pmr::polymorphic_allocator<std::size_t>(&memory).allocate(2 * size_) : many_;
    if (full) std::copy(old.begin(), place, list);
    std::copy_backward(place, old.end(), list + size_ + 1);
    list[place - old.begin()] = id;
    many_ = list;
  }
  ++size_;
  return true;
}

std::string DependencyGraph::Node::ToGraphviz() const {
  const std::string name = "n" + std::to_string(id);
  return name + " [label=\"" + name + "\"];";
}

void DependencyGraph::Enter(Node& node) {
  node.id = nodes_.size();
  nodes_.push_back({&node, {}, {}});
}

std::string_view DependencyGraph::Keep(std::string_view text) {
  if (text.empty()) return {};
  char* const copy = std::pmr::polymorphic_allocator<char>(memory_.get()).allocate(text.size());
  return {copy, text.copy(copy, text.size())};
}

bool DependencyGraph::Connect(std::size_t from, std::size_t to) {
  if (from >= nodes_.size() || to >= nodes_.size()) return false;
  if (!nodes_[from].out.insert(to, *memory_)) return false;
  nodes_[to].in.insert(from, *memory_);
  ++edgeCount_;
  return true;
}

std::span<const std::size_t> DependencyGraph::GetNodeOut(std::size_t id) const {
  return id < nodes_.size() ? nodes_[id].out.ids() : std::span<const std::size_t>();
}

std::span<const std::size_t> DependencyGraph::GetNodeIn(std::size_t id) const {
  return id < nodes_.size() ? nodes_[id].in.ids() : std::span<const std::size_t>();
}

void DependencyGraph::ToGraphviz(const std::filesystem::path& path) const {
  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  if (!file) return;
  file << "digraph render_graph {\n";
  for (const Entry& entry : nodes_) file << "    " << entry.node->ToGraphviz() << '\n';
  for (std::size_t from = 0; from < nodes_.size(); ++from) {
    for (const std::size_t to : GetNodeOut(from)) file << "    n" << from << " -> n" << to << ";\n";
  }
  file << "}\n";
}

std::string EscapeGraphvizLabel(std::string_view text) {
  std::string label;
  label.reserve(text.size());
  for (const char c : text) {
    if (c == '\n') {
      label += "\\n";
      continue;
    }
    if (c == '"' || c == '\\') label += '\\';
    label += c;
  }
  return label;
}

}  // namespace zadaradud::rg
