#include "Window.h"

#include <SDL.h>
#include <SDL_vulkan.h>

#include <algorithm>
#include <array>
#include <cstdlib>

#include "Ending.h"
#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Gpu/Window.h"
#include "Player.h"
#include "WindowView.h"

namespace host {
namespace {

constexpr Size kUsualSize{1280, 720};
// Milliseconds between two looks at whether the wallpaper has failed: at the start, and while all runs by itself.
constexpr int kShortNap = 20, kLongNap = 1000;
// Pictures a second of a window that nobody sees; with fewer, the wallpaper's own time would slow down.
constexpr std::uint32_t kUnseenRate = 4;

bool Named(const char* variable) {
  const char* name = std::getenv(variable);
  return name && *name;
}

// SDL is made for games: they keep the screen awake, want the desktop's effects out of their way, and take the click
// that gives a window the focus for no more than that.
void BehaveAsOneProgramOfMany() {
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  // Behind the X server a scaled desktop enlarges small pictures. Unnamed, no Wayland desktop is meant.
  SDL_SetHint(SDL_HINT_VIDEODRIVER, Named("WAYLAND_DISPLAY") ? "wayland,x11" : "x11");
}

Size DrawableSize(SDL_Window* window) {
  int width = 0, height = 0;
  SDL_Vulkan_GetDrawableSize(window, &width, &height);
  return {static_cast<std::uint32_t>(std::max(width, 1)), static_cast<std::uint32_t>(std::max(height, 1))};
}

// Of the screen that shows the window now.
gpu::DisplayInfo DisplayOf(SDL_Window* window) {
  gpu::DisplayInfo info{.id = 1};
  SDL_DisplayMode mode;
  if (SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(window), &mode) == 0 && mode.refresh_rate > 0)
    info.refreshHz = mode.refresh_rate;
  return info;
}

void MovePointer(tev_scene_zadaradud* scene, SDL_Window* window, const SDL_MouseMotionEvent& motion) {
  int width = 0, height = 0;
  SDL_GetWindowSize(window, &width, &height);
  tev_scene_zadaradud_mouse_input(scene, double(motion.x) / std::max(width, 1), double(motion.y) / std::max(height, 1));
}

void PressButton(tev_scene_zadaradud* scene, const SDL_MouseButtonEvent& press) {
  const auto button = press.button == SDL_BUTTON_LEFT ? 0u : press.button == SDL_BUTTON_RIGHT ? 1u : press.button;
  tev_scene_zadaradud_mouse_button(scene, button, press.state == SDL_PRESSED);
}

// False when the window is to be closed.
bool Handle(const SDL_Event& event, SDL_Window* window, const Player& player) {
  switch (event.type) {
    case SDL_QUIT:  // Ctrl-C too
      return false;
    case SDL_MOUSEMOTION:
      MovePointer(player.scene(), window, event.motion);
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      PressButton(player.scene(), event.button);
      break;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_ENTER) tev_scene_zadaradud_mouse_enter(player.scene(), true);
      if (event.window.event == SDL_WINDOWEVENT_LEAVE) tev_scene_zadaradud_mouse_enter(player.scene(), false);
      break;
    default:
      break;
  }
  return true;
}

}  // namespace

std::unique_ptr<Window> Window::open(const Options& options) {
  // SDL would look for a display that nobody named, and complain on standard error that there is none.
  if (!Named("DISPLAY") && !Named("WAYLAND_DISPLAY")) return nullptr;
  const Size size = options.size.value_or(kUsualSize);
  BehaveAsOneProgramOfMany();
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return nullptr;
  SDL_Window* window = SDL_CreateWindow("Zorvane", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                                        static_cast<int>(size.width), static_cast<int>(size.height),
                                        SDL_WINDOW_VULKAN | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (!window) {
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return nullptr;
  }
  dispatch::mainQueue().setWaker([] {
    SDL_Event wake{.type = SDL_USEREVENT};
    SDL_PushEvent(&wake);
  });
  return std::unique_ptr<Window>(new Window(window));
}

Window::~Window() {
  dispatch::mainQueue().setWaker({});
  SDL_DestroyWindow(window_);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

bool Window::play(const std::string& source, const Options& options, std::string& error) {
  gpu::DisplayInfo display = DisplayOf(window_);
  const gpu::MakeSurface makeSurface = [this](void* instance) {
    VkSurfaceKHR surface{};
    SDL_Vulkan_CreateSurface(window_, static_cast<VkInstance>(instance), &surface);
    return reinterpret_cast<std::uint64_t>(surface);
  };
  const auto device = gpu::systemDevice(makeSurface);
  Size size = DrawableSize(window_);
  // SDL tells of no new scale: whoever paints has to look.
  const auto sizeNow = [this] {
    const Size now = DrawableSize(window_);
    return std::array{now.width, now.height};
  };
  const auto screen = device ? gpu::makeWindowScreen(display, device, makeSurface, sizeNow) : nullptr;
  if (!screen) {
    error = "the graphics driver cannot draw into a window";
    return false;
  }
  const auto layer = gpu::makeLayer(screen, size.width, size.height, 1);
  Ending ending(0, [] {
    SDL_Event quit{SDL_QUIT};
    SDL_PushEvent(&quit);
  });
  const auto listenForEnd = [&] {
    if (SDL_QuitRequested()) ending.ask();
  };
  // Most wallpapers are larger than their window, or of another shape, and it could not show all that was drawn.
  tev_set_scene_resolution(1);
  tev_set_scene_display_framing_enabled(true);
  Player player;
  if (!player.play(source, options, layer, display.id, error)) return false;

  WindowView view(window_);
  for (bool seen = true;;) {
    SDL_Event event;
    const int nap = player.settled() ? kLongNap : kShortNap;
    for (bool arrived = SDL_WaitEventTimeout(&event, nap) != 0; arrived; arrived = SDL_PollEvent(&event)) {
      if (!Handle(event, window_, player)) {
        ending.ask();
        return true;
      }
      // Not every desktop remembers a window's picture, and a wallpaper at rest draws no other.
      if (event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_EXPOSED) screen->repaint();
    }
    if (const auto now = DisplayOf(window_); now != display) screen->setInfo(display = now);
    // While somebody drags an edge there are many sizes, of which the last one counts.
    if (const Size now = DrawableSize(window_); now != size) player.resize(layer, size = now, listenForEnd);
    if (const bool now = view.seen(player.picturesShown()); now != seen) {
      seen = now;
      tev_scene_zadaradud_set_target_fps(player.scene(), seen ? options.fps : std::min(options.fps, kUnseenRate));
    }
    dispatch::mainQueue().pump();
    if (!(error = player.failure()).empty()) return false;
  }
}

}  // namespace host
