// Desktop posters: still pictures of a wallpaper that other parts of the process ask for by notification.
//
// Posting kRequestDesktopPoster with the layer as sender asks for one; kDesktopPosterReady answers on the main thread,
// with "pixels", "width", "height", "bgra" and the request's "context".
#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Dispatch/NotificationCentre.h"
#include "Platform/Dispatch/SerialQueue.h"
#include "Platform/Gpu/Layer.h"

namespace zadaradud {

inline constexpr std::string_view kRequestDesktopPoster = "Zorvane.requestDesktopPoster";
inline constexpr std::string_view kDesktopPosterReady = "Zorvane.desktopPosterReady";

// Counts the requests for one surface, and keeps the pictures that the renderer captures for them until the main thread
// hands them on: it may never do so, and then they go with the surface. Requests come on any thread; the renderer asks
// on its render thread and delivers on the GPU's.
class PosterMailbox : public std::enable_shared_from_this<PosterMailbox> {
 public:
  using Clock = std::chrono::steady_clock;

  explicit PosterMailbox(const gpu::Ref<gpu::Layer>& layer, std::function<Clock::time_point()> clock = Clock::now);

  // A new surface answers once by itself, unless it is too large for a poster.
  void start(bool tooLarge = false);
  // Whether to capture a picture now. A request is tried again when nothing came for two seconds.
  bool wanted();
  void ready(std::span<const std::byte> pixels, std::uint32_t width, std::uint32_t height, bool bgra);
  // A capture is over. A request that it did not answer goes to the trigger again, as soon as wanted() would agree: a
  // wallpaper at rest draws no frame that could ask.
  void askAgainIfWaiting();
  // Called with every request, on the thread that makes it; once more, perhaps, while another one takes its place. An
  // empty one removes it.
  void setTrigger(std::function<void()> trigger);

 private:
  struct Attempt {
    std::uint64_t request = 0;
    std::string context;
    Clock::time_point time;
  };

  void request(const dispatch::Notification& notification);
  void pullTrigger();
  void handOn();                             // main thread
  Clock::duration untilNextAttempt() const;  // under the mutex

  const std::function<Clock::time_point()> clock_;
  const std::weak_ptr<gpu::Layer> layer_;
  dispatch::NotificationCentre::Observation observation_;

  std::mutex mutex_;  // guards the requests
  std::uint64_t requested_ = 1;
  std::uint64_t answered_ = 0;
  std::string context_;
  std::deque<Attempt> attempts_;
  std::vector<dispatch::NotificationInfo> answers_;

  std::mutex triggerMutex_;
  std::function<void()> trigger_;
  std::unique_ptr<dispatch::SerialQueue> later_;  // none until something has to wait; last, so that it ends first
};

}  // namespace zadaradud
