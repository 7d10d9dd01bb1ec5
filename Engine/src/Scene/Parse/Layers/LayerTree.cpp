#include "Scene/Parse/Layers/LayerTree.h"

#include <algorithm>
#include <map>
#include <unordered_map>
#include <utility>
#include <vector>

#include "Scene/Parse/ParseContext.h"
#include "Scene/Puppet/WPPuppet.h"
#include "Scene/Scene.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

constexpr std::size_t kRoot = SIZE_MAX;
using Parents = std::vector<std::size_t>;  // of each layer, as places in the list of layers

Parents FindParents(const std::deque<ParsedLayer>& layers) {
  constexpr std::int32_t kNoParent = -1;  // also where an object has that id
  constexpr std::size_t kAmbiguous = kRoot - 1;
  std::unordered_map<std::int32_t, std::size_t> places;
  for (std::size_t i = 0; i < layers.size(); ++i)
    if (layers[i].id != 0 && !places.try_emplace(layers[i].id, i).second) places[layers[i].id] = kAmbiguous;

  Parents parents(layers.size(), kRoot);
  for (std::size_t i = 0; i < layers.size(); ++i) {
    if (layers[i].parentId == kNoParent || layers[i].parentId == layers[i].id) continue;
    const auto found = places.find(layers[i].parentId);
    if (found != places.end() && found->second != kAmbiguous) parents[i] = found->second;
  }
  return parents;
}

// Layers that lead into a circle keep their parents; those of the circle lose them.
void BreakCircles(Parents& parents) {
  std::vector<std::size_t> walkOf(parents.size(), kRoot);
  std::vector<std::size_t> circle;
  for (std::size_t start = 0; start < parents.size(); ++start) {
    std::size_t at = start;
    while (at != kRoot && walkOf[at] == kRoot) {
      walkOf[at] = start;
      at = parents[at];
    }
    if (at == kRoot || walkOf[at] != start) continue;
    circle.clear();
    for (std::size_t member = at; circle.empty() || member != at; member = parents[member]) circle.push_back(member);
    for (const std::size_t member : circle) parents[member] = kRoot;
  }
}

// The layer's parent among the layers, found by its node.
const ParsedLayer* ParentOf(const ParsedLayer& layer,
                            const std::unordered_map<const SceneNode*, ParsedLayer*>& byNode) {
  const auto found = byNode.find(layer.node->Parent());
  return found == byNode.end() ? nullptr : found->second;
}

std::optional<WPShaderValueUpdater::PuppetAttachment> FindAttachment(const WPPuppet& puppet, const ParsedLayer& child) {
  const auto found = std::ranges::find(puppet.attachments, child.attachment, &WPPuppet::Attachment::name);
  if (found == puppet.attachments.end() || found->bone >= puppet.bones.size()) return std::nullopt;
  return WPShaderValueUpdater::PuppetAttachment{child.node.get(), found->bone,
                                                puppet.bones[found->bone].bindModel * found->matrix,
                                                static_cast<std::int32_t>(found - puppet.attachments.begin())};
}

}  // namespace

void LinkLayers(ParseContext& ctx) {
  Parents parents = FindParents(ctx.layers);
  BreakCircles(parents);
  for (std::size_t i = 0; i < parents.size(); ++i) {
    SceneNode& parent = parents[i] == kRoot ? *ctx.scene->sceneGraph : *ctx.layers[parents[i]].node;
    parent.AppendChild(ctx.layers[i].node);
  }
}

void AttachLayersToPuppets(ParseContext& ctx) {
  if (!ctx.shaderValueUpdater) return;
  std::unordered_map<const SceneNode*, ParsedLayer*> byNode;
  for (ParsedLayer& layer : ctx.layers)
    if (layer.puppet) byNode.emplace(layer.node.get(), &layer);
  if (byNode.empty()) return;

  std::map<std::size_t, std::pair<const ParsedLayer*, std::vector<WPShaderValueUpdater::PuppetAttachment>>> attached;
  for (const ParsedLayer& layer : ctx.layers) {
    const ParsedLayer* const parent = layer.attachment.empty() ? nullptr : ParentOf(layer, byNode);
    if (!parent) continue;
    if (const auto attachment = FindAttachment(*parent->puppet, layer)) {
      auto& [puppetLayer, list] = attached[parent->index];
      puppetLayer = parent;
      list.push_back(*attachment);
    }
  }
  for (auto& [index, entry] : attached)
    ctx.shaderValueUpdater->RegisterPuppetAttachments(entry.first->puppetLayer, std::move(entry.second));
}

void AlignEffectOutputs(ParseContext& ctx) {
  for (const ParsedLayer& layer : ctx.layers)
    if (layer.effectLayer) layer.effectLayer->FinalNode().SetTransformFromMatrix(layer.node->WorldTrans());
}

}  // namespace zadaradud
