#include "Platform/Gpu/Vulkan/VulkanCommandBuffer.h"

#include "Platform/Gpu/Failures.h"
#include "Platform/Gpu/Presentable.h"
#include "Platform/Gpu/Vulkan/VulkanBlitEncoder.h"
#include "Platform/Gpu/Vulkan/VulkanComputeEncoder.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"
#include "Platform/Gpu/Vulkan/VulkanRenderEncoder.h"

namespace gpu {

VulkanCommandBuffer::~VulkanCommandBuffer() {
  if (recorder_) device_.work.recycle(std::move(recorder_));
}

bool VulkanCommandBuffer::mayEncode() {
  if (!recorder_ || open_ || fails(Fail::Encoder)) return false;
  recorder_->barrier();
  return true;
}

std::unique_ptr<RenderEncoder> VulkanCommandBuffer::render(const RenderPassDesc& pass) {
  if (!VulkanRenderEncoder::canDraw(pass) || !mayEncode()) return nullptr;
  return std::make_unique<VulkanRenderEncoder>(shared_from_this(), pass);
}

std::unique_ptr<BlitEncoder> VulkanCommandBuffer::blit() {
  return mayEncode() ? std::make_unique<VulkanBlitEncoder>(shared_from_this()) : nullptr;
}

std::unique_ptr<ComputeEncoder> VulkanCommandBuffer::compute() {
  return mayEncode() ? std::make_unique<VulkanComputeEncoder>(shared_from_this()) : nullptr;
}

void VulkanCommandBuffer::pushGroup(std::string_view name) {
  if (!recorder_) return;
  device_.driver.beginGroup(recorder_->commands(), name);
  ++groups_;
}

void VulkanCommandBuffer::popGroup() {
  if (!recorder_ || !groups_) return;
  device_.driver.endGroup(recorder_->commands());
  --groups_;
}

void VulkanCommandBuffer::onCompleted(std::function<void(Status)> handler) {
  if (recorder_) handlers_.push_back(std::move(handler));
}

void VulkanCommandBuffer::present(const Ref<Drawable>& drawable, double minimumSeconds) {
  if (recorder_ && drawable) presentations_.push_back({drawable, minimumSeconds});
}

void VulkanCommandBuffer::commit() {
  if (!recorder_) return;
  if (open_) open_->finish();
  while (groups_) popGroup();
  trace_ = std::move(recorder_->passes());
  status_ = Status::Committed;
  device_.work.submit(std::move(recorder_), shared_from_this());
}

void VulkanCommandBuffer::wait() {
  if (status_ != Status::Recording) finished_.wait(false);
}

void VulkanCommandBuffer::callHandlers(Status status) {
  status_ = status;
  for (const Presentation& each : presentations_) {
    auto& drawable = static_cast<Presentable&>(*each.drawable);
    status == Status::Completed ? drawable.show(each.minimumSeconds) : drawable.neverShown();
  }
  presentations_.clear();
  for (auto& handler : handlers_) handler(status);
  handlers_.clear();
}

void VulkanCommandBuffer::finish() {
  finished_ = true;
  finished_.notify_all();
}

void VulkanCommandBuffer::setLabel(std::string_view text) {
  Labelled::setLabel(text);
  if (recorder_) device_.driver.mark(recorder_->commands(), text);
}

}  // namespace gpu
