// Not built yet: what others call already does nothing.
#include "Runtime/Events/CursorEvents.h"

namespace zadaradud {

void CursorEvents::DispatchDeferredCursorFrame() {}
bool CursorEvents::DispatchCursorFrameEvents(bool wasInside) { return wasInside; }
void CursorEvents::SetNodeCursorTarget(std::string, bool, bool, bool) {}
void CursorEvents::ForgetLayer(std::string_view) {}
void CursorEvents::SaveLayer(std::string_view, LayerRestorers&) {}

}  // namespace zadaradud
