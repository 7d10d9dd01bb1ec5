// The one road to the GPU. All queues and all uploads share it, from any thread; work runs in the order in which it was
// handed in. A thread of its own waits for the results, calls the completion handlers in that order, and makes the
// recorders ready to be used again.
#pragma once
#include <mutex>
#include <thread>
#include <vector>

#include "Platform/Gpu/Vulkan/Recorder.h"

namespace gpu {

class VulkanCommandBuffer;

class WorkQueue {
 public:
  explicit WorkQueue(VulkanDevice&);
  ~WorkQueue();  // waits for all work

  std::unique_ptr<Recorder> recorder();  // begun; none when the driver has no memory left
  void recycle(std::unique_ptr<Recorder>);

  // Records work that runs before everything that is handed in later: pictures on their way to textures. Many such
  // pieces go to the driver in one.
  template <class Record>
  bool prepare(size_t bytes, Record&& record) {
    std::lock_guard lock(mutex_);
    if (!preparations_ && !(preparations_ = recorder())) return false;
    record(*preparations_);
    preparedBytes_ += bytes;
    if (preparedBytes_ > kMostPreparedBytes) submitLocked(nullptr, nullptr);
    return true;
  }

  // The buffer hears from the completion thread when it is done, or when the driver refused it.
  void submit(std::unique_ptr<Recorder>, Ref<VulkanCommandBuffer>);

  bool run(std::unique_ptr<Recorder>);  // submits and waits for the result here

  VkResult present(const VkPresentInfoKHR&);

 private:
  struct Results;  // what the completion thread still has to wait for
  static constexpr size_t kMostPreparedBytes = 16 << 20;

  uint64_t submitLocked(std::unique_ptr<Recorder>, Ref<VulkanCommandBuffer>);
  bool await(uint64_t value) const;
  void collectResults(const std::shared_ptr<Results>&);

  VulkanDevice& device_;
  VkSemaphore timeline_{};
  std::shared_ptr<Results> results_;

  std::mutex mutex_;  // guards the driver's queue and all below
  uint64_t submitted_ = 0;
  std::unique_ptr<Recorder> preparations_;
  size_t preparedBytes_ = 0;

  std::mutex spareMutex_;
  std::vector<std::unique_ptr<Recorder>> spare_;

  std::thread completion_;
};

}  // namespace gpu
