// One script, started for one owner. It can destroy its own layer, and with it its program, in the middle of a call. So
// a program shares its core with the calls that are running.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string_view>

#include "Scripting/Engine/ScriptEngineContext.h"
#include "Scripting/IScriptEngine.h"

namespace zadaradud {

// What the script answers to.
struct ScriptProgramCapabilities {
  bool hasUpdate = false;
  std::uint8_t cursorMask = 0;  // of ScriptCursorEvent, for handlers and listeners
  bool hasAnimationEvent = false;
  bool listensToUpdates = false;
  bool listensToAnimations = false;
};

class ProgramCore : public std::enable_shared_from_this<ProgramCore> {
 public:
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
  ProgramCore(std::shared_ptr<ScriptEngineContext> context, SceneRuntimeContext* scene);

  // Compiles the script and runs its top level, which finds scriptProperties as they are.
  bool CreateProgram(const Operation& operation, const PropertyScriptRequest& request);
  bool Runs() const { return !guard.switchedOff && !ended; }
  JSValue Program() const { return programObject_.NewReference(); }  // the first argument of most entry points
  const ScriptProgramCapabilities& Capabilities();                   // listeners come at any time

  // Each does nothing unless the program runs.
  void DispatchCursor(ScriptCursorEvent event, const ScriptHostContext& host);
  void DispatchAnimationMarker(const ScriptHostContext& host, std::string_view name, double frame, bool ownLayer);
  void DispatchThumbnail(const Vector3f& primary, const Vector3f& text);
  void DispatchMedia(std::string_view json);
  void DispatchResize(const ScriptHostContext& host);
  void DispatchLanguage(const ScriptHostContext& host);
  void EndProgram();

  const std::shared_ptr<ScriptEngineContext> context;
  SceneRuntimeContext* const scene;
  ScriptGuard guard;
  ScriptValue scriptProperties;
  bool initialised = false;
  bool ended = false;

 private:
  ScriptValue programObject_;
  ScriptProgramCapabilities capabilities_;
  std::uint64_t knownListeners_ = 0;  // as of the context's
};

}  // namespace zadaradud
