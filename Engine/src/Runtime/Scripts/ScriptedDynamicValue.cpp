#include "Runtime/Scripts/ScriptedDynamicValue.h"

#include <utility>

#include "Runtime/Events/HostInput.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Texts/TextLayers.h"

namespace zadaradud {

// Stands around a call of the value's script. One that writes its own properties would call itself without end, so
// what it writes is seen at its next call.
class ScriptedDynamicValue::Call {
 public:
  explicit Call(ScriptedDynamicValue& value) : running_(value.running_), ownText_(value.context_, value) {
    running_ = true;
  }
  ~Call() { running_ = false; }

  const std::optional<std::string>& writtenText() const { return ownText_.writtenText(); }

 private:
  bool& running_;
  OwnTextWrite ownText_;
};

ScriptedDynamicValue::ScriptedDynamicValue(SceneRuntimeContext& context, std::string_view script, Site site,
                                           Properties properties, const DynamicValue& initial)
    : context_(context),
      contextToken_(context.livenessToken()),
      script_(script),
      site_(std::move(site)),
      properties_(std::move(properties)) {
  update(initial);
  cursor.layer = layer();
  for (const auto& [name, property] : properties_)
    if (property) property->listen([this](const DynamicValue&) { reevaluate(); });
}

void ScriptedDynamicValue::Start() {
  if (!std::exchange(waits_, false)) return;
  const std::string script = std::exchange(script_, {});
  IScriptEngine* const engine = context_.scriptEngine();
  if (!engine) return;
  PropertyScriptRequest request{.script = script,
                                .name = site_.layer,
                                .semantic = site_.semantic,
                                .animationLayerIndex = site_.animationLayerIndex,
                                .effectReference = site_.effectReference,
                                .settingAnimationReference = site_.settingAnimationReference};
  for (const auto& [name, property] : properties_)
    if (property) request.properties[name] = property.get();
  const Call call(*this);
  program_ = engine->CreatePropertyScriptProgram(&context_, request, context_.input->hostContext());
  if (call.writtenText()) update(*call.writtenText());
}

ScriptedDynamicValue::~ScriptedDynamicValue() {
  if (!contextToken_.expired()) context_.scripts->UnregisterScriptedValue(this);
}

bool ScriptedDynamicValue::Initialised() const { return !waits_ && (!HasValidProgram() || program_->Initialised()); }

void ScriptedDynamicValue::RunInit() {
  if (running_ || waits_ || Initialised()) return;
  const Call call(*this);
  if (const std::unique_ptr<DynamicValue> result = program_->RunInit(context_.input->hostContext(), *this))
    update(*result);
  else if (call.writtenText())
    update(*call.writtenText());
}

void ScriptedDynamicValue::RunUserNotices() {
  if (program_) program_->RunUserNotices(context_.input->hostContext());
}

void ScriptedDynamicValue::reevaluate() {
  // While the user's choices are written, each property would run the script; it hears of all of them afterwards.
  if (running_ || context_.properties->ApplyingProperties() || !HasValidProgram()) return;
  if (!program_->Initialised()) {
    RunInit();
    RunUserNotices();
    if (!program_->Valid()) return;
  }

  const Call call(*this);
  // Without an answer, what the script wrote itself stays.
  if (const std::unique_ptr<DynamicValue> result = program_->Evaluate(context_.input->hostContext(), *this))
    update(*result);
  else if (call.writtenText())
    update(*call.writtenText());
}

void ScriptedDynamicValue::RunUpdateListeners() {
  if (running_ || !HasValidProgram() || !program_->Initialised() || !program_->ListensToUpdates()) return;
  const Call call(*this);
  program_->RunUpdateListeners(context_.input->hostContext());
  if (call.writtenText()) update(*call.writtenText());
}

}  // namespace zadaradud
