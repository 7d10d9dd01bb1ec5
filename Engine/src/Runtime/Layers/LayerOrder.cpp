#include "Runtime/Layers/LayerOrder.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

bool IsTemplate(std::string_view layer) { return layer.starts_with("__template:"); }

std::ptrdiff_t SiblingIndex(const SceneNode& node) {
  const auto& siblings = node.Parent()->Children();
  return std::ranges::find(siblings, &node, &std::shared_ptr<SceneNode>::get) - siblings.begin();
}

// The place is counted without the node itself. True when the node moved.
bool SortNodeInList(const SceneNode& node, std::int64_t place) {
  SceneNode& parent = *node.Parent();
  const std::int64_t others = static_cast<std::int64_t>(parent.Children().size()) - 1;
  place = std::clamp<std::int64_t>(place, 0, others);
  if (place == SiblingIndex(node)) return false;
  parent.InsertChild(static_cast<std::size_t>(place), parent.RemoveChild(&node));
  return true;
}

}  // namespace

void LayerOrder::AppendLayer(std::string name) {
  layerOrder_.push_back(std::move(name));
  OrderChanged();
}

void LayerOrder::SetLayerOrder(std::vector<std::string> names) {
  std::vector<std::string> order;
  StringSet seen;
  order.reserve(layerOrder_.size());
  const auto append = [&](std::string& name) {
    if (seen.insert(name).second) order.push_back(std::move(name));
  };
  for (std::string& name : names)
    if (context_.nodes->HasNodeNamed(name)) append(name);
  for (std::string& name : layerOrder_) append(name);
  layerOrder_ = std::move(order);
  OrderChanged();
}

void LayerOrder::OrderChanged() {
  ranks_.reset();
  context_.cursor->ForgetCursorBlocker();
  context_.scripts->LayerOrderChanged();
}

const LayerOrder::Ranks& LayerOrder::GetRanks() const {
  if (ranks_) return *ranks_;
  Ranks& ranks = ranks_.emplace();
  ranks.layers.reserve(layerOrder_.size());
  for (std::size_t i = 0; i < layerOrder_.size(); ++i) {
    const bool hidden = IsTemplate(layerOrder_[i]);
    const int visible = hidden ? -1 : static_cast<int>(ranks.visible.size());
    ranks.layers.try_emplace(layerOrder_[i], Ranks::Rank{i, visible});
    if (!hidden) ranks.visible.push_back(i);
  }
  return ranks;
}

std::size_t LayerOrder::LayerCount() const { return GetRanks().visible.size(); }

std::string LayerOrder::LayerNameAt(std::size_t index) const {
  const std::vector<std::size_t>& visible = GetRanks().visible;
  return index < visible.size() ? layerOrder_[visible[index]] : std::string();
}

int LayerOrder::LayerIndex(std::string_view name) const {
  const std::string* aliased = context_.nodes->HasNodeNamed(name) ? nullptr : context_.nodes->FindLayerAlias(name);
  const auto& layers = GetRanks().layers;
  const auto found = layers.find(aliased ? std::string_view(*aliased) : name);
  return found == layers.end() ? -1 : found->second.visible;
}

std::optional<std::size_t> LayerOrder::NodeRank(std::string_view layer) const {
  const auto& layers = GetRanks().layers;
  const auto found = layers.find(layer);
  return found == layers.end() ? std::nullopt : std::optional(found->second.all);
}

