#include "WindowView.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <wayland-client.h>

#include <utility>

namespace host {
namespace {

constexpr std::chrono::milliseconds kPatience{900};

}  // namespace

WindowView::WindowView(SDL_Window* window) : window_(window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_WAYLAND) surface_ = info.info.wl.surface;
}

WindowView::~WindowView() {
  if (question_) wl_callback_destroy(question_);
}

bool WindowView::seen(std::uint64_t pictures) {
  if (SDL_GetWindowFlags(window_) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN)) return false;
  if (!surface_) return true;
  if (!question_) ask(pictures);
  // The question travels with the next picture, and a wallpaper at rest sends none.
  if (pictures < picturesBefore_ + 2) askedWithPicture_ = Clock::now();
  if (Clock::now() - askedWithPicture_ > kPatience) unanswered_ = true;
  return !unanswered_;
}

void WindowView::ask(std::uint64_t pictures) {
  static constexpr wl_callback_listener listener{.done = answered};
  question_ = wl_surface_frame(surface_);
  wl_callback_add_listener(question_, &listener, this);
  picturesBefore_ = pictures;
}

void WindowView::answered(void* view, wl_callback* question, std::uint32_t) {
  auto& self = *static_cast<WindowView*>(view);
  wl_callback_destroy(question);
  self.question_ = nullptr;
  if (!std::exchange(self.unanswered_, false)) return;
  SDL_Event wake{.type = SDL_USEREVENT};
  SDL_PushEvent(&wake);
}

}  // namespace host
