#include "Platform/Gpu/Vulkan/VulkanRenderEncoder.h"

#include <algorithm>
#include <cmath>

#include "Platform/Gpu/Vulkan/DepthMinimum.h"
#include "Platform/Gpu/Vulkan/Validation.h"
#include "Platform/Gpu/Vulkan/VulkanBlitEncoder.h"
#include "Platform/Gpu/Vulkan/VulkanBuffer.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"
#include "Platform/Gpu/Vulkan/VulkanSampler.h"
#include "Platform/Gpu/Vulkan/VulkanTexture.h"

namespace gpu {
namespace {

constexpr std::array<double, 4> kLoud{1, 0, 1, 1};

VulkanTexture* textureOf(const Ref<Texture>& texture) { return static_cast<VulkanTexture*>(texture.get()); }

bool isTarget(const Ref<Texture>& texture) { return texture && texture->desc().usage & Target; }

bool resolves(const Attachment& each) {
  return each.resolve && each.texture->desc().samples > 1 && each.store != Store::DontCare &&
         each.store != Store::Store;
}

VkAttachmentLoadOp loadOf(Load load) {
  switch (load) {
    case Load::DontCare:
      return VK_ATTACHMENT_LOAD_OP_DONT_CARE;
    case Load::Load:
      return VK_ATTACHMENT_LOAD_OP_LOAD;
    case Load::Clear:
      return VK_ATTACHMENT_LOAD_OP_CLEAR;
  }
  return VK_ATTACHMENT_LOAD_OP_LOAD;
}

VkAttachmentStoreOp storeOf(Store store) {
  return store == Store::DontCare || store == Store::Resolve ? VK_ATTACHMENT_STORE_OP_DONT_CARE
                                                             : VK_ATTACHMENT_STORE_OP_STORE;
}

VkRenderingAttachmentInfo attachmentOf(const Attachment& each) {
  const bool paint = each.load == Load::DontCare && paintsDontCare();
  const auto& clear = paint ? kLoud : each.clear;
  VkRenderingAttachmentInfo info{.sType = VK_STRUCTURE_TYPE_RENDERING_ATTACHMENT_INFO,
                                 .imageView = textureOf(each.texture)->attachment(),
                                 .imageLayout = VK_IMAGE_LAYOUT_GENERAL,
                                 .loadOp = loadOf(paint ? Load::Clear : each.load),
                                 .storeOp = storeOf(each.store)};
  if (textureOf(each.texture)->aspect() & VK_IMAGE_ASPECT_DEPTH_BIT) {
    info.clearValue.depthStencil.depth = float(std::clamp(clear[0], 0.0, 1.0));
  } else {
    for (size_t i = 0; i < 4; ++i) info.clearValue.color.float32[i] = float(clear[i]);
  }
  return info;
}

}  // namespace

bool VulkanRenderEncoder::canDraw(const RenderPassDesc& pass) {
  const auto fits = [](const Attachment& each) {
    return !each.texture || (isTarget(each.texture) && (!each.resolve || isTarget(each.resolve)));
  };
  if (pass.color.texture && pass.depth.texture &&
      pass.color.texture->desc().samples != pass.depth.texture->desc().samples)
    return false;
  return (pass.color.texture || pass.depth.texture) && fits(pass.color) && fits(pass.depth);
}

VulkanRenderEncoder::VulkanRenderEncoder(Ref<VulkanCommandBuffer> buffer, const RenderPassDesc& pass)
    : device_(buffer->device().shared_from_this()),
      buffer_(std::move(buffer)),
      recorder_(buffer_->recorder()),
      pass_(pass),
      record_(recorder_.passes().size()) {
  buffer_->opened(*this);
  size_ = {UINT32_MAX, UINT32_MAX};
  for (const Attachment* each : {&pass_.color, &pass_.depth}) {
    if (!each->texture) continue;
    VulkanTexture& texture = *textureOf(each->texture);
    recorder_.keep(texture);
    if (each->resolve) recorder_.keep(*textureOf(each->resolve));
    size_ = {std::min(size_.width, texture.desc().width), std::min(size_.height, texture.desc().height)};
    kind_.samples = VkSampleCountFlagBits(texture.desc().samples);
    (each == &pass_.color ? kind_.color : kind_.depth) = texture.format();
  }
  recorder_.passes().push_back({.load = (pass_.color.texture ? pass_.color : pass_.depth).load,
                                .colorStore = pass_.color.store,
                                .depthStore = pass_.depth.store});
  setViewport(0, 0, size_.width, size_.height);
  setScissor(0, 0, size_.width, size_.height);
}

void VulkanRenderEncoder::setLabel(std::string_view text) {
  if (ended_) return;
  record().label = text;
  device_->driver.mark(recorder_.commands(), text);
}

void VulkanRenderEncoder::pushGroup(std::string_view text) {
  if (ended_) return;
  if (!begun_) begin();  // groups may not straddle the start of the pass
  device_->driver.beginGroup(recorder_.commands(), text);
  ++groups_;
}

void VulkanRenderEncoder::popGroup() {
  if (ended_ || !groups_) return;
  device_->driver.endGroup(recorder_.commands());
  --groups_;
}

void VulkanRenderEncoder::setViewport(double x, double y, double w, double h) {
  hidden_ = !(w > 0 && h > 0);
  if (hidden_) return;
  // Upside down, because our pictures have their first row at the top and clip space points up.
  viewport_ = {float(x), float(y + h), float(w), -float(h), 0, 1};
  changes_ |= kViewport;
}

void VulkanRenderEncoder::setScissor(uint32_t x, uint32_t y, uint32_t w, uint32_t h) {
  x = std::min(x, size_.width);
  y = std::min(y, size_.height);
  scissor_ = {{int32_t(x), int32_t(y)}, {std::min(w, size_.width - x), std::min(h, size_.height - y)}};
  changes_ |= kScissor;
}

void VulkanRenderEncoder::setWinding(Winding winding) {
  if (winding_ == winding) return;
  winding_ = winding;
  changes_ |= kWinding;
}

void VulkanRenderEncoder::setCull(Cull cull) {
  if (cull_ == cull) return;
  cull_ = cull;
  changes_ |= kCull;
}

void VulkanRenderEncoder::setPipeline(const Ref<RenderPipeline>& pipeline) {
  auto* next = static_cast<VulkanRenderPipeline*>(pipeline.get());
  if (pipeline_ == next || ended_) return;
  pipeline_ = next;
  changes_ |= kPipeline;
  if (next) recorder_.keep(*next);
}

void VulkanRenderEncoder::setDepthState(const Ref<DepthState>& state) {
  const auto* next = static_cast<const VulkanDepthState*>(state.get());
  compare_ = next ? next->compare : Compare::Always;
  writesDepth_ = next && next->write;
  changes_ |= kDepth;
}

void VulkanRenderEncoder::setDepthBias(float constant, float slope, float clamp) {
  const std::array<float, 3> bias{constant, slope, clamp};
  if (bias_ == bias) return;
  bias_ = bias;
  changes_ |= kBias;
}

void VulkanRenderEncoder::bindBuffer(Stage stage, StageArguments::BoundBuffer bound, uint32_t index) {
  if (index > 30 || stage == Stage::Compute) return;
  const bool changed = arguments_[size_t(stage)].setBuffer(bound, index);
  if (changed && stage == Stage::Vertex) changedVertexBuffers_ |= 1u << index;
}

void VulkanRenderEncoder::setBuffer(Stage stage, const Ref<Buffer>& buffer, size_t offset, uint32_t index) {
  if (ended_) return;
  auto* bound = static_cast<VulkanBuffer*>(buffer.get());
  if (bound) recorder_.keep(*bound);
  bindBuffer(stage, {bound, offset}, index);
}

void VulkanRenderEncoder::setBytes(Stage stage, Bytes bytes, uint32_t index) {
  if (ended_) return;
  const auto [buffer, offset] = recorder_.store(bytes);
  bindBuffer(stage, {buffer, offset}, index);
}

void VulkanRenderEncoder::setTexture(Stage stage, const Ref<Texture>& texture, uint32_t index) {
  if (ended_ || stage == Stage::Compute) return;
  VulkanTexture* bound = textureOf(texture);
  if (bound) recorder_.keep(*bound);
  arguments_[size_t(stage)].setTexture(readable(bound), index);
}

void VulkanRenderEncoder::setSampler(Stage stage, const Ref<Sampler>& sampler, uint32_t index) {
  if (ended_ || stage == Stage::Compute) return;
  auto* bound = static_cast<VulkanSampler*>(sampler.get());
  if (bound) recorder_.keep(*bound);
  arguments_[size_t(stage)].setSampler(bound, index);
}

// A texture that the pass renders into is read as it was before the pass.
VulkanTexture* VulkanRenderEncoder::readable(VulkanTexture* texture) {
  const VulkanTexture* targets[] = {textureOf(pass_.color.texture), textureOf(pass_.color.resolve),
                                    textureOf(pass_.depth.texture)};
  const auto target = std::find(std::begin(targets), std::end(targets), texture);
  if (!texture || target == std::end(targets)) return texture;
  Snapshot& snapshot = snapshots_[size_t(target - targets)];
  if (snapshot.target || begun_) return snapshot.copy;
  snapshot.target = texture;
  if (const auto copy = device_->scratch.find(texture->desc())) {
    snapshot.copy = copy.get();
    recorder_.keep(*copy);
    copyTexture(recorder_, *texture, *snapshot.copy, texture->desc().levels);
    recorder_.barrier();
  }
  return snapshot.copy;
}

void VulkanRenderEncoder::begin() {
  begun_ = true;
  VkRenderingAttachmentInfo color, depth;
  VkRenderingInfo info{.sType = VK_STRUCTURE_TYPE_RENDERING_INFO, .renderArea = {{}, size_}, .layerCount = 1};
  if (pass_.color.texture) {
    color = attachmentOf(pass_.color);
    if (resolves(pass_.color)) {
      color.resolveMode = VK_RESOLVE_MODE_AVERAGE_BIT;
      color.resolveImageView = textureOf(pass_.color.resolve)->attachment();
      color.resolveImageLayout = VK_IMAGE_LAYOUT_GENERAL;
    }
    info.colorAttachmentCount = 1;
    info.pColorAttachments = &color;
  }
  if (pass_.depth.texture) {
    depth = attachmentOf(pass_.depth);
    if (resolves(pass_.depth)) {
      if (pass_.resolveDepthMin) {
        depth.storeOp = VK_ATTACHMENT_STORE_OP_STORE;  // a pass of its own reads it
      } else {
        depth.resolveMode = VK_RESOLVE_MODE_SAMPLE_ZERO_BIT;
        depth.resolveImageView = textureOf(pass_.depth.resolve)->attachment();
        depth.resolveImageLayout = VK_IMAGE_LAYOUT_GENERAL;
      }
    }
    info.pDepthAttachment = &depth;
  }
  vkCmdBeginRendering(recorder_.commands(), &info);
}

bool VulkanRenderEncoder::prepareDraw(Prim prim) {
  if (ended_ || hidden_ || !pipeline_ || !scissor_.extent.width || !scissor_.extent.height) return false;
  if (prim_ != prim) {
    prim_ = prim;
    changes_ |= kTopology;
  }
  if (!begun_) begin();
  if (changes_) tellChanges();
  if (!pipeline_) return false;
  if (!bindArguments()) return false;
  bindVertexBuffers();
  ++record().draws;
  return true;
}

void VulkanRenderEncoder::tellChanges() {
  const VkCommandBuffer commands = recorder_.commands();
  if (changes_ & kViewport) vkCmdSetViewport(commands, 0, 1, &viewport_);
  if (changes_ & kScissor) vkCmdSetScissor(commands, 0, 1, &scissor_);
  if (changes_ & kCull) vkCmdSetCullMode(commands, toVulkan(cull_));
  if (changes_ & kWinding) vkCmdSetFrontFace(commands, toVulkan(winding_));
  if (changes_ & kTopology) vkCmdSetPrimitiveTopology(commands, toVulkan(prim_));
  if (changes_ & kDepth) {
    vkCmdSetDepthTestEnable(commands, compare_ != Compare::Always || writesDepth_);
    vkCmdSetDepthWriteEnable(commands, writesDepth_);
    vkCmdSetDepthCompareOp(commands, toVulkan(compare_));
  }
  if (changes_ & kBias) {
    const auto [constant, slope, clamp] = bias_;
    vkCmdSetDepthBiasEnable(commands, constant != 0 || slope != 0);
    vkCmdSetDepthBias(commands, constant, clamp, slope);
  }
  if (changes_ & kPipeline) {
    if (const VkPipeline handle = pipeline_->handleFor(kind_)) {
      vkCmdBindPipeline(commands, VK_PIPELINE_BIND_POINT_GRAPHICS, handle);
    } else {
      pipeline_ = nullptr;
    }
  }
  changes_ = 0;
}

bool VulkanRenderEncoder::bindArguments() {
  const PipelineLayout& layout = pipeline_->layout();
  bool vertex = arguments_[0].prepare(*device_, recorder_, *layout.stages[0]);
  bool fragment = arguments_[1].prepare(*device_, recorder_, *layout.stages[1]);
  if (boundLayout_ != &layout) {
    // A set stays bound only while all layouts up to its own are the same.
    const bool sameVertex = boundLayout_ && boundLayout_->stages[0] == layout.stages[0];
    const bool sameFragment = sameVertex && boundLayout_->stages[1] == layout.stages[1];
    vertex = vertex || !sameVertex;
    fragment = fragment || !sameFragment;
    boundLayout_ = &layout;
  }
  vertex = vertex && !layout.stages[0]->bindings.empty();
  fragment = fragment && !layout.stages[1]->bindings.empty();
  if (!vertex && !fragment) return true;

  std::array<VkDescriptorSet, 2> sets;
  std::array<uint32_t, 62> offsets;
  uint32_t count = 0, offsetCount = 0;
  for (size_t stage = vertex ? 0 : 1; stage < (fragment ? 2u : 1u); ++stage) {
    if (!arguments_[stage].set()) {
      boundLayout_ = nullptr;  // whatever changed is still to be bound
      return false;
    }
    sets[count++] = arguments_[stage].set();
    for (const uint32_t offset : arguments_[stage].offsets()) offsets[offsetCount++] = offset;
  }
  vkCmdBindDescriptorSets(recorder_.commands(), VK_PIPELINE_BIND_POINT_GRAPHICS, layout.handle, vertex ? 0 : 1, count,
                          sets.data(), offsetCount, offsets.data());
  return true;
}

void VulkanRenderEncoder::bindVertexBuffers() {
  const bool changed = changedVertexBuffers_ & pipeline_->vertexBufferBits();
  const bool sameIndices = vertexBuffersFor_ == pipeline_ ||
                           (vertexBuffersFor_ && vertexBuffersFor_->vertexBuffers() == pipeline_->vertexBuffers());
  if (!changed && sameIndices) return;
  std::array<VkBuffer, 31> handles;
  std::array<VkDeviceSize, 31> offsets;
  const auto& indices = pipeline_->vertexBuffers();
  for (size_t binding = 0; binding < indices.size(); ++binding) {
    const auto& [buffer, offset] = arguments_[0].buffer(indices[binding]);
    const bool inside = buffer && offset < buffer->capacity();
    handles[binding] = inside ? buffer->handle() : VK_NULL_HANDLE;
    offsets[binding] = inside ? offset : 0;
  }
  if (!indices.empty())
    vkCmdBindVertexBuffers(recorder_.commands(), 0, uint32_t(indices.size()), handles.data(), offsets.data());
  changedVertexBuffers_ = 0;
  vertexBuffersFor_ = pipeline_;
}

void VulkanRenderEncoder::draw(Prim prim, uint32_t first, uint32_t count) {
  if (count && prepareDraw(prim)) vkCmdDraw(recorder_.commands(), count, 1, first, 0);
}

void VulkanRenderEncoder::drawIndexed(uint32_t count, bool wide, const Ref<Buffer>& buffer, uint64_t byteOffset) {
  auto* indices = static_cast<VulkanBuffer*>(buffer.get());
  const uint64_t size = wide ? 4 : 2;
  if (!indices || !count || byteOffset >= indices->length() || byteOffset % size) return;
  count = uint32_t(std::min<uint64_t>(count, (indices->length() - byteOffset) / size));
  if (!prepareDraw(Prim::Triangles)) return;
  recorder_.keep(*indices);
  vkCmdBindIndexBuffer(recorder_.commands(), indices->handle(), byteOffset,
                       wide ? VK_INDEX_TYPE_UINT32 : VK_INDEX_TYPE_UINT16);
  vkCmdDrawIndexed(recorder_.commands(), count, 1, 0, 0, 0);
}

// The driver had to be told when the pass began; then an undecided attachment was stored and resolved.
void VulkanRenderEncoder::setColorStore(Store store) {
  if (ended_ || pass_.color.store != Store::Unknown) return;
  record().colorStore = store;
  if (!begun_) pass_.color.store = store;
}

void VulkanRenderEncoder::setDepthStore(Store store) {
  if (ended_ || pass_.depth.store != Store::Unknown) return;
  record().depthStore = store;
  if (!begun_) pass_.depth.store = store;
}

void VulkanRenderEncoder::end() {
  if (ended_) return;
  if (!begun_) begin();
  while (groups_) popGroup();
  vkCmdEndRendering(recorder_.commands());
  ended_ = true;
  buffer_->closed();
  if (pass_.depth.texture && resolves(pass_.depth) && pass_.resolveDepthMin)
    resolveDepthMinimum(buffer_, pass_.depth.texture, pass_.depth.resolve);
}

}  // namespace gpu
