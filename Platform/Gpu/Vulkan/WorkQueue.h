// The one road to the GPU. All queues and all uploads share it, from any thread; work runs in the order in which it was
// handed in. A thread of its own waits for the results, calls the completion handlers in that order, and makes the
// recorders ready to be used again.
#pragma once
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "Platform/Gpu/Vulkan/Recorder.h"

namespace gpu {

class VulkanCommandBuffer;

class WorkQueue {
 public:
  explicit WorkQueue(VulkanDevice&);
  ~WorkQueue();                             // waits for all work
  bool ready() const { return timeline_; }  // false when the driver had no memory for it

  std::unique_ptr<Recorder> recorder();  // begun; none when the driver has no memory left
  void recycle(std::unique_ptr<Recorder>);

  // Records work that runs before everything that is handed in later: pictures on their way to textures, with the bytes
  // of memory that they wait in. Many such pieces go to the driver in one; who has a lot of them waits for the driver.
  template <class Record>
  bool prepare(size_t bytes, Record&& record) {
    uint64_t busy = 0;
    {
      std::lock_guard lock(mutex_);
      if (!preparations_ && !startPreparations()) return false;
      record(*preparations_);
      preparedBytes_ += bytes;
      if (preparedBytes_ > kMostPreparedBytes) busy = std::exchange(lastPrepared_, submitLocked(nullptr, nullptr));
    }
    return !busy || await(busy);
  }

  // The buffer hears from the completion thread when it is done, or when the driver refused it.
  void submit(std::unique_ptr<Recorder>, Ref<VulkanCommandBuffer>);

  bool run(std::unique_ptr<Recorder>);  // submits and waits for the result here
  void finish();                        // waits for all work so far, and for its completion handlers to return

  VkResult present(const VkPresentInfoKHR&);

 private:
  struct Results;  // what the completion thread still has to wait for
  static constexpr size_t kMostPreparedBytes = 4 << 20;

  bool startPreparations();
  uint64_t submitLocked(std::unique_ptr<Recorder>, Ref<VulkanCommandBuffer>);
  bool await(uint64_t value) const;
  bool collectResult(Results&);  // false when there will be no more

  VulkanDevice& device_;
  VkSemaphore timeline_{};
  std::shared_ptr<Results> results_;

  std::mutex mutex_;  // guards the driver's queue and all below
  uint64_t submitted_ = 0;
  std::unique_ptr<Recorder> preparations_;
  size_t preparedBytes_ = 0;
  uint64_t lastPrepared_ = 0;  // the last batch that was handed in for its size

  std::mutex spareMutex_;
  std::vector<std::unique_ptr<Recorder>> spare_;

  std::thread completion_;
};

}  // namespace gpu
