// The script of a live value: its "init" and "update" take the value and give the next one, and its listeners run when
// it is told what happens.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "Scripting/Engine/ProgramCore.h"

namespace zadaradud {

class PropertyScriptProgram final : public IScriptProgram {
 public:
  using Host = const ScriptHostContext&;

  PropertyScriptProgram(std::shared_ptr<ScriptEngineContext> context, SceneRuntimeContext* scene);
  ~PropertyScriptProgram() override;

  // Runs the top level, which finds the script's own properties. False when that fails.
  bool Start(const PropertyScriptRequest& request, Host host);

  bool Valid() const override { return !core_->guard.switchedOff; }
  bool Initialised() const override { return core_->initialised; }
  bool OnlyListens() const override { return onlyListens_; }
  std::uint8_t CursorHandlerMask() const override { return core_->Capabilities().cursorMask; }
  bool ListensToUpdates() const override { return core_->Capabilities().listensToUpdates; }

  std::unique_ptr<DynamicValue> RunInit(Host host, const DynamicValue& current) override;
  void RunUserNotices(Host host) override;
  // Null for a script without "update", or when that gives nothing usable.
  std::unique_ptr<DynamicValue> Evaluate(Host host, const DynamicValue& current) override;
  void RunUpdateListeners(Host host) override;
  void ApplyProjectProperties(const PropertyMap& all, const PropertyMap& changed) override;

  void DispatchCursorClick(Host host) override { core_->DispatchCursor(kScriptCursorClick, host); }
  void DispatchCursorDown(Host host) override { core_->DispatchCursor(kScriptCursorDown, host); }
  void DispatchCursorEnter(Host host) override { core_->DispatchCursor(kScriptCursorEnter, host); }
  void DispatchCursorLeave(Host host) override { core_->DispatchCursor(kScriptCursorLeave, host); }
  void DispatchCursorMove(Host host) override { core_->DispatchCursor(kScriptCursorMove, host); }
  void DispatchCursorUp(Host host) override { core_->DispatchCursor(kScriptCursorUp, host); }
  void DispatchAnimationEvent(Host host, std::string_view name, double frame, bool ownLayer) override {
    core_->DispatchAnimationMarker(host, name, frame, ownLayer);
  }
  void DispatchMediaThumbnailChanged(const Vector3f& primary, const Vector3f& text) override {
    core_->DispatchThumbnail(primary, text);
  }
  void DispatchMediaEventJson(std::string_view json) override { core_->DispatchMedia(json); }
  void DispatchResizeScreen(Host host) override { core_->DispatchResize(host); }
  void DispatchGeneralSettings(Host host) override { core_->DispatchLanguage(host); }
  void Destroy() override { core_->EndProgram(); }

  // Whether a script without "update" is left alone while the library waits for nothing. For the whole process.
  static std::atomic<bool>& IdleEvaluationSkip();

 private:
  struct Parameter {
    JSAtom name;
    const DynamicValue* value;                    // of the owner
    std::optional<std::uint64_t> writtenVersion;  // of a vector, which the script may change in place meanwhile
  };

  void SendSceneState(Host host);
  bool WriteParams(const ProgramCore::Operation& operation, std::string_view name);
  bool Idle(Host host) const;

  const std::shared_ptr<ProgramCore> core_;
  std::vector<Parameter> parameters_;
  bool degrees_ = false;
  bool onlyListens_ = false;
  bool noticesSent_ = false;
};

}  // namespace zadaradud
