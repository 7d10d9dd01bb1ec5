#pragma once

#include <string>
#include <vector>

#include "Scene/MetalRender/Passes/CompiledGraph.h"
#include "Scene/MetalRender/Passes/OpenRenderPass.h"
#include "Scene/MetalRender/Shortcuts/FrameShortcuts.h"
#include "Scene/MetalRender/Surface/Presentation.h"
#include "Scene/MetalRender/Targets/SceneTargets.h"
#include "Scene/MetalRender/Textures/SceneTextures.h"

namespace zadaradud::metal {

// Whether a pass's layer shows. A hidden layer with a composite of its own is drawn there all the same, because other
// layers may use the picture; but not in the composition around it.
bool LayerIsDrawn(const ScenePassDescription& pass);

// Whether a pass has something to draw this frame.
bool PassDraws(const CompiledGraph& graph, std::size_t pass);

// Turns the passes of a compiled graph into GPU commands, in their order: copies, clears and draws. Once per frame, on
// the render thread.
class PassEncoder {
 public:
  PassEncoder(const CompiledGraph& graph, const SceneTargets& targets, SceneTextures& textures,
              FrameShortcuts& shortcuts, const Presentation& presentation)
      : graph_(graph), targets_(targets), textures_(textures), shortcuts_(shortcuts), presentation_(presentation) {}

  // After the shortcuts have begun the frame. False, with a text for a person, when the frame has to be dropped.
  bool encode(gpu::CommandBuffer& commands, Scene& scene, std::size_t frameSlot, FrameWork& work, std::string& error);

 private:
  struct Frame {
    gpu::CommandBuffer& commands;
    Scene& scene;
    std::size_t slot;
    FrameWork& work;
  };

  bool encodePass(const Frame& frame, std::size_t step, std::string& error);
  bool encodeCopy(const Frame& frame, std::size_t pass, std::string& error);
  bool blit(const Frame& frame, const TextureTrades::Copy& copy, std::string_view label, std::string& error);
  bool enterRenderPass(const Frame& frame, std::size_t pass, std::string& error);
  gpu::RenderPassDesc describeRenderPass(const Frame& frame, std::size_t pass,
                                         const OpenRenderPass::Attachments& attachments);
  void draw(const Frame& frame, std::size_t pass);
  void bindTextures(const Frame& frame, const ScenePassDescription& description, const PreparedPass& pass);
  bool generateMipmaps(const Frame& frame, std::size_t pass, std::string& error);
  void close() { open_.close(targets_.stores()); }
  std::string label(std::size_t pass) const;  // "" unless somebody wants to read it

  const CompiledGraph& graph_;
  const SceneTargets& targets_;
  SceneTextures& textures_;
  FrameShortcuts& shortcuts_;
  const Presentation& presentation_;

  OpenRenderPass open_;
  std::vector<const gpu::Texture*> attachedDepths_;  // in this frame; each is cleared when it is attached first
};

}  // namespace zadaradud::metal
