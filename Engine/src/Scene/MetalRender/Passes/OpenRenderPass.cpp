#include "Scene/MetalRender/Passes/OpenRenderPass.h"

#include <algorithm>

#include "Scene/MetalRender/GpuLabels.h"
#include "Scene/MetalRender/Passes/AttachmentStores.h"

namespace zadaradud::metal {

bool OpenRenderPass::accepts(const Attachments& attachments, const Clearing& clearing) const {
  if (!encoder_ || attachments != attachments_) return false;
  return !clearing.clears || (!drew_ && clearing == clearing_);
}

bool OpenRenderPass::open(gpu::CommandBuffer& commands, const gpu::RenderPassDesc& pass, const Attachments& attachments,
                          const Clearing& clearing, std::string label) {
  encoder_ = commands.render(pass);
  if (!encoder_) return false;
  attachments_ = attachments;
  clearing_ = clearing;
  colourStore_ = pass.color.store;
  depthStore_ = pass.depth.store;
  resolvesDepth_ = pass.depth.resolve != nullptr;
  drew_ = false;
  viewport_ = {};
  depthState_ = nullptr;
  labels_.clear();
  join(std::move(label));
  return true;
}

void OpenRenderPass::join(std::string label) {
  if (!label.empty()) labels_.push_back(std::move(label));
}

void OpenRenderPass::setViewport(std::int64_t x, std::int64_t y, std::int64_t width, std::int64_t height) {
  const std::array viewport{x, y, width, height};
  if (viewport == viewport_) return;
  viewport_ = viewport;
  const auto side = [](std::int64_t value) { return static_cast<std::uint32_t>(std::max<std::int64_t>(value, 0)); };
  encoder_->setViewport(double(x), double(y), double(width), double(height));
  encoder_->setScissor(side(x), side(y), side(width), side(height));
}

void OpenRenderPass::setDepthState(const gpu::Ref<gpu::DepthState>& state) {
  if (state == depthState_) return;
  depthState_ = state;
  encoder_->setDepthState(state);
}

void OpenRenderPass::close(const AttachmentStores& stores) {
  if (!encoder_) return;
  if (!labels_.empty()) encoder_->setLabel(GpuLabel(MergedPassLabel(labels_)));
  if (depthStore_ == gpu::Store::Unknown) {
    const bool needed = stores.depthNeededAfter(attachments_.depth.get(), lastStep_);
    if (resolvesDepth_)
      encoder_->setDepthStore(needed ? gpu::Store::StoreAndResolve : gpu::Store::Resolve);
    else
      encoder_->setDepthStore(needed ? gpu::Store::Store : gpu::Store::DontCare);
  }
  if (colourStore_ == gpu::Store::Unknown) {
    const bool needed = stores.multisampledNeededAfter(attachments_.colour.get(), lastStep_);
    encoder_->setColorStore(needed ? gpu::Store::StoreAndResolve : gpu::Store::Resolve);
  }
  encoder_->end();
  encoder_ = nullptr;
  attachments_ = {};
  depthState_ = nullptr;
}

std::string MergedPassLabel(const std::vector<std::string>& labels) {
  if (labels.size() == 1) return labels.front();
  std::string text = "[" + std::to_string(labels.size()) + " passes] " + labels.front() + " +";
  for (std::size_t i = 1; i < labels.size();) {
    std::size_t end = i + 1;
    while (end < labels.size() && labels[end] == labels[i]) ++end;
    std::string run = " " + labels[i];
    if (end - i > 1) run += " x" + std::to_string(end - i);
    if (end < labels.size()) run += ",";
    if (text.size() + run.size() > 250) return text + " ... " + std::to_string(labels.size() - i) + " more";
    text += run;
    i = end;
  }
  return text;
}

}  // namespace zadaradud::metal
