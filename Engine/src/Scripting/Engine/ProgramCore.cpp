#include "Scripting/Engine/ProgramCore.h"

#include <array>
#include <bit>
#include <utility>

#include "Runtime/Layers/LayerNames.h"
#include "Runtime/SceneRuntimeContext.h"

namespace zadaradud {
namespace {

// By the bits of ScriptCursorEvent.
constexpr std::array<std::string_view, 6> kCursorEntries = {"cursorClick", "cursorDown", "cursorEnter",
                                                            "cursorLeave", "cursorMove", "cursorUp"};

// The bits of what it exports, and above them the same of what it listens to.
ScriptProgramCapabilities CapabilitiesOf(JSValueConst caps) {
  const std::int32_t bits = JS_VALUE_GET_TAG(caps) == JS_TAG_INT ? JS_VALUE_GET_INT(caps) : 0;
  return {.hasUpdate = (bits & 1) != 0,
          .cursorMask = static_cast<std::uint8_t>((bits | bits >> 8) >> 1 & 0x3F),
          .hasAnimationEvent = (bits & 0x80) != 0,
          .listensToUpdates = (bits & 0x100) != 0,
          .listensToAnimations = (bits & 0x8000) != 0};
}

}  // namespace

ProgramCore::ProgramCore(std::shared_ptr<ScriptEngineContext> engine, SceneRuntimeContext* owner)
    : context(std::move(engine)), scene(owner) {}

bool ProgramCore::CreateProgram(const Operation& operation, const PropertyScriptRequest& request) {
  if (scene && request.script.find("getInitialLayerConfig") != request.script.npos)
    scene->names->RequestInitialLayerConfig();

  const ScriptEngineContext::Compiled* const compiled = context->Factory(request.script);
  if (operation.Overran("script load") || !compiled) return false;
  if (compiled->error) {
    context->ReportError("script load", compiled->error->message, compiled->error->stack);
    return false;
  }

  JSContext* const js = context->js();
  std::optional<ScriptValue> made =
      operation.Call("script start", LibFn::Make,
                     {compiled->wrapper.NewReference(), NewText(js, request.name),
                      JS_NewInt32(js, request.animationLayerIndex), NewText(js, request.effectReference),
                      NewText(js, request.settingAnimationReference), scriptProperties.NewReference()});
  if (!made) return false;
  programObject_ = std::move(*made);
  capabilities_ = CapabilitiesOf(programObject_.Member("caps").get());
  return true;
}

const ScriptProgramCapabilities& ProgramCore::Capabilities() {
  if (std::exchange(knownListeners_, context->listenersAdded) != context->listenersAdded)
    capabilities_ = CapabilitiesOf(programObject_.Member("caps").get());
  return capabilities_;
}

void ProgramCore::DispatchCursor(ScriptCursorEvent event, const ScriptHostContext& host) {
  if (!Runs() || !(Capabilities().cursorMask & event)) return;
  const Operation operation(*this);
  context->RefreshHost(host);
  const int index = std::countr_zero(static_cast<unsigned>(event));
  operation.Call(kCursorEntries[index], LibFn::CursorEvent,
                 {Program(), JS_NewInt32(context->js(), index), JS_NewInt32(context->js(), host.eventButton)});
}

void ProgramCore::DispatchAnimationMarker(const ScriptHostContext& host, std::string_view name, double frame,
                                          bool ownLayer) {
  if (!Runs()) return;
  const ScriptProgramCapabilities& can = Capabilities();
  if (!can.listensToAnimations && !(can.hasAnimationEvent && ownLayer)) return;
  const Operation operation(*this);
  context->RefreshHost(host);
  JSContext* const js = context->js();
  operation.Call("animationEvent", LibFn::AnimationEvent,
                 {Program(), NewText(js, name), JS_NewNumber(js, frame), JS_NewBool(js, ownLayer)});
}

void ProgramCore::DispatchThumbnail(const Vector3f& primary, const Vector3f& text) {
  if (!Runs()) return;
  const auto number = [this](float value) { return JS_NewNumber(context->js(), value); };
  Operation(*this).Call("mediaThumbnailChanged", LibFn::MediaThumbnail,
                        {Program(), number(primary.x()), number(primary.y()), number(primary.z()), number(text.x()),
                         number(text.y()), number(text.z())});
}

void ProgramCore::DispatchMedia(std::string_view json) {
  if (!Runs() || json.empty()) return;
  Operation(*this).Call("media dispatch", LibFn::MediaJson, {Program(), NewText(context->js(), json)});
}

void ProgramCore::DispatchResize(const ScriptHostContext& host) {
  if (!Runs()) return;
  const Operation operation(*this);
  context->RefreshHost(host);
  operation.Call("resizeScreen", LibFn::ResizeProgram, {Program(), JS_NewBool(context->js(), initialised)});
}

void ProgramCore::DispatchLanguage(const ScriptHostContext& host) {
  if (!Runs() || !initialised) return;
  const Operation operation(*this);
  context->RefreshHost(host);
  operation.Call("applyGeneralSettings", LibFn::NoticeLanguage, {Program()});
}

void ProgramCore::EndProgram() {
  if (ended || !initialised) return;
  ended = true;
  if (!guard.switchedOff) Operation(*this).Call("destroy", LibFn::DestroyProgram, {Program()});
}

}  // namespace zadaradud
