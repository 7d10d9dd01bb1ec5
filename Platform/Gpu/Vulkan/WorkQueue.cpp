#include "Platform/Gpu/Vulkan/WorkQueue.h"

#include <chrono>
#include <condition_variable>
#include <deque>

#include "Platform/Dispatch/Threads.h"
#include "Platform/Gpu/Debug.h"
#include "Platform/Gpu/Vulkan/VulkanCommandBuffer.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"

namespace gpu {
namespace {

constexpr size_t kMostSpareRecorders = 6;

// Completion threads may be the last owners of a device. The program waits for them before the driver's library goes.
class Farewells {
 public:
  ~Farewells() {
    wait();
    replace({});
  }

  void wait() {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, kLongest, [&] { return owners_ == 0; });
  }

  // A completion thread that took its own device down.
  void replace(std::thread thread) {
    {
      std::lock_guard lock(mutex_);
      std::swap(last_, thread);
    }
    if (thread.joinable()) thread.join();
  }

  struct Leave {
    void operator()(Farewells* farewells) const {
      const std::lock_guard lock(farewells->mutex_);
      if (--farewells->owners_ == 0) farewells->changed_.notify_all();
    }
  };
  using Stay = std::unique_ptr<Farewells, Leave>;
  Stay stay() {
    const std::lock_guard lock(mutex_);
    ++owners_;
    return Stay(this);
  }

 private:
  static constexpr std::chrono::seconds kLongest{5};  // a device that hangs does not keep the program

  std::mutex mutex_;
  std::condition_variable changed_;
  int owners_ = 0;
  std::thread last_;
};
Farewells& farewells() {
  static Farewells one;
  return one;
}

struct Result {
  Farewells::Stay stay;  // ends after all others
  uint64_t value = 0;    // what the timeline reaches when it is there; 0: refused by the driver
  std::unique_ptr<Recorder> preparations, recorder;
  Ref<VulkanCommandBuffer> buffer;
  Ref<VulkanDevice> device;  // while the handlers of a buffer are called: they may let go of the last other reference
};

}  // namespace

struct WorkQueue::Results {
  std::mutex mutex;
  std::condition_variable changed, collectedMore;
  std::deque<Result> waiting;
  uint64_t handedIn = 0, collected = 0;  // how many results so far
  bool over = false;
};

void awaitAllWork() { farewells().wait(); }

WorkQueue::WorkQueue(VulkanDevice& device) : device_(device), results_(std::make_shared<Results>()) {
  const VkSemaphoreTypeCreateInfo type{.sType = VK_STRUCTURE_TYPE_SEMAPHORE_TYPE_CREATE_INFO,
                                       .semaphoreType = VK_SEMAPHORE_TYPE_TIMELINE};
  const VkSemaphoreCreateInfo info{.sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO, .pNext = &type};
  vkCreateSemaphore(device.driver.device, &info, nullptr, &timeline_);
  farewells();  // made after the driver's library was loaded, so that it goes first
  completion_ = std::thread([this, results = results_] {
    dispatch::setThreadName("gpu.completion");
    while (collectResult(*results)) {
      {
        std::lock_guard lock(results->mutex);
        ++results->collected;
      }
      results->collectedMore.notify_all();
    }
  });
}

WorkQueue::~WorkQueue() {
  {
    std::lock_guard lock(results_->mutex);
    results_->over = true;
  }
  results_->changed.notify_one();
  // The last owner of the device may have been a completion handler; then this is that thread.
  if (completion_.get_id() == std::this_thread::get_id()) {
    farewells().replace(std::move(completion_));
  } else {
    completion_.join();
  }
  vkDeviceWaitIdle(device_.driver.device);
  results_->waiting.clear();
  preparations_.reset();
  spare_.clear();
  vkDestroySemaphore(device_.driver.device, timeline_, nullptr);
}

std::unique_ptr<Recorder> WorkQueue::recorder() {
  if (device_.lost()) return nullptr;
  std::unique_ptr<Recorder> recorder;
  {
    std::lock_guard lock(spareMutex_);
    if (!spare_.empty()) {
      recorder = std::move(spare_.back());
      spare_.pop_back();
    }
  }
  if (!recorder) recorder = Recorder::make(device_);
  if (!recorder || !recorder->begin()) return nullptr;
  return recorder;
}

