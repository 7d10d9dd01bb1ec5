#include "Scene/MetalRender/Surface/MetalPosterCapture.h"

#include <mutex>
#include <utility>
#include <vector>

#include "Utils/Log.h"

namespace zadaradud::metal {
namespace {

bool IsBgra(gpu::Format format) { return format == gpu::Format::BGRA8 || format == gpu::Format::BGRA8_sRGB; }

// Why no poster of this kind can be made; "" when one can.
std::string Refusal(std::uint32_t width, std::uint32_t height, gpu::Format format) {
  const auto size = [&] { return std::to_string(width) + "x" + std::to_string(height); };
  const std::uint64_t pixels = std::uint64_t{width} * height;
  if (pixels == 0) return "poster size " + size() + " is empty";
  if (pixels > MetalPosterCapture::kMostBytes / 4) {
    return "poster of " + size() + " needs " + std::to_string(pixels * 4) + " bytes, over the " +
           std::to_string(MetalPosterCapture::kMostBytes) + " byte limit";
  }
  if (IsBgra(format) || format == gpu::Format::RGBA8 || format == gpu::Format::RGBA8_sRGB) return {};
  return "poster pixel format " + std::to_string(static_cast<std::uint32_t>(format)) +
         " is not an 8-bit BGRA or RGBA format";
}

}  // namespace

struct MetalPosterCapture::State {
  // Whether the capture of that generation is the one that everybody waits for.
  bool awaited(std::uint64_t capture) {
    const std::lock_guard lock(mutex);
    return inFlight && capture == generation;
  }
  bool end(std::uint64_t capture) {
    const std::lock_guard lock(mutex);
    return capture == generation && std::exchange(inFlight, false);
  }

  void complete(std::uint64_t capture, gpu::Status status, const gpu::Texture& texture, const Host& host) {
    const gpu::TextureDesc& desc = texture.desc();
    std::vector<std::byte> pixels;
    if (status == gpu::Status::Completed && awaited(capture)) {
      pixels.resize(std::size_t{desc.width} * desc.height * 4);
      if (!texture.read({.width = desc.width, .height = desc.height}, 0, pixels.data(), std::size_t{desc.width} * 4, 0))
        pixels.clear();
    }
    // Ended first: whoever gets the picture may ask for the next one at once.
    if (!end(capture) || pixels.empty()) return;
    host.deliver(pixels, desc.width, desc.height, IsBgra(desc.format));
    if (host.ended) host.ended();
  }

  std::mutex mutex;
  std::uint64_t generation = 0;  // of the last capture; the render thread alone changes it
  bool inFlight = false;
};

MetalPosterCapture::MetalPosterCapture() : state_(std::make_shared<State>()) {}
MetalPosterCapture::~MetalPosterCapture() { state_->end(state_->generation); }

void MetalPosterCapture::configure(gpu::Ref<gpu::Device> device, Host host) {
  invalidate();
  device_ = std::move(device);
  host_ = std::move(host);
}

void MetalPosterCapture::invalidate() {
  if (state_->end(state_->generation) && host_.ended) host_.ended();
}

MetalPosterCapture::Result MetalPosterCapture::encodeIfRequested(gpu::CommandBuffer& commands, std::uint32_t width,
                                                                 std::uint32_t height, gpu::Format format,
                                                                 const Compose& compose) {
  if (!device_ || !host_.requested || !host_.deliver) return Result::NotWanted;
  if (state_->awaited(state_->generation)) return Result::InFlight;
  if (!host_.requested()) return Result::NotWanted;
  if (std::string refusal = Refusal(width, height, format); !refusal.empty()) return fail(std::move(refusal));

  const bool unified = device_->unifiedMemory();
  const auto texture = device_->makeTexture({.format = format,
                                             .width = width,
                                             .height = height,
                                             .usage = gpu::Target,
                                             .storage = unified ? gpu::Storage::Shared : gpu::Storage::Managed});
  if (!texture) return fail("poster texture could not be allocated");
  if (!compose || !compose(commands, texture))
    return fail("the final composition could not be encoded into the poster texture");
  if (const auto blit = unified ? nullptr : commands.blit()) {
    blit->synchronize(texture);
    blit->end();
  }

  const std::lock_guard lock(state_->mutex);
  state_->inFlight = true;
  commands.onCompleted([state = state_, capture = ++state_->generation, texture, host = host_](gpu::Status status) {
    state->complete(capture, status, *texture, host);
  });
  return Result::Encoded;
}

MetalPosterCapture::Result MetalPosterCapture::fail(std::string text) {
  lastError_ = std::move(text);
  ZLOG_ERROR("metal poster: %s", lastError_.c_str());
  return Result::Failed;
}

}  // namespace zadaradud::metal
