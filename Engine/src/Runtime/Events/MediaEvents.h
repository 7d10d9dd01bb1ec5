// What plays on the machine, as scripts hear of it, and what scripts ask of the host in return.
#pragma once

#include <atomic>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneRuntimeContext;

class MediaEvents {
 public:
  using UserShortcutRequests = std::vector<std::pair<std::string, std::string>>;  // property and value, oldest first

  explicit MediaEvents(SceneRuntimeContext& context) : context_(context) {}

  void SetMediaIntegrationEnabled(bool on) { enabled_ = on; }  // any thread
  bool MediaIntegrationEnabled() const { return enabled_; }    // any thread
  void DispatchMediaEventJson(std::string_view json);          // only while it is on
  void DispatchMediaThumbnailChanged(const Vector3f& primaryColour, const Vector3f& textColour);

  // A change of a user property that a script asks for. The last 16 wait until the host takes them, once per frame.
  void RequestUserShortcut(std::string_view property, std::string_view value);
  UserShortcutRequests TakeUserShortcutRequests() { return std::exchange(shortcuts_, {}); }

 private:
  SceneRuntimeContext& context_;
  std::atomic<bool> enabled_ = false;
  UserShortcutRequests shortcuts_;
};

}  // namespace zadaradud