bool LayerOrder::SortLayer(std::string_view name, int index) {
  const std::string layer = context_.nodes->ResolveLayerName(name);
  const SceneNode* const node = context_.nodes->FindNode(layer);
  const int current = LayerIndex(layer);
  if (!node || current < 0) return false;

  const int target = std::clamp(index, 0, static_cast<int>(LayerCount()) - 1);
  if (target != current) {
    const std::vector<std::size_t>& visible = GetRanks().visible;
    const auto from = layerOrder_.begin() + static_cast<std::ptrdiff_t>(visible[static_cast<std::size_t>(current)]);
    const auto to = layerOrder_.begin() + static_cast<std::ptrdiff_t>(visible[static_cast<std::size_t>(target)]);
    if (current < target)
      std::rotate(from, from + 1, to + 1);
    else
      std::rotate(to, from, from + 1);
    OrderChanged();
  }
  const bool movedInGraph = node->Parent() && SortBesideSiblings(layer, *node);
  return movedInGraph || target != current;
}

// Right after the nearest layer below it that hangs on the same parent, or else before the nearest one above.
bool LayerOrder::SortBesideSiblings(std::string_view layer, const SceneNode& node) {
  const auto findSibling = [&](const std::string& other) {
    const SceneNode* const found = context_.nodes->FindNode(other);
    return found && found != &node && found->Parent() == node.Parent() ? found : nullptr;
  };
  const std::size_t place = *NodeRank(layer);
  const SceneNode* sibling = nullptr;
  for (std::size_t i = place; i-- > 0 && !sibling;) sibling = findSibling(layerOrder_[i]);
  const std::ptrdiff_t behind = sibling ? 1 : 0;
  for (std::size_t i = place + 1; i < layerOrder_.size() && !sibling; ++i) sibling = findSibling(layerOrder_[i]);
  if (!sibling) return false;

  const std::ptrdiff_t siblingIndex = SiblingIndex(*sibling);
  const std::ptrdiff_t withoutNode = siblingIndex > SiblingIndex(node) ? siblingIndex - 1 : siblingIndex;
  if (!SortNodeInList(node, withoutNode + behind)) return false;
  context_.changes->MarkSceneGraphMutated("sort-layer-relative");
  return true;
}

std::int32_t LayerOrder::NodeSiblingIndex(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  return node && node->Parent() ? static_cast<std::int32_t>(SiblingIndex(*node)) : -1;
}

bool LayerOrder::SortNode(std::string_view name, std::int32_t index) {
  const SceneNode* const node = context_.nodes->FindNode(name);
  if (!node || !node->Parent() || !SortNodeInList(*node, index)) return false;
  context_.changes->MarkSceneGraphMutated("sort-node");
  return true;
}

void LayerOrder::RegisterNodeSortOrder(std::string name, std::int32_t order) {
  if (!name.empty()) nodeSortOrders_[std::move(name)] = order;
}

std::optional<std::int32_t> LayerOrder::NodeSortOrder(std::string_view name) const {
  if (const std::int32_t* order = Find(nodeSortOrders_, name)) return *order;
  return context_.nodes->HasNodeNamed(name) ? std::optional(0) : std::nullopt;
}

bool LayerOrder::SetNodeSortOrder(std::string_view name, std::int32_t order) {
  if (!context_.nodes->HasNodeNamed(name)) return false;
  if (NodeSortOrder(name) == order) return true;
  nodeSortOrders_.insert_or_assign(std::string(name), order);
  if (customSortActive) context_.changes->MarkSceneGraphMutated("sortorder");
  return true;
}

Vector3f LayerOrder::NodeSortingOrigin(const SceneNode& node) const {
  const LayerRecord* const layer = context_.nodes->FindLayer(node.name);
  return layer && layer->node ? layer->alignment.authoredOrigin : node.Translate();
}

void LayerOrder::ForgetLayer(std::string_view layer) {
  std::erase(layerOrder_, layer);
  Erase(nodeSortOrders_, layer);
  OrderChanged();
}

void LayerOrder::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  const std::optional<std::size_t> rank = NodeRank(layer);
  if (!rank) return;
  restorers.push_back([this, name = std::string(layer), place = *rank] {
    layerOrder_.insert(layerOrder_.begin() + static_cast<std::ptrdiff_t>(std::min(place, layerOrder_.size())), name);
    OrderChanged();
  });
}

}  // namespace zadaradud
