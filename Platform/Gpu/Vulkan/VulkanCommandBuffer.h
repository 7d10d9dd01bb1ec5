#pragma once
#include <atomic>
#include <vector>

#include "Platform/Gpu/Vulkan/Object.h"
#include "Platform/Gpu/Vulkan/Recorder.h"

namespace gpu {

class VulkanDevice;

// An encoder as its command buffer sees it.
class OpenEncoder {
 public:
  virtual void finish() = 0;  // for one that was left open; it does nothing afterwards

 protected:
  ~OpenEncoder() = default;
};

class VulkanCommandBuffer final : public Labelled<CommandBuffer>,
                                  public std::enable_shared_from_this<VulkanCommandBuffer> {
 public:
  VulkanCommandBuffer(VulkanDevice& device, std::unique_ptr<Recorder> recorder)
      : device_(device), recorder_(std::move(recorder)) {}
  ~VulkanCommandBuffer() override;

  std::unique_ptr<RenderEncoder> render(const RenderPassDesc&) override;
  std::unique_ptr<BlitEncoder> blit() override;
  std::unique_ptr<ComputeEncoder> compute() override;
  void pushGroup(std::string_view) override;
  void popGroup() override;
  void onCompleted(std::function<void(Status)>) override;
  void present(const Ref<Drawable>&, double minimumSeconds) override;
  void commit() override;
  void wait() override;
  Status status() const override { return status_; }
  std::span<const PassRecord> trace() const override { return recorder_ ? recorder_->passes() : trace_; }
  void setLabel(std::string_view) override;

  // For the encoders. Only the open one may use the recorder.
  VulkanDevice& device() { return device_; }
  Recorder& recorder() { return *recorder_; }
  void opened(OpenEncoder& encoder) { open_ = &encoder; }
  void closed() { open_ = nullptr; }

  // For the completion thread.
  void callHandlers(Status);
  void finish();

 private:
  bool mayEncode();

  struct Presentation {
    Ref<Drawable> drawable;
    double minimumSeconds = 0;
  };

  VulkanDevice& device_;
  std::unique_ptr<Recorder> recorder_;  // none once committed
  OpenEncoder* open_ = nullptr;
  uint32_t groups_ = 0;
  std::vector<std::function<void(Status)>> handlers_;
  std::vector<Presentation> presentations_;
  std::vector<PassRecord> trace_;
  std::atomic<Status> status_{Status::Recording};
  std::atomic<bool> finished_{false};
};

}  // namespace gpu
