#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

namespace zadaradud {

// What the host wants to hear of. Set and called on the "main" thread alone.
struct HostCallbacks {
  using FirstFrame = std::function<void()>;
  using PointerInput = std::function<void(bool accepts)>;
  using UserShortcut = std::function<void(std::string_view property, std::string_view value)>;
  using AudioRequirement = std::function<void(bool needed)>;
  using RenderFailure = std::function<void()>;

  FirstFrame firstFrame;  // once per scene: it is on the screen, or never will be
  PointerInput pointerInput;
  UserShortcut userShortcut;  // a script asks for a change of a user property
  AudioRequirement audioRequirement;
  RenderFailure renderFailure;  // a scene that was shown cannot go on
};

}  // namespace zadaradud
