// One script, started for one owner: what the programs of values and of layers have in common.
//
// A script can destroy its own layer, and with it its program, in the middle of a call. So a program shares its core
// with the calls that are running.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string_view>

#include "Scripting/Engine/ScriptEngineContext.h"
#include "Scripting/IScriptEngine.h"

namespace zadaradud {

// Which handlers the script has.
struct ScriptProgramCapabilities {
  bool hasUpdate = false;
  std::uint8_t cursorMask = 0;  // of ScriptCursorEvent
  bool hasAnimationEvent = false;
};

class ProgramCore : public std::enable_shared_from_this<ProgramCore> {
 public:
  enum class Kind { Value = 0, Scene = 1 };

  // Stands around an operation: keeps the core alive, makes its scene the current one, and sets the deadline.
  class Operation {
   public:
    explicit Operation(ProgramCore& core) : Operation(core, core.context->limits().callBudgetMs) {}
    Operation(ProgramCore& core, double budgetMs)
        : core_(core.shared_from_this()), scope_(*core.context, core.scene, budgetMs), budgetMs_(budgetMs) {}

    // The arguments are taken over. Nothing when the call failed, which was reported under the name.
    std::optional<ScriptValue> Call(std::string_view name, LibFn entry,
                                    std::initializer_list<JSValue> arguments) const {
      return core_->context->Call(&core_->guard, name, entry, arguments, budgetMs_);
    }
    bool Overran(std::string_view name) const { return core_->context->Overran(&core_->guard, name, budgetMs_); }

   private:
    const std::shared_ptr<ProgramCore> core_;
    const ScriptEngineContext::CallScope scope_;
    const double budgetMs_;
  };

  // The context is ready. The scene may be null.
  ProgramCore(std::shared_ptr<ScriptEngineContext> context, SceneRuntimeContext* scene, Kind kind);

  // Compiles the script and runs its top level. The properties may be null.
  bool CreateProgram(const PropertyScriptRequest& request, const PropertyMap* properties,
                     const ScriptHostContext& host);
  bool Runs() const { return !guard.switchedOff && !ended; }
  JSValue Program() const { return programObject_.NewReference(); }  // the first argument of most entry points

  // Each does nothing unless the program runs.
  void DispatchCursor(ScriptCursorEvent event, const ScriptHostContext& host);
  void DispatchAnimationMarker(const ScriptHostContext& host, std::string_view name, double frame);
  void DispatchThumbnail(const Vector3f& primary, const Vector3f& text);
  void DispatchMedia(std::string_view json);
  void DispatchResize(const ScriptHostContext& host);
  void DispatchLanguage(const ScriptHostContext& host);
  void EndProgram();

  const std::shared_ptr<ScriptEngineContext> context;
  SceneRuntimeContext* const scene;
  const Kind kind;
  ScriptGuard guard;
  ScriptProgramCapabilities capabilities;
  ScriptValue scriptProperties;
  bool initialised = false;
  bool ended = false;

 private:
  ScriptValue programObject_;
};

// Passes on to the core what both kinds of programs are told.
template <class Interface>
class ScriptProgram : public Interface {
 public:
  using Host = const ScriptHostContext&;

  explicit ScriptProgram(std::shared_ptr<ProgramCore> core) : core_(std::move(core)) {}
  ~ScriptProgram() override { core_->ended = true; }

  bool Valid() const override { return !core_->guard.switchedOff; }
  std::uint8_t CursorHandlerMask() const override { return core_->capabilities.cursorMask; }

  void DispatchCursorClick(Host host) override { core_->DispatchCursor(kScriptCursorClick, host); }
  void DispatchCursorDown(Host host) override { core_->DispatchCursor(kScriptCursorDown, host); }
  void DispatchCursorEnter(Host host) override { core_->DispatchCursor(kScriptCursorEnter, host); }
  void DispatchCursorLeave(Host host) override { core_->DispatchCursor(kScriptCursorLeave, host); }
  void DispatchCursorMove(Host host) override { core_->DispatchCursor(kScriptCursorMove, host); }
  void DispatchCursorUp(Host host) override { core_->DispatchCursor(kScriptCursorUp, host); }
  void DispatchAnimationEvent(Host host, std::string_view name, double frame) override {
    core_->DispatchAnimationMarker(host, name, frame);
  }
  void DispatchMediaThumbnailChanged(const Vector3f& primary, const Vector3f& text) override {
    core_->DispatchThumbnail(primary, text);
  }
  void DispatchMediaEventJson(std::string_view json) override { core_->DispatchMedia(json); }
  void DispatchResizeScreen(Host host) override { core_->DispatchResize(host); }
  void DispatchGeneralSettings(Host host) override { core_->DispatchLanguage(host); }
  void Destroy() override { core_->EndProgram(); }

 protected:
  const std::shared_ptr<ProgramCore> core_;
};

}  // namespace zadaradud
