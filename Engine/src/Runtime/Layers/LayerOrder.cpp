#include "Runtime/Layers/LayerOrder.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

bool IsTemplate(std::string_view layer) {
  return layer.starts_with(kTemplateLayerPrefix) || layer.starts_with("__template:");
}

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

void LayerOrder::AppendLayer(std::string name) { Insert(std::move(name), order_.size()); }

void LayerOrder::Insert(std::string name, std::size_t rank) {
  const auto [entry, isNew] = ranks_.try_emplace(std::move(name), rank);
  if (!isNew) return;
  order_.insert(order_.begin() + static_cast<std::ptrdiff_t>(rank), &*entry);
  if (IsTemplate(entry->first)) templates_.push_back(&*entry);
  OrderChanged(rank);
}

void LayerOrder::SetLayerOrder(std::vector<std::string> names) {
  Order();
  std::vector<Entry*> order;
  for (const std::string& name : names)
    if (const std::size_t* rank = Find(ranks_, name)) order.push_back(std::exchange(order_[*rank], nullptr));
  order_.insert(order_.begin(), order.begin(), order.end());
  OrderChanged(0);
  Order();
}

void LayerOrder::OrderChanged(std::size_t from) {
  settled_ = std::min(settled_, from);
  context_.cursor->ForgetCursorBlocker();
  context_.scripts->LayerOrderChanged();
}

const std::vector<LayerOrder::Entry*>& LayerOrder::Order() const {
  if (settled_ == order_.size()) return order_;
  order_.erase(std::remove(order_.begin() + static_cast<std::ptrdiff_t>(settled_), order_.end(), nullptr),
               order_.end());
  for (; settled_ < order_.size(); ++settled_) order_[settled_]->second = settled_;
  std::ranges::sort(templates_, {}, &Entry::second);
  return order_;
}

std::size_t LayerOrder::RankOfIndex(std::size_t index) const {
  Order();
  for (const Entry* hidden : templates_) index += hidden->second <= index;
  return index;
}

std::size_t LayerOrder::LayerCount() const { return ranks_.size() - templates_.size(); }

std::string LayerOrder::LayerNameAt(std::size_t index) const {
  return index < LayerCount() ? Order()[RankOfIndex(index)]->first : std::string();
}

int LayerOrder::LayerIndex(std::string_view name) const {
  const std::string* aliased = context_.nodes->HasNodeNamed(name) ? nullptr : context_.nodes->FindLayerAlias(name);
  if (aliased) name = *aliased;
  const std::optional<std::size_t> rank = IsTemplate(name) ? std::nullopt : NodeRank(name);
  if (!rank) return -1;
  const auto hiddenBefore = std::ranges::lower_bound(templates_, *rank, {}, &Entry::second) - templates_.begin();
  return static_cast<int>(*rank) - static_cast<int>(hiddenBefore);
}

std::optional<std::size_t> LayerOrder::NodeRank(std::string_view layer) const {
  Order();
  const std::size_t* const rank = Find(ranks_, layer);
  return rank ? std::optional(*rank) : std::nullopt;
}

const std::string* LayerOrder::FirstLayerOf(const StringSet& layers) const {
  // One of many soon turns up from the front; a few are asked for their ranks.
  constexpr std::size_t kFew = 16;
  std::size_t first = Order().size();
  if (layers.size() > kFew) {
    for (first = 0; first < order_.size() && !layers.contains(order_[first]->first);) ++first;
  } else {
    for (const std::string& layer : layers) first = std::min(first, NodeRank(layer).value_or(first));
  }
  return first < order_.size() ? &order_[first]->first : nullptr;
}

bool LayerOrder::SortLayer(std::string_view name, int index) {
  const std::string layer = context_.nodes->ResolveLayerName(name);
  const SceneNode* const node = context_.nodes->FindNode(layer);
  const int current = LayerIndex(layer);
  if (!node || current < 0) return false;

  const int target = std::clamp(index, 0, static_cast<int>(LayerCount()) - 1);
  if (target != current) {
    const std::size_t fromRank = *NodeRank(layer), toRank = RankOfIndex(static_cast<std::size_t>(target));
    const auto from = order_.begin() + static_cast<std::ptrdiff_t>(fromRank);
    const auto to = order_.begin() + static_cast<std::ptrdiff_t>(toRank);
    if (current < target)
      std::rotate(from, from + 1, to + 1);
    else
      std::rotate(to, from, from + 1);
    OrderChanged(std::min(fromRank, toRank));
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
  for (std::size_t i = place; i-- > 0 && !sibling;) sibling = findSibling(order_[i]->first);
  const std::ptrdiff_t behind = sibling ? 1 : 0;
  for (std::size_t i = place + 1; i < order_.size() && !sibling; ++i) sibling = findSibling(order_[i]->first);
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
  Erase(nodeSortOrders_, layer);
  const auto entry = ranks_.find(layer);
  if (entry == ranks_.end()) return;
  if (order_[entry->second] != &*entry) Order();  // gaps move nobody, so it seldom comes to this
  order_[entry->second] = nullptr;
  std::erase(templates_, &*entry);
  OrderChanged(entry->second);
  ranks_.erase(entry);
}

void LayerOrder::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  const std::optional<std::size_t> rank = NodeRank(layer);
  if (!rank) return;
  restorers.push_back(
      [this, name = std::string(layer), place = *rank] { Insert(name, std::min(place, Order().size())); });
}

}  // namespace zadaradud
