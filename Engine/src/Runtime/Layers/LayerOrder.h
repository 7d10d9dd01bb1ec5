// Which layer comes before which: for scripts, for the cursor and, when the scene asks for it, for drawing.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;

class LayerOrder {
 public:
  explicit LayerOrder(SceneRuntimeContext& context) : context_(context) {}

  void AppendLayer(std::string name);  // for the registry, which keeps each name once
  void SetLayerOrder(std::vector<std::string> names);
  // Positions leave out the templates that new layers are made from.
  std::size_t LayerCount() const;
  std::string LayerNameAt(std::size_t index) const;  // empty past the end
  int LayerIndex(std::string_view name) const;       // -1 for none
  bool SortLayer(std::string_view name, int index);
  std::optional<std::size_t> NodeRank(std::string_view layer) const;  // the position with all of them
  const std::vector<std::string>& AllLayers() const { return layerOrder_; }

  // Among the nodes of the same parent.
  std::int32_t NodeSiblingIndex(std::string_view name) const;
  bool SortNode(std::string_view name, std::int32_t index);

  // The order that the author gave; it holds while customSortActive is set.
  void RegisterNodeSortOrder(std::string name, std::int32_t order);
  std::optional<std::int32_t> NodeSortOrder(std::string_view name) const;
  bool SetNodeSortOrder(std::string_view name, std::int32_t order);
  bool customSortActive = false;

  Vector3f NodeSortingOrigin(const SceneNode& node) const;  // the point that tells how deep a layer lies

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  struct Ranks {
    struct Rank {
      std::size_t all;
      int visible;  // -1 for a template
    };
    std::unordered_map<std::string_view, Rank> layers;
    std::vector<std::size_t> visible;  // positions in layerOrder_
  };
  const Ranks& GetRanks() const;
  void OrderChanged();  // after every change of layerOrder_
  bool SortBesideSiblings(std::string_view layer, const SceneNode& node);

  SceneRuntimeContext& context_;
  std::vector<std::string> layerOrder_;
  mutable std::optional<Ranks> ranks_;  // made when they are next asked for; its names are those of layerOrder_
  StringMap<std::int32_t> nodeSortOrders_;
};

}  // namespace zadaradud
