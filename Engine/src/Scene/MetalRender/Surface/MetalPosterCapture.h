#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "Scene/MetalRender/GpuContext.h"

namespace zadaradud::metal {

// Takes still pictures of a wallpaper for its host. Drawables cannot be read, so the picture is composed once more into
// a texture that can. One capture is on its way at most. Called on the render thread.
class MetalPosterCapture {
 public:
  static constexpr std::uint64_t kMostBytes = 128 << 20;

  struct Host {
    std::function<bool()> requested;
    // Tight rows from the top, 8 bits a channel, encoded as sRGB. On the GPU's completion thread.
    std::function<void(std::span<const std::byte> pixels, std::uint32_t width, std::uint32_t height, bool bgra)>
        deliver;
    // A capture was delivered or went stale, so the next one can be made. Not after one that failed. On either thread.
    std::function<void()> ended;
  };
  using Compose = std::function<bool(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& target)>;
  enum class Result { NotWanted, Encoded, InFlight, Failed };

  MetalPosterCapture();
  ~MetalPosterCapture();

  void configure(gpu::Ref<gpu::Device> device, Host host);
  // After Encoded the commands must be committed. A failure is logged, and has a lastError().
  Result encodeIfRequested(gpu::CommandBuffer& commands, std::uint32_t width, std::uint32_t height, gpu::Format format,
                           const Compose& compose);
  // What is on its way shows a picture that is no longer right, and is not delivered.
  void invalidate();

  const std::string& lastError() const { return lastError_; }

 private:
  struct State;  // shared with the capture that is on its way

  Result fail(std::string text);

  gpu::Ref<gpu::Device> device_;
  Host host_;
  std::shared_ptr<State> state_;
  std::string lastError_;
};

}  // namespace zadaradud::metal
