// The script of a live value: its "init" and "update" take the value and give the next one.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "Scripting/Engine/ProgramCore.h"

namespace zadaradud {

class PropertyScriptProgram final : public ScriptProgram<IPropertyScriptProgram> {
 public:
  PropertyScriptProgram(std::shared_ptr<ScriptEngineContext> context, SceneRuntimeContext* scene);
  ~PropertyScriptProgram() override;

  // Runs the top level, and hands over the script's own properties. False when that fails.
  bool Start(const PropertyScriptRequest& request, const ScriptHostContext& host);

  bool Initialised() const override { return core_->initialised; }

  std::unique_ptr<DynamicValue> RunInit(const ScriptHostContext& host, const DynamicValue& current) override;
  void RunUserNotices(const ScriptHostContext& host) override;
  // Null for a script without "update", or when that gives nothing usable.
  std::unique_ptr<DynamicValue> Evaluate(const ScriptHostContext& host, const DynamicValue& current) override;
  void ApplyProjectProperties(const PropertyMap& all, const PropertyMap& changed) override;

  // Whether a script without "update" is left alone while the library waits for nothing. For the whole process.
  static std::atomic<bool>& IdleEvaluationSkip();

 private:
  struct Parameter {
    JSAtom name;
    const DynamicValue* value;                    // of the owner
    std::optional<std::uint64_t> writtenVersion;  // of a vector, which the script may change in place meanwhile
  };

  void SendSceneState(const ScriptHostContext& host);
  bool WriteParams(const ProgramCore::Operation& operation, std::string_view name);
  bool Idle(const ScriptHostContext& host) const;

  std::vector<Parameter> parameters_;
  bool degrees_ = false;
  bool noticesSent_ = false;
};

}  // namespace zadaradud
