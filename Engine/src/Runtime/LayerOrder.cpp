#include "Runtime/LayerOrder.h"

#include <utility>

#include "Runtime/CursorEvents.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/ScriptSchedule.h"

namespace zadaradud {

void LayerOrder::AppendLayer(std::string name) {
  layerOrder_.push_back(std::move(name));
  OrderChanged();
}

void LayerOrder::OrderChanged() {
  ranksValid_ = false;
  context_.cursor->ForgetCursorBlocker();
  context_.scripts->LayerOrderChanged();
}

std::optional<std::size_t> LayerOrder::NodeRank(std::string_view layer) const {
  if (!ranksValid_) {
    ranks_.clear();
    for (std::size_t i = 0; i < layerOrder_.size(); ++i) ranks_.try_emplace(layerOrder_[i], i);
    ranksValid_ = true;
  }
  const std::size_t* rank = Find(ranks_, layer);
  return rank ? std::optional(*rank) : std::nullopt;
}

}  // namespace zadaradud
