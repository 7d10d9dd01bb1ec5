#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "Scene/MetalRender/Shortcuts/ElidedCopies.h"
#include "Scene/MetalRender/Shortcuts/KeptPictures.h"
#include "Scene/MetalRender/Shortcuts/TextureTrades.h"

namespace zadaradud::metal {

// Work that a frame need not do because nobody would see the difference. It owns the plans, makes them in the order in
// which they depend on each other, and tells the pass encoder what each pass comes to. On the render thread.
//
// Elided copies, kept pictures and trades follow the switch of the whole process, SceneOptimizationEnabled(); the
// others have switches of their own.
class FrameShortcuts {
 public:
  FrameShortcuts(const RendererSwitches& switches, const GpuContext& gpu, CompiledGraph& graph, SceneTargets& targets,
                 const SceneTextures& textures, const MetalVideoTextures& videos)
      : switches_(switches), gpu_(gpu), graph_(graph), targets_(targets), kept_(switches, graph, textures, videos) {}

  // With every compilation and resize: the first before the targets are allocated, the second once the draws are
  // prepared and before the targets get their first clear. It leaves the passes bound.
  const render::CopyAliases& planCopyElision(const Scene& scene);
  void planTargets(Scene& scene);
  void release();

  // Between frames.
  bool optimizing() const { return optimizing_; }  // what the switch said when the plans were made
  bool switchWasTurned() const;
  // Plans anew; targets keep their pictures. After a failure the switch counts as turned, and no frame can be drawn.
  bool applySceneOptimizationSetting(Scene& scene, std::string& error);
  void followOrder();
  void invalidate() { kept_.invalidate(); }  // the next frame differs, for reasons that no pass can tell
  // Gives every target the picture that it would have without shortcuts, as far as a later frame could see it. The work
  // is committed at once, since the next frame may be dropped.
  bool settle(std::string& error);
  void holdTargetsForRebuild();

  // A frame: beginFrame when its uniforms are written, and one of the other two however it ends. False when the frame
  // is the one that is there: then there is nothing to encode.
  bool beginFrame(std::size_t frameSlot, FrameWork& work);
  void keepFrame();
  void undoFrame();

  std::uint32_t demandReasons() const { return kept_.demandReasons(); }

  // While its passes are encoded.
  const PassOutcome& outcome(std::size_t pass) const { return outcomes_[pass]; }
  bool copyIsElided(std::size_t pass) const { return pass < elided_.passes.size() && elided_.passes[pass]; }
  TextureTrades& trades() { return trades_; }
  const RendererSwitches& switches() const { return switches_; }

 private:
  PassList listPasses(const Scene& scene) const;
  void planFrames(Scene& scene, bool shareTextures);
  void shareTargetImages(PassList& list);
  TradePlan planTrades(const PassList& list) const;
  PassOutcome judge(std::size_t pass, const std::byte* uniforms, FrameWork& work);

  const RendererSwitches& switches_;
  const GpuContext& gpu_;
  CompiledGraph& graph_;
  SceneTargets& targets_;

  bool optimizing_ = false;
  bool planned_ = false;
  ElidedCopies elided_;
  KeptPictures kept_;
  TextureTrades trades_{graph_, targets_};
  std::vector<PassOutcome> outcomes_;
};

}  // namespace zadaradud::metal
