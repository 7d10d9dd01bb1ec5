// A script engine for tests: what the scripts do is written in C++.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Runtime/DynamicValue.h"
#include "Scripting/IScriptEngine.h"

namespace zadaradud::testing {

using CallLog = std::vector<std::string>;

// Notes what it is told: by itself in "calls", and with its source in the engine's log.
class StandInProgram : public IScriptProgram {
 public:
  using Result = std::unique_ptr<DynamicValue>;
  using Handler = std::function<Result(const DynamicValue& current)>;

  bool Valid() const override { return valid; }
  bool Initialised() const override { return initialised; }
  bool OnlyListens() const override { return listens && !update; }
  std::uint8_t CursorHandlerMask() const override { return cursorHandlers; }
  bool ListensToUpdates() const override { return listens; }
  Result RunInit(const ScriptHostContext&, const DynamicValue& current) override {
    Note("init");
    initialised = true;
    return init ? init(current) : nullptr;
  }
  Result Evaluate(const ScriptHostContext&, const DynamicValue& current) override {
    Note("update");
    return update ? update(current) : nullptr;
  }
  void RunUserNotices(const ScriptHostContext&) override { Note("notices"); }
  void RunUpdateListeners(const ScriptHostContext&) override { Note("listeners"); }
  void ApplyProjectProperties(const PropertyMap&, const PropertyMap& changed) override {
    lastChanged = changed;
    Note("properties");
  }
  void DispatchCursorClick(const ScriptHostContext& host) override {
    Note("click " + std::to_string(host.eventButton));
  }
  void DispatchCursorDown(const ScriptHostContext& host) override { Note("down " + std::to_string(host.eventButton)); }
  void DispatchCursorEnter(const ScriptHostContext&) override { Note("enter"); }
  void DispatchCursorLeave(const ScriptHostContext&) override { Note("leave"); }
  void DispatchCursorMove(const ScriptHostContext&) override { Note("move"); }
  void DispatchCursorUp(const ScriptHostContext& host) override { Note("up " + std::to_string(host.eventButton)); }
  void DispatchAnimationEvent(const ScriptHostContext&, std::string_view name, double, bool ownLayer) override {
    if (ownLayer || listens) Note((ownLayer ? "event " : "event elsewhere ") + std::string(name));
  }
  void DispatchMediaThumbnailChanged(const Vector3f&, const Vector3f&) override {}
  void DispatchMediaEventJson(std::string_view json) override { Note("media " + std::string(json)); }
  void DispatchResizeScreen(const ScriptHostContext&) override { Note("resize"); }
  void DispatchGeneralSettings(const ScriptHostContext& host) override { Note("language " + host.language); }
  void Destroy() override {
    if (!std::exchange(destroyed, true)) Note("destroy");
  }

  void Note(std::string call) {
    if (log) log->push_back(source + ": " + call);
    if (onCall) onCall(call);
    calls.push_back(std::move(call));
  }

  Handler init, update;
  bool valid = true, initialised = false, listens = false, destroyed = false;
  std::uint8_t cursorHandlers = 0;
  std::function<void(const std::string& call)> onCall;  // what the script does when it is told
  PropertyMap lastChanged;
  CallLog calls;
  std::string source;
  std::shared_ptr<CallLog> log;
};

class StandInScriptEngine : public IScriptEngine {
 public:
  struct Created {
    PropertyScriptRequest request;
    std::string script, name;  // the request only points to them
    StandInProgram* program;   // of the value
  };

  // One whose source says that it listens does.
  std::unique_ptr<IScriptProgram> CreatePropertyScriptProgram(SceneRuntimeContext*,
                                                              const PropertyScriptRequest& request,
                                                              const ScriptHostContext&) override {
    if (request.script.find("syntax error") != request.script.npos) return nullptr;
    auto program = std::make_unique<StandInProgram>();
    program->source = request.script;
    program->listens = request.script.find("listen") != request.script.npos;
    program->log = log;
    created.push_back({request, std::string(request.script), std::string(request.name), program.get()});
    return program;
  }
  void NotifyAnimationLayerEnded(const ScriptHostContext&, std::string_view, std::int32_t, bool) override {}
  void NotifyVideoEnded(const ScriptHostContext&, std::string_view layer) override {
    log->push_back(std::string(layer) + ": video ended");
  }

  std::vector<Created> created;
  std::shared_ptr<CallLog> log = std::make_shared<CallLog>();  // of all scripts; may be kept past the engine
};

}  // namespace zadaradud::testing
