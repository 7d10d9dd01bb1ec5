#include "Scene/RenderCommon/SceneWalk.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/DrawnPlace.h"
#include "Scene/RenderCommon/LayerDepth.h"
#include "Scene/Scene.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

template <class Key, class Entry>
std::vector<Entry> StableSorted(std::vector<std::pair<Key, Entry>> keyed) {
  std::ranges::stable_sort(keyed, {}, &std::pair<Key, Entry>::first);
  std::vector<Entry> sorted;
  sorted.reserve(keyed.size());
  for (const auto& each : keyed) sorted.push_back(each.second);
  return sorted;
}

}  // namespace

SceneWalk::SceneWalk(Scene& scene, const SceneTree& tree, GraphRecorder& recorder, DrawEmitter& emitter,
                     bool customSorting, bool trackOwners)
    : scene_(scene),
      tree_(tree),
      recorder_(recorder),
      emitter_(emitter),
      customSorting_(customSorting),
      trackOwners_(trackOwners) {}

void SceneWalk::walkScene() {
  if (!scene_.sceneGraph) return;
  steps_.push_back({Step::Kind::Visit, &scene_.sceneGraph});
  while (!steps_.empty()) {
    const Step step = steps_.back();
    steps_.pop_back();
    run(step);
  }
}

void SceneWalk::run(const Step& step) {
  switch (step.kind) {
    case Step::Kind::Visit:
      return visit(*step.node, true);
    case Step::Kind::VisitAlone:
      return visit(*step.node, false);
    case Step::Kind::EnterOwner:
      recorder_.enterOwner(step.owner);
      if (!recorder_.reflectionMode) transparentOrder.push_back(*step.node);
      return;
    case Step::Kind::SetOwner:
      recorder_.currentOwner = step.owner;
      return;
    case Step::Kind::SetGroupDepth:
      emitter_.groupDepth = step.depth;
      return;
    case Step::Kind::SetCompositeDepth:
      compositeDepth_ = step.depth;
      return;
    case Step::Kind::ClearChainInput:
      return emitter_.clearChainInput(*step.layer);
    case Step::Kind::DrawChain:
      return emitter_.drawChain(**step.node, *step.layer);
  }
}

// Steps are taken from the back, so what comes last is planned first.
void SceneWalk::visit(const Shared& node, bool recurse) {
  if (!node) return;
  steps_.push_back({Step::Kind::SetOwner, nullptr, nullptr, recorder_.currentOwner});
  steps_.push_back({Step::Kind::SetCompositeDepth, nullptr, nullptr, nullptr, compositeDepth_});
  if (trackOwners_ && node != scene_.sceneGraph) {
    if (compositeDepth_ == 0) recorder_.currentOwner = tree_[node.get()].owner;
    if (tree_.drawsOwnComposite(node.get()) && !(recorder_.reflectionMode && CoversScreen(*node))) ++compositeDepth_;
  }

  if (leaveOutWhileHidden(node)) return;
  const Mirrored part = mirrored(*node);
  if (part == Mirrored::Drawn) draw(node);
  if (recurse && part != Mirrored::Nothing) planChildren(*node);
}

bool SceneWalk::leaveOutWhileHidden(const Shared& node) {
  const SceneTree::Facts& facts = tree_[node.get()];
  if (!facts.omitted) return false;
  scene_.omittedNodes.push_back(node);
  if (!recorder_.outputWritten && !hiddenMeshBeforeOutput) hiddenMeshBeforeOutput = SubtreeHasMesh(*node);
  return !facts.producing;  // others may still need its picture
}

SceneWalk::Mirrored SceneWalk::mirrored(SceneNode& node) const {
  const bool composite = tree_.drawsOwnComposite(&node);
  if (!recorder_.reflectionMode || &node == scene_.sceneGraph.get()) return Mirrored::Drawn;
  if (CoversScreen(node)) return Mirrored::ChildrenOnly;
  // What is inside a layer's composite comes and goes with that layer.
  if (compositeDepth_ != 0 && !(compositeDepth_ == 1 && composite)) return Mirrored::Drawn;

  const SceneNode& layer = *tree_[&node].owner;
  const bool sorted = scene_.transparentSorting && !customSorting_ && layer.drawFlags.sortClass != 0;
  const bool shows = sorted || (layer.reflectionClass != ReflectionClass::None && !IsMirror(layer));
  if (shows && !layer.excludedFromReflection) return Mirrored::Drawn;
  return composite && !node.compositeOnly ? Mirrored::Nothing : Mirrored::ChildrenOnly;
}

