#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_set>

#include "Platform/Dispatch/SerialQueue.h"
#include "Platform/Gpu/Gpu.h"

namespace zadaradud::metal {

// The device's name and the translator's identity are in it: what either of them changes starts a new file.
std::string PipelineArchiveFileName(std::string_view device, std::string_view translator);

// Compiled pipelines in the cache folders of scenes, so that the next run of the program need not compile them again.
// Any thread. Nothing here can fail a draw: trouble is logged, and the pipelines are compiled once more.
class PipelineArchives {
 public:
  // `translator` names the build of the shader translator. A file is written once no pipeline was added for `quiet`.
  explicit PipelineArchives(std::string translator, std::chrono::nanoseconds quiet = std::chrono::seconds(2))
      : translator_(std::move(translator)), quiet_(quiet) {}

  // What an earlier run left there; none when there is nothing of use. Reads the file the first time only.
  gpu::Ref<gpu::Archive> open(gpu::Device& device, const std::string& folder);

  // Adds a pipeline to the file of an archive that was opened. `id` is the same for equal pipelines.
  void collect(const gpu::Device& device, const std::string& folder, std::uint64_t id, gpu::RenderPipelineDesc desc);

  // Waits for the work in hand. Nothing is collected or written any more.
  void stop() { queue_.stop(); }

  bool anyLoaded();
  std::uint64_t pipelinesQueued() const { return queued_; }
  std::uint64_t filesPublished() const { return published_; }

 private:
  struct Archive {
    std::uint64_t device;
    std::string folder;
    std::once_flag opened;
    std::atomic<bool> loaded{false};
    std::string path;
    gpu::Ref<gpu::Archive> found;       // as the file was; speeds up new pipelines
    gpu::Ref<gpu::Archive> collecting;  // the file's next content; on the queue alone
    std::unordered_set<std::uint64_t> offered;
    std::uint64_t added = 0;  // on the queue alone
  };

  std::shared_ptr<Archive> find(std::uint64_t device, std::string_view folder);
  void add(const std::shared_ptr<Archive>& archive, const gpu::RenderPipelineDesc& desc);
  void write(Archive& archive);

  const std::string translator_;
  const std::chrono::nanoseconds quiet_;
  std::mutex mutex_;                               // guards the list and `offered`, never held during work
  std::deque<std::shared_ptr<Archive>> archives_;  // the latest last
  std::atomic<std::uint64_t> queued_{0}, published_{0};
  dispatch::SerialQueue queue_{"tev.metal.pipeline-archive", dispatch::Priority::Low};  // uses all of the above
};

}  // namespace zadaradud::metal
