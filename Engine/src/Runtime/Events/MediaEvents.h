// What plays on the machine, as scripts hear of it, and what scripts ask of the host in return.
//
// Not built yet: what others call already does nothing, and the rest is only declared.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneRuntimeContext;

class MediaEvents {
 public:
  explicit MediaEvents(SceneRuntimeContext& context) : context_(context) {}

  void SetMediaIntegrationEnabled(bool on);  // any thread
  bool MediaIntegrationEnabled() const;      // any thread
  void DispatchMediaEventJson(std::string_view json);
  void DispatchMediaThumbnailChanged(const Vector3f& primaryColour, const Vector3f& textColour);

  // A change of a user property that a script asks for, by name and value.
  void RequestUserShortcut(std::string_view property, std::string_view value);
  std::vector<std::pair<std::string, std::string>> TakeUserShortcutRequests();

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
