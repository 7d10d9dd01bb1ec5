#pragma once

#include <memory>
#include <string>

#include "Options.h"

struct SDL_Window;

namespace host {

// A desktop window to play in. One at a time.
class Window {
 public:
  // None where there is no display to open it on.
  static std::unique_ptr<Window> open(const Options& options);
  ~Window();

  // Until somebody closes the window or presses Ctrl-C. False with the reason when the wallpaper cannot be shown.
  bool play(const std::string& source, const Options& options, std::string& error);

 private:
  explicit Window(SDL_Window* window) : window_(window) {}

  SDL_Window* const window_;
};

}  // namespace host
