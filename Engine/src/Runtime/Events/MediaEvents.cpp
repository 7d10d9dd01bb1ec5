// Not built yet: what others call already does nothing.
#include "Runtime/Events/MediaEvents.h"

namespace zadaradud {

void MediaEvents::SetMediaIntegrationEnabled(bool) {}
void MediaEvents::DispatchMediaEventJson(std::string_view) {}
std::vector<std::pair<std::string, std::string>> MediaEvents::TakeUserShortcutRequests() { return {}; }

}  // namespace zadaradud