// Draws what comes before the children at once, and plans what comes after them.
void SceneWalk::draw(const Shared& node) {
  SceneImageEffectLayer* const layer = node->mesh ? ActiveEffectLayer(scene_, *node) : nullptr;
  const bool composite = tree_.drawsOwnComposite(node.get());
  if (!layer) {
    if (node->mesh && !node->suppressOwnDraw)
      emitter_.drawNode(
          {node.get(), node.get(), node->id, std::string(kOutputTarget), node->Parent(), "", DrawRole::Layer});
  } else if (composite || node->suppressOwnDraw) {
    if (!node->suppressOwnDraw) {
      emitter_.drawCard(*node, *layer, true);
    } else if (composite) {
      emitter_.clearComposition(*node);
    }
    steps_.push_back({Step::Kind::DrawChain, &node, layer});
    if (!composite) steps_.push_back({Step::Kind::ClearChainInput, nullptr, layer});
  } else {
    emitter_.drawCard(*node, *layer, false);
    emitter_.drawChain(*node, *layer);
  }
}

void SceneWalk::planChildren(SceneNode& parent) {
  const int before = emitter_.groupDepth;
  const int depth = before + (parent.noCopyBackground ? 1 : 0);
  const bool byDepth = !customSorting_ && scene_.transparentSorting && &parent == scene_.sceneGraph.get();
  const auto planned = std::ssize(steps_);
  if (customSorting_ || byDepth) {
    for (const Entry& entry : customSorting_ ? customSortedChildren(parent) : transparentSortedChildren(parent)) {
      if (byDepth) steps_.push_back({Step::Kind::EnterOwner, entry.node, nullptr, tree_[entry.node->get()].owner});
      steps_.push_back({Step::Kind::SetGroupDepth, nullptr, nullptr, nullptr, depth + entry.groupDepth});
      steps_.push_back(
          {tree_.drawsOwnComposite(entry.node->get()) ? Step::Kind::Visit : Step::Kind::VisitAlone, entry.node});
    }
    if (byDepth) steps_.push_back({Step::Kind::SetOwner});
  } else {
    if (depth != before) steps_.push_back({Step::Kind::SetGroupDepth, nullptr, nullptr, nullptr, depth});
    for (const Shared& child : parent.Children()) steps_.push_back({Step::Kind::Visit, &child});
  }
  steps_.push_back({Step::Kind::SetGroupDepth, nullptr, nullptr, nullptr, before});
  std::reverse(steps_.begin() + planned, steps_.end());
}

// All descendants, parents first. The subtree of a layer that draws its own composite stays with that layer.
std::vector<SceneWalk::Entry> SceneWalk::flatten(SceneNode& parent) const {
  std::vector<Entry> entries, open;
  const auto add = [&open](const SceneNode& node, int depth) {
    const std::vector<Shared>& children = node.Children();
    for (auto child = children.rbegin(); child != children.rend(); ++child)
      if (*child) open.push_back({&*child, depth});
  };
  add(parent, 0);
  while (!open.empty()) {
    const Entry entry = open.back();
    open.pop_back();
    entries.push_back(entry);
    const SceneNode& node = **entry.node;
    if (!tree_.drawsOwnComposite(&node)) add(node, entry.groupDepth + (node.noCopyBackground ? 1 : 0));
  }
  return entries;
}

std::vector<SceneWalk::Entry> SceneWalk::customSortedChildren(SceneNode& parent) const {
  using Key = std::pair<std::int32_t, std::size_t>;  // the author's order, then the layer's place
  const LayerOrder& order = *scene_.runtime->order;
  const std::size_t layers = order.LayerCount();
  std::vector<std::pair<Key, Entry>> keyed;
  for (const Entry& entry : flatten(parent)) {
    const std::string& name = (*entry.node)->name;
    const int index = order.LayerIndex(name);
    const std::size_t place = index < 0 ? layers + keyed.size() : static_cast<std::size_t>(index);
    keyed.push_back({{order.NodeSortOrder(name).value_or(0), place}, entry});
  }
  return StableSorted(std::move(keyed));
}

std::vector<SceneWalk::Entry> SceneWalk::transparentSortedChildren(SceneNode& parent) const {
  // Opaque layers by their place; translucent ones after them, the farthest first, and in the last build's order where
  // they are equally far.
  using Key = std::tuple<bool, float, std::size_t>;
  std::unordered_map<const SceneNode*, std::size_t> lastOrder;
  for (std::size_t i = 0; i < scene_.transparentOrder.size(); ++i)
    if (const Shared node = scene_.transparentOrder[i].lock()) lastOrder[node.get()] = i;

  const LayerDepth depth(scene_);
  std::vector<std::pair<Key, Entry>> keyed;
  for (const Entry& entry : flatten(parent)) {
    const SceneNode& layer = *tree_[entry.node->get()].owner;
    const std::size_t place = LayerPlace(scene_, layer, keyed.size());
    if (layer.drawFlags.sortClass == 0) {
      keyed.push_back({{false, 0.0f, place}, entry});
      continue;
    }
    const auto last = lastOrder.find(&layer);
    const float distance = depth.of(layer);
    const std::size_t lastPlace = last != lastOrder.end() ? last->second : place + scene_.transparentOrder.size();
    keyed.push_back({{true, std::isnan(distance) ? 0.0f : -distance, lastPlace}, entry});
  }
  return StableSorted(std::move(keyed));
}

}  // namespace zadaradud
