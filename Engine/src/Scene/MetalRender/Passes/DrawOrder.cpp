#include "Scene/MetalRender/Passes/DrawOrder.h"

#include <algorithm>
#include <limits>
#include <numeric>
#include <unordered_map>
#include <unordered_set>

#include "Scene/MetalRender/Passes/OrderedLoads.h"
#include "Scene/RenderCommon/LayerDepth.h"
#include "Scene/RenderCommon/SceneTree.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {

void DrawOrder::compile(Scene& scene, CompiledGraph& graph, const SceneTargets& targets) {
  release();
  graph.order.clear();
  graph.steps.clear();
  graph.layersMove = false;
  if (!scene.transparentSorting && scene.compositeLayers.empty() && !scene.reflection.active) return;

  graph.order.resize(graph.passes.size());
  std::iota(graph.order.begin(), graph.order.end(), 0);
  graph.steps = graph.order;
  const std::string_view output = scene.ResolveRenderTargetName(kOutputTarget);
  const auto first = std::ranges::find_if(graph.passes, [output](const ScenePassDescription& pass) {
    return pass.kind == MetalPassKind::Draw && pass.target == output;
  });
  outputLoadsOnFirstDraw_ = first != graph.passes.end() && first->loadAction == gpu::Load::Load;

  if (scene.transparentSorting) {
    collectLayers(scene);
    collectPasses(scene, graph);
    noteHiddenMeshes(scene);
  }
  graph.layersMove = !layers_.empty();
  if (graph.layersMove) outputLoadsOnFirstDraw_ = outputIsLoadedFirst(graph, output);
  DecideOrderedLoads(scene, graph, targets, outputLoadsOnFirstDraw_);
  refresh(scene, graph, targets);
}

bool DrawOrder::refresh(Scene& scene, CompiledGraph& graph, const SceneTargets& targets) {
  if (layers_.empty() || !measureDepths(scene)) return false;
  sortLayers();

  bool changed = placePasses(main_, graph);
  changed |= placePasses(reflection_, graph);
  for (std::size_t i = 0; i < layers_.size(); ++i)
    if (std::exchange(numbers_[i], layers_[i].number) != layers_[i].number) changed = true;
  if (!changed) return false;

  rewriteSceneOrder(scene);
  outputLoadsOnFirstDraw_ = outputIsLoadedFirst(graph, scene.ResolveRenderTargetName(kOutputTarget));
  DecideOrderedLoads(scene, graph, targets, outputLoadsOnFirstDraw_);
  return true;
}

void DrawOrder::collectLayers(Scene& scene) {
  const SceneTree tree(scene);
  std::unordered_set<const SceneNode*> seen;
  for (std::size_t i = 0; i < scene.transparentOrder.size(); ++i) {
    const auto listed = scene.transparentOrder[i].lock();
    SceneNode* const node = listed ? tree[listed.get()].owner : nullptr;
    if (!node || !seen.insert(node).second) continue;
    const bool byDepth = node->drawFlags.sortClass != 0;
    node->drawFlags.positionWatched = node->drawFlags.sortClass == 1;
    layers_.push_back(
        {node, LayerPlace(scene, *node, i), layers_.size(), std::numeric_limits<float>::quiet_NaN(), byDepth, false});
    listPlaces_.push_back(i);
    listNodes_.push_back(listed);
  }
  for (const Layer& layer : layers_)
    for (SceneNode* above = layer.node->Parent(); above; above = above->Parent())
      above->drawFlags.positionWatched |= layer.node->drawFlags.positionWatched;
  merged_ = layers_;
  numbers_.resize(layers_.size());
  std::iota(numbers_.begin(), numbers_.end(), 0);
}

void DrawOrder::collectPasses(const Scene& scene, const CompiledGraph& graph) {
  std::unordered_map<const SceneNode*, std::size_t> numbers;
  for (const Layer& layer : layers_) numbers.emplace(layer.node, layer.number);
  main_.passes.resize(layers_.size());
  if (scene.reflection.active && scene.reflectionContent) reflection_.passes.resize(layers_.size());
  for (std::size_t i = 0; i < graph.passes.size(); ++i) {
    const ScenePassDescription& pass = graph.passes[i];
    const auto owner = numbers.find(pass.owner);
    View& view = pass.reflectionCamera ? reflection_ : main_;
    if (owner == numbers.end() || pass.depthOnly || view.passes.empty()) continue;
    view.passes[owner->second].push_back(i);
    view.steps.push_back(i);
  }
}

