// Which layer comes before which: for scripts, for the cursor and, when the scene asks for it, for drawing.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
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
  const std::string* FirstLayerOf(const StringSet& layers) const;     // null when none of them is here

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
  using Entry = std::pair<const std::string, std::size_t>;  // a name and its rank

  const std::vector<Entry*>& Order() const;  // closes the gaps first, and makes all ranks right
  void Insert(std::string name, std::size_t rank);
  void OrderChanged(std::size_t from);  // the first rank that may be wrong now
  std::size_t RankOfIndex(std::size_t index) const;
  bool SortBesideSiblings(std::string_view layer, const SceneNode& node);

  SceneRuntimeContext& context_;
  // Layers come and go by the thousand: neither looks up another name, and ranks are counted when next asked for.
  StringMap<std::size_t> ranks_;
  mutable std::vector<Entry*> order_;            // of ranks_; null where a layer went
  mutable std::size_t settled_ = 0;              // so many at its front are there, and know their ranks
  mutable std::vector<const Entry*> templates_;  // by rank
  StringMap<std::int32_t> nodeSortOrders_;
};

}  // namespace zadaradud
