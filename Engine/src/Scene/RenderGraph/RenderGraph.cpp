#include "Scene/RenderGraph/RenderGraph.h"

#include "Scene/RenderGraph/PassOrder.h"
#include "Utils/StringMap.h"

namespace zadaradud::rg {

std::string TexNode::ToGraphviz() const {
  return "n" + std::to_string(id) + " [shape=ellipse label=\"" + EscapeGraphvizLabel(key) + " v" +
         std::to_string(version) + "\"];";
}

std::string PassNode::ToGraphviz() const {
  return "n" + std::to_string(id) + " [shape=box label=\"" + EscapeGraphvizLabel(name) + "\"];";
}

template <class Node>
Node* RenderGraph::add() {
  Node* const added = graph_.AddNode<Node>();
  passNodes_.push_back(nullptr);
  texNodes_.push_back(nullptr);
  passes_.push_back(nullptr);
  return added;
}

PassNode* RenderGraph::createPassNode(std::string_view name, PassNode::Type type) {
  PassNode* const pass = add<PassNode>();
  pass->name = graph_.Keep(name);
  pass->type = type;
  passNodes_[pass->id] = pass;
  orderValid_ = false;
  return pass;
}

PassNode* RenderGraph::createBookkeepingWriter() {
  PassNode* const pass = createPassNode("virtual write", PassNode::Type::Virtual);
  attachPayload(pass->id, std::make_unique<VirtualPass>());
  return pass;
}

void RenderGraph::attachPayload(std::size_t id, std::unique_ptr<Pass> payload) {
  if (id < passes_.size()) passes_[id] = std::move(payload);
}

TexNode* RenderGraph::addVersion(const TexNode::Desc& kept) {
  TexNode* const tex = add<TexNode>();
  tex->name = kept.name;
  tex->key = kept.key;
  tex->type = kept.type;
  tex->firstVersion = tex->id;
  texNodes_[tex->id] = tex;
  latestVersions_[kept.key] = tex;
  return tex;
}

TexNode* RenderGraph::createTexVersion(const TexNode::Desc& desc) {
  const std::string_view key = graph_.Keep(desc.key);
  return addVersion({desc.name == key ? key : graph_.Keep(desc.name), key, desc.type});
}

TexNode* RenderGraph::createNextVersion(TexNode* tex) {
  if (!tex) return nullptr;
  while (tex->nextVer) tex = tex->nextVer;
  TexNode* const next = addVersion({tex->name, tex->key, tex->type});
  next->version = tex->version + 1;
  next->firstVersion = tex->firstVersion;
  next->preVer = tex;
  tex->nextVer = next;
  return next;
}

TexNode* RenderGraph::latestVersion(std::string_view key) const {
  TexNode* const* const latest = Find(latestVersions_, key);
  return latest ? *latest : nullptr;
}

bool RenderGraph::connect(std::size_t before, std::size_t after) {
  const bool added = graph_.Connect(before, after);
  if (added) orderValid_ = false;
  return added;
}

void RenderGraph::orderBefore(std::size_t before, std::size_t after) {
  if (before != after && getPassNode(before) && getPassNode(after)) connect(before, after);
}

bool RenderGraph::mustPrecede(std::size_t before, std::size_t after) const {
  if (before == after || !getPassNode(before) || !getPassNode(after)) return false;
  ++search_;
  visited_.resize(graph_.NodeCount());
  visited_[before] = search_;
  toVisit_.assign(1, before);
  while (!toVisit_.empty()) {
    const std::size_t id = toVisit_.back();
    toVisit_.pop_back();
    for (const std::size_t next : graph_.GetNodeOut(id)) {
      if (next == after) return true;
      if (visited_[next] == search_) continue;
      visited_[next] = search_;
      toVisit_.push_back(next);
    }
  }
  return false;
}

const std::vector<std::size_t>& RenderGraph::topologicalOrder() const {
  if (!orderValid_) {
    order_ = orderPasses(*this);
    orderValid_ = true;
  }
  return order_;
}

const PassNode* RenderGraph::runningPass(std::size_t id) const {
  const PassNode* const pass = getPassNode(id);
  return pass && pass->type != PassNode::Type::Virtual ? pass : nullptr;
}

std::vector<std::string> RenderGraph::getCarriedOverKeys(std::span<const std::size_t> order) const {
  enum class Use : std::uint8_t { None, Other, ReadFirst, CarriedOver };
  std::vector<Use> uses(graph_.NodeCount(), Use::None);  // by the id of a texture's first version
  std::vector<const TexNode*> readFirst;
  for (const std::size_t id : order) {
    const PassNode* const pass = runningPass(id);
    if (!pass) continue;
    for (const TexNode* const tex : pass->inputs) {
      Use& use = uses[tex->firstVersion];
      if (use != Use::None) continue;
      use = tex->type == TexNode::Type::RenderTarget ? Use::ReadFirst : Use::Other;
      if (use == Use::ReadFirst) readFirst.push_back(tex);
    }
    for (const TexNode* const tex : pass->outputs) {
      Use& use = uses[tex->firstVersion];
      if (use == Use::None) use = Use::Other;
      if (use == Use::ReadFirst) use = Use::CarriedOver;
    }
  }
  std::vector<std::string> keys;
  for (const TexNode* const tex : readFirst)
    if (uses[tex->firstVersion] == Use::CarriedOver) keys.emplace_back(tex->key);
  return keys;
}

std::vector<std::vector<const TexNode*>> RenderGraph::getLastReadTexs(std::span<const std::size_t> order) const {
  std::vector<std::vector<const TexNode*>> lastUsed(order.size());
  StringSet usedLater;
  for (std::size_t i = order.size(); i-- > 0;) {
    const PassNode* const pass = runningPass(order[i]);
    if (!pass) continue;
    for (const auto* textures : {&pass->inputs, &pass->outputs}) {
      for (const TexNode* const tex : *textures) {
        if (usedLater.emplace(tex->key).second) lastUsed[i].push_back(tex);
      }
    }
  }
  return lastUsed;
}

}  // namespace zadaradud::rg