void DrawOrder::noteHiddenMeshes(const Scene& scene) {
  std::unordered_map<const SceneNode*, Layer*> byNode;
  for (Layer& layer : layers_) byNode.emplace(layer.node, &layer);
  for (const auto& omitted : scene.omittedNodes) {
    const auto node = omitted.lock();
    if (!node || !SubtreeHasMesh(*node)) continue;
    for (const SceneNode* above = node.get(); above; above = above->Parent()) {
      const auto layer = byNode.find(above);
      if (layer == byNode.end()) continue;
      layer->second->holdsHiddenMesh = true;
      break;
    }
  }
}

// False when every layer lies where it was: the usual case, found without looking at any of them.
bool DrawOrder::measureDepths(const Scene& scene) {
  const LayerDepth depth(scene);
  bool moved = false;
  if (scene.sceneGraph) {
    moved = scene.sceneGraph->drawFlags.positionChanged;
    scene.sceneGraph->drawFlags.positionChanged = false;
  }
  if (measured_ && !moved && depth.direction() == direction_) return false;
  measured_ = true;
  direction_ = depth.direction();

  bool changed = false;
  for (Layer& layer : layers_) {
    for (SceneNode* node = layer.node; node; node = node->Parent()) node->drawFlags.positionChanged = false;
    const float now = layer.sortedByDepth ? depth.of(*layer.node) : 0;
    if (now != layer.depth) changed = true;
    layer.depth = now;
  }
  return changed;
}

// Merges runs of growing length between two lists that exist already, so that a camera in motion allocates nothing.
void DrawOrder::sortLayers() {
  const auto before = [](const Layer& a, const Layer& b) {
    if (a.sortedByDepth != b.sortedByDepth) return b.sortedByDepth;
    return a.sortedByDepth ? a.depth > b.depth : a.place < b.place;
  };
  const auto size = static_cast<std::ptrdiff_t>(layers_.size());
  for (std::ptrdiff_t width = 1; width < size; width *= 2) {
    for (std::ptrdiff_t start = 0; start < size; start += 2 * width) {
      const auto first = layers_.begin() + start, middle = layers_.begin() + std::min(start + width, size),
                 last = layers_.begin() + std::min(start + 2 * width, size);
      std::merge(first, middle, middle, last, merged_.begin() + start, before);
    }
    layers_.swap(merged_);
  }
}

bool DrawOrder::placePasses(const View& view, CompiledGraph& graph) const {
  if (view.passes.empty()) return false;
  bool changed = false;
  std::size_t next = 0;
  for (const Layer& layer : layers_) {
    for (const std::size_t pass : view.passes[layer.number]) {
      const std::size_t step = view.steps[next++];
      changed |= std::exchange(graph.order[step], pass) != pass;
      graph.steps[pass] = step;
    }
  }
  return changed;
}

// The next render graph of this scene begins with the order found here.
void DrawOrder::rewriteSceneOrder(Scene& scene) const {
  for (std::size_t i = 0; i < layers_.size(); ++i)
    if (listPlaces_[i] < scene.transparentOrder.size())
      scene.transparentOrder[listPlaces_[i]] = listNodes_[layers_[i].number];
}

// Whether something hidden would be drawn before the first layer that draws into the output: then that layer does not
// begin the picture, and has to keep what is there.
bool DrawOrder::outputIsLoadedFirst(const CompiledGraph& graph, std::string_view output) const {
  for (const Layer& layer : layers_) {
    if (layer.holdsHiddenMesh) return true;
    if (std::ranges::any_of(main_.passes[layer.number],
                            [&](std::size_t pass) { return graph.passes[pass].target == output; }))
      return false;
  }
  return false;
}

}  // namespace zadaradud::metal
