#include "Runtime/Events/MediaEvents.h"

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"

namespace zadaradud {

void MediaEvents::DispatchMediaEventJson(std::string_view json) {
  if (!enabled_ || json.empty()) return;
  context_.scripts->TellAll([json](IScriptProgram& script) { script.DispatchMediaEventJson(json); });
}

void MediaEvents::DispatchMediaThumbnailChanged(const Vector3f& primaryColour, const Vector3f& textColour) {
  context_.scripts->TellAll(
      [&](IScriptProgram& script) { script.DispatchMediaThumbnailChanged(primaryColour, textColour); });
}

void MediaEvents::RequestUserShortcut(std::string_view property, std::string_view value) {
  constexpr std::size_t kMostRequests = 16;
  if (shortcuts_.size() >= kMostRequests) shortcuts_.erase(shortcuts_.begin());
  shortcuts_.emplace_back(property, value);
}

}  // namespace zadaradud
