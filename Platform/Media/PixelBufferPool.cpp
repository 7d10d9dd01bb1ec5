#include "Platform/Media/PixelBufferPool.h"

#include <mutex>
#include <utility>
#include <vector>

namespace media {
namespace {

// The end of a pass lets many pictures out at once; their memory is not kept for the next time.
constexpr size_t kMostIdleBuffers = 6;

void shape(PixelPlane& plane, uint32_t width, uint32_t height, size_t texelBytes) {
  plane.width = width;
  plane.height = height;
  plane.rowBytes = width * texelBytes;
  plane.bytes.resize(plane.rowBytes * height);
}

}  // namespace

struct PixelBufferPool::Shelf {
  std::unique_ptr<PixelBuffer> take() {
    const std::lock_guard lock(mutex);
    if (idle.empty()) return std::make_unique<PixelBuffer>();
    auto buffer = std::move(idle.back());
    idle.pop_back();
    return buffer;
  }

  void put(std::unique_ptr<PixelBuffer> buffer) {
    const std::lock_guard lock(mutex);
    if (idle.size() < kMostIdleBuffers) idle.push_back(std::move(buffer));
  }

  std::mutex mutex;
  std::vector<std::unique_ptr<PixelBuffer>> idle;
};

PixelBufferPool::PixelBufferPool() : shelf_(std::make_shared<Shelf>()) { shelf_->idle.reserve(kMostIdleBuffers); }

std::shared_ptr<PixelBuffer> PixelBufferPool::take(uint32_t format, uint32_t width, uint32_t height) {
  std::unique_ptr<PixelBuffer> buffer = shelf_->take();
  const size_t sampleBytes = isTenBit(format) ? 2 : 1;
  buffer->format = format;
  buffer->width = width;
  buffer->height = height;
  buffer->planes.resize(2);
  shape(buffer->planes[0], width, height, sampleBytes);
  shape(buffer->planes[1], (width + 1) / 2, (height + 1) / 2, 2 * sampleBytes);
  return {buffer.release(), [shelf = std::weak_ptr(shelf_)](PixelBuffer* done) {
            std::unique_ptr<PixelBuffer> owned(done);
            if (const auto alive = shelf.lock()) alive->put(std::move(owned));
          }};
}

}  // namespace media
