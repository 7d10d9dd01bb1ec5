#pragma once

#include <cstddef>
#include <span>
#include <utility>
#include <vector>

#include "Scene/MetalRender/FrameWork.h"
#include "Scene/MetalRender/Shortcuts/PassOutcome.h"
#include "Scene/MetalRender/Shortcuts/TradePlan.h"
#include "Scene/MetalRender/Targets/SceneTargets.h"

namespace zadaradud::metal {

// Carries out a TradePlan: moves textures between the names of targets while a frame is encoded, and moves them back
// when that frame is dropped. It encodes nothing itself. On the render thread; frames allocate nothing.
class TextureTrades {
 public:
  using Texture = SceneTargets::Texture;
  struct Copy {
    const Texture& from;
    const Texture& to;
  };
  enum class CopyIs { ToBeMade, Traded, WithoutImage };

  TextureTrades(const CompiledGraph& graph, SceneTargets& targets) : graph_(graph), targets_(targets) {}

  // Pooled destinations give up their textures. The plan holds until the targets are allocated again.
  void adopt(TradePlan plan);
  void release();
  void followOrder() { RefreshTradeOrder(graph_, plan_); }
  const TradePlan& plan() const { return plan_; }

  // A frame: beginFrame; for each step beforeStep, and atCopy if it is a copy; afterLastStep; keepFrame or undoFrame.
  void beginFrame(std::span<const PassOutcome> outcomes);
  // Answers with the copy that gives the step's target its picture back, if it was traded away and is needed.
  std::optional<Copy> beforeStep(std::size_t step);
  CopyIs atCopy(std::size_t pass, FrameWork& work);
  void afterLastStep() { exchangeBefore(graph_.passes.size()); }
  void keepFrame();
  void undoFrame();

  // Between frames: what the sources of copy trades lack, for whoever is about to look at them outside of the plan.
  std::vector<Copy> unsettled() const;
  void settled();

 private:
  struct Ends {
    Texture *source = nullptr, *destination = nullptr;
    bool pending = false;  // the source's picture is with the destination
    bool pendingAtFrameStart = false;
  };
  struct Spare {
    Texture texture;
    std::size_t freeFrom = 0;  // a step of this frame
  };

  bool sourceCanDoWithout(const FeedbackSwap& swap) const;
  CopyIs usePool(std::size_t swap, FrameWork& work);
  void exchange(Texture& a, Texture& b);
  void exchangeBefore(std::size_t step);

  const CompiledGraph& graph_;
  SceneTargets& targets_;

  TradePlan plan_;
  std::vector<Ends> ends_;                          // by swap
  std::vector<std::optional<std::size_t>> swapOf_;  // by pass
  std::vector<std::size_t> settling_;               // the swaps that may have to be settled
  std::vector<std::vector<Spare>> spares_;          // by pool

  std::span<const PassOutcome> outcomes_;
  std::vector<std::size_t> deferredTrades_;
  std::vector<std::pair<Texture*, Texture*>> swapsThisFrame_;
};

}  // namespace zadaradud::metal
