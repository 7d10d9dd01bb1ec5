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

class StandInProgram : public IPropertyScriptProgram {
 public:
  using Result = std::unique_ptr<DynamicValue>;
  using Handler = std::function<Result(const DynamicValue& current)>;

  bool Valid() const override { return valid; }
  std::uint8_t CursorHandlerMask() const override { return 0; }
  void ApplyProjectProperties(const PropertyMap&, const PropertyMap&) override { calls.push_back("properties"); }
  void DispatchCursorClick(const ScriptHostContext&) override {}
  void DispatchCursorDown(const ScriptHostContext&) override {}
  void DispatchCursorEnter(const ScriptHostContext&) override {}
  void DispatchCursorLeave(const ScriptHostContext&) override {}
  void DispatchCursorMove(const ScriptHostContext&) override {}
  void DispatchCursorUp(const ScriptHostContext&) override {}
  void DispatchAnimationEvent(const ScriptHostContext&, std::string_view, double) override {}
  void DispatchMediaThumbnailChanged(const Vector3f&, const Vector3f&) override {}
  void DispatchMediaEventJson(std::string_view) override {}
  void DispatchResizeScreen(const ScriptHostContext&) override {}
  void DispatchGeneralSettings(const ScriptHostContext&) override {}
  void Destroy() override {}

  bool Initialised() const override { return initialised; }
  bool ProducesValues() const override { return producesValues; }
  bool UpdateReturnedValue() const override { return updateReturned; }
  Result RunInit(const ScriptHostContext&, const DynamicValue& current) override {
    calls.push_back("init");
    initialised = true;
    return init ? init(current) : nullptr;
  }
  Result Evaluate(const ScriptHostContext&, const DynamicValue& current) override {
    calls.push_back("update");
    Result result = update ? update(current) : nullptr;
    updateReturned = result != nullptr;
    if (!result && producesValues) result = std::make_unique<DynamicValue>(current);
    return result;
  }
  void RunUserNotices(const ScriptHostContext&) override { calls.push_back("notices"); }

  Handler init, update;
  bool valid = true, initialised = false, producesValues = true, updateReturned = false;
  std::vector<std::string> calls;
};

class StandInScriptEngine : public IScriptEngine {
 public:
  struct Created {
    PropertyScriptRequest request;
    std::string script, name;  // the request only points to them
    DynamicValue initial;
    StandInProgram* program;  // of the value
  };

  std::unique_ptr<IPropertyScriptProgram> CreatePropertyScriptProgram(SceneRuntimeContext*,
                                                                      const PropertyScriptRequest& request,
                                                                      const DynamicValue& initial,
                                                                      const ScriptHostContext&) override {
    if (request.script.find("syntax error") != request.script.npos) return nullptr;
    auto program = std::make_unique<StandInProgram>();
    created.push_back({request, std::string(request.script), std::string(request.name), initial, program.get()});
    return program;
  }
  std::unique_ptr<ISceneScriptProgram> CreateSceneScriptProgram(SceneRuntimeContext&, std::string, std::string,
                                                                PropertyMap, const ScriptHostContext&) override {
    return nullptr;
  }
  void RunResizeScreenCallbacks(const ScriptHostContext&) override {}
  void RunAnimationEventCallbacks(const ScriptHostContext&, std::string_view, double) override {}
  void NotifyAnimationLayerEnded(const ScriptHostContext&, std::string_view, std::int32_t, bool) override {}
  void NotifyVideoEnded(const ScriptHostContext&, std::string_view) override {}

  std::vector<Created> created;
};

}  // namespace zadaradud::testing