void WorkQueue::recycle(std::unique_ptr<Recorder> recorder) {
  recorder->reset();
  device_.scratch.recordingEnded();
  std::lock_guard lock(spareMutex_);
  if (spare_.size() < kMostSpareRecorders) spare_.push_back(std::move(recorder));
}

void WorkQueue::submit(std::unique_ptr<Recorder> recorder, Ref<VulkanCommandBuffer> buffer) {
  std::lock_guard lock(mutex_);
  submitLocked(std::move(recorder), std::move(buffer));
}

bool WorkQueue::run(std::unique_ptr<Recorder> recorder) {
  uint64_t value;
  {
    std::lock_guard lock(mutex_);
    value = submitLocked(std::move(recorder), nullptr);
  }
  return value && await(value);
}

void WorkQueue::finish() {
  if (completion_.get_id() == std::this_thread::get_id()) return;
  std::unique_lock lock(results_->mutex);
  results_->collectedMore.wait(lock, [&, all = results_->handedIn] { return results_->collected >= all; });
}

VkResult WorkQueue::present(const VkPresentInfoKHR& info) {
  std::lock_guard lock(mutex_);
  return device_.driver.heard(vkQueuePresentKHR(device_.driver.queue, &info));
}

bool WorkQueue::startPreparations() {
  preparations_ = recorder();
  if (preparations_) preparations_->barrier();
  return preparations_ != nullptr;
}

uint64_t WorkQueue::submitLocked(std::unique_ptr<Recorder> recorder, Ref<VulkanCommandBuffer> buffer) {
  Result result{.stay = farewells().stay(),
                .preparations = std::move(preparations_),
                .recorder = std::move(recorder),
                .buffer = std::move(buffer)};
  preparedBytes_ = 0;

  VkCommandBufferSubmitInfo commands[2];
  uint32_t count = 0;
  bool complete = !device_.lost();
  for (Recorder* each : {result.preparations.get(), result.recorder.get()}) {
    if (!each) continue;
    commands[count++] = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_SUBMIT_INFO, .commandBuffer = each->commands()};
    complete = each->end() && complete;
  }
  const VkSemaphoreSubmitInfo signal{.sType = VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO,
                                     .semaphore = timeline_,
                                     .value = submitted_ + 1,
                                     .stageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT};
  const VkSubmitInfo2 info{.sType = VK_STRUCTURE_TYPE_SUBMIT_INFO_2,
                           .commandBufferInfoCount = count,
                           .pCommandBufferInfos = commands,
                           .signalSemaphoreInfoCount = 1,
                           .pSignalSemaphoreInfos = &signal};
  if (complete && device_.driver.heard(vkQueueSubmit2(device_.driver.queue, 1, &info, {})) == VK_SUCCESS)
    result.value = ++submitted_;

  const uint64_t value = result.value;
  {
    std::lock_guard lock(results_->mutex);
    results_->waiting.push_back(std::move(result));
    ++results_->handedIn;
  }
  results_->changed.notify_one();
  return value;
}

bool WorkQueue::await(uint64_t value) const {
  const VkSemaphoreWaitInfo info{.sType = VK_STRUCTURE_TYPE_SEMAPHORE_WAIT_INFO,
                                 .semaphoreCount = 1,
                                 .pSemaphores = &timeline_,
                                 .pValues = &value};
  return device_.driver.heard(vkWaitSemaphores(device_.driver.device, &info, UINT64_MAX)) == VK_SUCCESS;
}

bool WorkQueue::collectResult(Results& results) {
  Result result;
  {
    std::unique_lock lock(results.mutex);
    results.changed.wait(lock, [&] { return results.over || !results.waiting.empty(); });
    if (results.waiting.empty()) return false;
    result = std::move(results.waiting.front());
    results.waiting.pop_front();
  }
  const bool done = result.value && await(result.value);
  if (result.buffer) {
    // Not earlier: whoever lets go of the device before its work is done waits for that.
    result.device = device_.weak_from_this().lock();
    result.buffer->callHandlers(done ? Status::Completed : Status::Error);
  }
  if (result.preparations) recycle(std::move(result.preparations));
  if (result.recorder) recycle(std::move(result.recorder));
  // Where this was the last owner, the queue is gone after this line, and `results` says so.
  result.device.reset();
  if (result.buffer) result.buffer->finish();
  return true;
}

}  // namespace gpu
