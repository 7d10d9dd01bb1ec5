#pragma once

#include <memory>
#include <semaphore>
#include <utility>

#include "Scene/MetalRender/GpuContext.h"

namespace zadaradud::metal {

// Holds the render thread back while the GPU is busy with as many frames as there are slots.
class FrameSlots {
  using Semaphore = std::counting_semaphore<kFrameSlots>;

 public:
  // The right to prepare a frame. It waits for a free slot, and gives it back with a frame that is dropped.
  class Taken {
   public:
    explicit Taken(FrameSlots& slots) : free_(slots.free_) { free_->acquire(); }
    ~Taken() {
      if (free_) free_->release();
    }
    Taken(const Taken&) = delete;
    Taken& operator=(const Taken&) = delete;

    // The slot is free again when the GPU is done. The commands must be committed after this.
    void returnWith(gpu::CommandBuffer& commands) {
      commands.onCompleted([free = std::exchange(free_, nullptr)](gpu::Status) { free->release(); });
    }

   private:
    std::shared_ptr<Semaphore> free_;
  };

  // What the frame being prepared writes into. Another one once that is on its way.
  std::size_t current() const { return current_; }
  void advance() { current_ = (current_ + 1) % kFrameSlots; }

 private:
  std::shared_ptr<Semaphore> free_ = std::make_shared<Semaphore>(kFrameSlots);  // the last frames may outlive us
  std::size_t current_ = 0;
};

}  // namespace zadaradud::metal
