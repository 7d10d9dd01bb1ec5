#pragma once

#include <memory>
#include <semaphore>

#include "Scene/MetalRender/GpuContext.h"

namespace zadaradud::metal {

// Holds the render thread back while the GPU is busy with as many frames as there are slots.
class FrameSlots {
 public:
  // Waits until a slot is free. It is given back exactly once: by giveBack(), or by the GPU after returnWith().
  void take() { free_->acquire(); }
  void giveBack() { free_->release(); }
  void returnWith(gpu::CommandBuffer& commands) {
    commands.onCompleted([free = free_](gpu::Status) { free->release(); });
  }

  // The slot that the frame being prepared writes into. The next one is used once this frame is on its way.
  std::size_t current() const { return current_; }
  void advance() { current_ = (current_ + 1) % kFrameSlots; }

 private:
  using Semaphore = std::counting_semaphore<kFrameSlots>;
  std::shared_ptr<Semaphore> free_ = std::make_shared<Semaphore>(kFrameSlots);  // the last frames may outlive us
  std::size_t current_ = 0;
};

}  // namespace zadaradud::metal
