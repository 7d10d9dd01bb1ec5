#include "Runtime/Events/CursorEvents.h"

#include <utility>

#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"

namespace zadaradud {
namespace {

constexpr std::uint8_t kHoverEvents = kScriptCursorEnter | kScriptCursorLeave | kScriptCursorMove;
constexpr std::uint8_t kButtonEvents = kScriptCursorClick | kScriptCursorDown | kScriptCursorUp;

constexpr std::uint32_t BitOf(int button) { return std::uint32_t{1} << button; }

}  // namespace

bool CursorEvents::DispatchCursorFrameEvents(bool wasInside) {
  const ScriptHostContext& host = context_.input->hostContext();
  const bool inside = host.inWindow;
  if (context_.TearingDown()) return inside;
  if (!framesLive_) {
    if (!deferredWasInside_) deferredWasInside_ = wasInside;
    if (context_.scripts->HasPendingScripts()) return inside;
    framesLive_ = true;
    wasInside = *std::exchange(deferredWasInside_, std::nullopt);
  }

  // Were it left to the tick, handlers that change the scene in every frame would put the release off for ever.
  context_.runtimeLayers->ReleaseRetiredLayers();
  ForgetCursorBlocker();
  if (inside)
    Hover();
  else if (wasInside)
    LeaveAll();

  const std::uint32_t pressed = inside ? host.buttonsPressed : 0, released = host.buttonsReleased;
  if ((pressed | released) == 0) return inside;
  for (int button = 0; button < 32; ++button) {
    if (pressed & BitOf(button)) Press(button);
    if (released & BitOf(button)) Release(button, inside);
  }
  return inside;
}

void CursorEvents::DispatchDeferredCursorFrame() {
  framesLive_ = true;
  if (const std::optional<bool> wasInside = std::exchange(deferredWasInside_, std::nullopt))
    DispatchCursorFrameEvents(*wasInside);
}

void CursorEvents::Send(IScriptProgram& script, Event event) {
  (script.*event)(context_.input->hostContext());
  ForgetCursorBlocker();  // the handler may have moved, hidden or made layers
}

void CursorEvents::Hover() {
  context_.scripts->VisitListeners(kHoverEvents, [this](IScriptProgram& script, CursorListener& listener) {
    const CursorVisit visit = Visit(listener);
    if (visit == CursorVisit::Blocked) return;
    const bool hovered = visit == CursorVisit::Over;
    if (std::exchange(listener.hovered, hovered) != hovered)
      Send(script, hovered ? &IScriptProgram::DispatchCursorEnter : &IScriptProgram::DispatchCursorLeave);
    if (hovered && !listener.ended) Send(script, &IScriptProgram::DispatchCursorMove);
  });
}

void CursorEvents::LeaveAll() {
  context_.scripts->VisitListeners(kHoverEvents, [this](IScriptProgram& script, CursorListener& listener) {
    if (std::exchange(listener.hovered, false)) Send(script, &IScriptProgram::DispatchCursorLeave);
  });
}

void CursorEvents::Press(int button) {
  context_.input->SetEventButton(button);
  context_.scripts->VisitListeners(kButtonEvents, [&](IScriptProgram& script, CursorListener& listener) {
    listener.pressed &= ~BitOf(button);
    if (Visit(listener) != CursorVisit::Over) return;
    listener.pressed |= BitOf(button);
    Send(script, &IScriptProgram::DispatchCursorDown);
  });
}

void CursorEvents::Release(int button, bool inside) {
  context_.input->SetEventButton(button);
  context_.scripts->VisitListeners(kButtonEvents, [&](IScriptProgram& script, CursorListener& listener) {
    const bool wasDown = (listener.pressed & BitOf(button)) != 0;
    listener.pressed &= ~BitOf(button);
    const bool hit = inside && Visit(listener) == CursorVisit::Over;
    if (wasDown || hit || listener.layer.empty()) Send(script, &IScriptProgram::DispatchCursorUp);
    if (wasDown && hit && !listener.ended) Send(script, &IScriptProgram::DispatchCursorClick);
  });
}

void CursorEvents::Broadcast(Event event) {
  context_.scripts->TellAll([&](IScriptProgram& script) { Send(script, event); });
}

void CursorEvents::DispatchCursorClick(int button) {
  context_.input->SetEventButton(button);
  Broadcast(&IScriptProgram::DispatchCursorClick);
}

void CursorEvents::DispatchCursorDown(int button) {
  context_.input->SetEventButton(button);
  Broadcast(&IScriptProgram::DispatchCursorDown);
}

void CursorEvents::DispatchCursorUp(int button) {
  context_.input->SetEventButton(button);
  Broadcast(&IScriptProgram::DispatchCursorUp);
}

void CursorEvents::DispatchCursorEnter() { Broadcast(&IScriptProgram::DispatchCursorEnter); }
void CursorEvents::DispatchCursorLeave() { Broadcast(&IScriptProgram::DispatchCursorLeave); }
void CursorEvents::DispatchCursorMove() { Broadcast(&IScriptProgram::DispatchCursorMove); }

}  // namespace zadaradud
