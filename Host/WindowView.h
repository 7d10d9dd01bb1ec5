// Whether anybody can see a window: it may be minimised, or on another workspace.
#pragma once

#include <chrono>
#include <cstdint>

struct SDL_Window;
struct wl_callback;
struct wl_surface;

namespace host {

// On the main thread, which handles SDL's events meanwhile.
class WindowView {
 public:
  explicit WindowView(SDL_Window*);
  ~WindowView();
  WindowView(const WindowView&) = delete;
  WindowView& operator=(const WindowView&) = delete;

  // To be asked at least once a second, with the number of pictures that the window was given so far.
  bool seen(std::uint64_t pictures);

 private:
  using Clock = std::chrono::steady_clock;
  static void answered(void* view, wl_callback*, std::uint32_t);
  void ask(std::uint64_t pictures);

  SDL_Window* const window_;
  // Wayland tells no window that it is hidden, but it calls back after a picture only when that was seen.
  wl_surface* surface_ = nullptr;
  wl_callback* question_ = nullptr;
  std::uint64_t picturesBefore_ = 0;
  Clock::time_point askedWithPicture_;
  bool unanswered_ = false;
};

}  // namespace host
