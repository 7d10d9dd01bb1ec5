#include "Scene/RenderGraph/DependencyGraph.h"

#include <algorithm>
#include <fstream>

namespace zadaradud::rg {
namespace {

const std::vector<std::size_t> kNoNeighbours;

// Ids mostly arrive in ascending order, so the search usually ends at the back.
bool insertSorted(std::vector<std::size_t>& ids, std::size_t id) {
  if (ids.empty() || ids.back() < id) {
    ids.push_back(id);
    return true;
  }
  const auto place = std::lower_bound(ids.begin(), ids.end(), id);
  if (*place == id) return false;
  ids.insert(place, id);
  return true;
}

}  // namespace

std::string DependencyGraph::Node::ToGraphviz() const {
  const std::string name = "n" + std::to_string(id);
  return name + " [label=\"" + name + "\"];";
}

std::size_t DependencyGraph::AddNode(std::unique_ptr<Node> node) {
  const std::size_t id = nodes_.size();
  node->id = id;
  nodes_.push_back(std::move(node));
  out_.emplace_back();
  in_.emplace_back();
  return id;
}

bool DependencyGraph::Connect(std::size_t from, std::size_t to) {
  if (from >= nodes_.size() || to >= nodes_.size()) return false;
  if (!insertSorted(out_[from], to)) return false;
  insertSorted(in_[to], from);
  ++edgeCount_;
  return true;
}

const std::vector<std::size_t>& DependencyGraph::GetNodeOut(std::size_t id) const {
  return id < out_.size() ? out_[id] : kNoNeighbours;
}

const std::vector<std::size_t>& DependencyGraph::GetNodeIn(std::size_t id) const {
  return id < in_.size() ? in_[id] : kNoNeighbours;
}

void DependencyGraph::ToGraphviz(const std::filesystem::path& path) const {
  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  if (!file) return;
  file << "digraph render_graph {\n";
  for (const auto& node : nodes_) file << "    " << node->ToGraphviz() << '\n';
  for (std::size_t from = 0; from < out_.size(); ++from) {
    for (const std::size_t to : out_[from]) file << "    n" << from << " -> n" << to << ";\n";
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
