#include "Runtime/Scripts/ScriptSchedule.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"

namespace zadaradud {

void ScriptSchedule::RegisterScriptedValue(ScriptedDynamicValue* value) {
  if (!value) return;
  scriptedValues_.push_back(value);
  tickOrderDirty_ = true;
}

void ScriptSchedule::UnregisterScriptedValue(ScriptedDynamicValue* value) {
  if (!value) return;
  std::ranges::replace(scriptedValues_, value, nullptr);
  std::ranges::replace(scriptTickOrder_, value, nullptr);
  tickOrderDirty_ = true;
}

void ScriptSchedule::RegisterSceneScript(std::string layer, std::string source) {
  IScriptEngine* const engine = context_.scriptEngine();
  if (!engine || context_.TearingDown()) return;
  std::unique_ptr<ISceneScriptProgram> program =
      engine->CreateSceneScriptProgram(context_, std::move(layer), std::move(source),
                                       context_.properties->projectProperties(), context_.input->hostContext());
  if (program && program->Valid()) sceneScripts_.push_back({std::move(program)});
}

bool ScriptSchedule::HasScripts() const {
  return std::ranges::any_of(scriptedValues_, [](const auto* value) { return value && value->program(); }) ||
         std::ranges::any_of(sceneScripts_, [](const SceneScript& script) { return script.program != nullptr; });
}

std::size_t ScriptSchedule::ScriptRank(const ScriptedDynamicValue* value) const {
  return context_.order->NodeRank(value->layer()).value_or(std::numeric_limits<std::size_t>::max());
}

std::vector<std::size_t> ScriptSchedule::InLayerOrder(
    const std::function<bool(const ScriptedDynamicValue&)>& wanted) const {
  std::vector<std::pair<std::size_t, std::size_t>> ranked;  // each place comes once, so equal ranks keep their order
  for (std::size_t i = 0; i < scriptedValues_.size(); ++i)
    if (scriptedValues_[i] && wanted(*scriptedValues_[i])) ranked.emplace_back(ScriptRank(scriptedValues_[i]), i);
  std::ranges::sort(ranked);
  std::vector<std::size_t> places;
  for (const auto& [rank, place] : ranked) places.push_back(place);
  return places;
}

void ScriptSchedule::StartPendingScripts() {
  if (context_.TearingDown()) return;
  const auto isPending = [](const ScriptedDynamicValue* value) { return value && !value->Initialised(); };
  if (std::ranges::none_of(scriptedValues_, isPending)) return;

  // An init may destroy other values. Their places stay empty, while their addresses may be taken anew.
  const std::vector<std::size_t> pending =
      InLayerOrder([](const ScriptedDynamicValue& value) { return !value.Initialised(); });
  for (const std::size_t place : pending)
    if (ScriptedDynamicValue* value = scriptedValues_[place]) value->RunInit();
  for (const std::size_t place : pending)
    if (ScriptedDynamicValue* value = scriptedValues_[place]) value->RunUserNotices();
}

void ScriptSchedule::RebuildScriptTickOrder() {
  tickOrderDirty_ = false;
  std::erase(scriptedValues_, nullptr);  // no loop over them is running now
  scriptTickOrder_.clear();
  for (const std::size_t place : InLayerOrder([](const ScriptedDynamicValue&) { return true; }))
    scriptTickOrder_.push_back(scriptedValues_[place]);
}

void ScriptSchedule::RunPropertyScripts() {
  if (tickOrderDirty_) RebuildScriptTickOrder();
  for (std::size_t i = 0, count = scriptTickOrder_.size(); i < count && i < scriptTickOrder_.size(); ++i)
    if (ScriptedDynamicValue* value = scriptTickOrder_[i]) value->reevaluate();
}

void ScriptSchedule::RunSceneScripts() {
  endedPrograms_.clear();
  const ScriptHostContext& host = context_.input->hostContext();
  for (std::size_t i = 0, count = sceneScripts_.size(); i < count && i < sceneScripts_.size(); ++i)
    if (ISceneScriptProgram* program = sceneScripts_[i].program.get()) program->Tick(host);
}

void ScriptSchedule::TellAll(const Call& call) {
  for (std::size_t i = 0, count = scriptedValues_.size(); i < count && i < scriptedValues_.size(); ++i) {
    ScriptedDynamicValue* value = scriptedValues_[i];
    if (value && value->program()) call(*value->program());
  }
  for (std::size_t i = 0, count = sceneScripts_.size(); i < count && i < sceneScripts_.size(); ++i)
    if (ISceneScriptProgram* program = sceneScripts_[i].program.get()) call(*program);
}

void ScriptSchedule::TellLayer(std::string_view layer, const Call& call) {
  for (std::size_t i = 0; i < scriptedValues_.size(); ++i) {
    ScriptedDynamicValue* value = scriptedValues_[i];
    if (value && value->layer() == layer && value->program()) call(*value->program());
  }
  for (std::size_t i = 0; i < sceneScripts_.size(); ++i) {
    ISceneScriptProgram* program = sceneScripts_[i].program.get();
    if (program && program->LayerName() == layer) call(*program);
  }
}

void ScriptSchedule::DestroyScripts() {
  TellAll([](IScriptProgram& script) { script.Destroy(); });
}

bool ScriptSchedule::EndScriptedValue(std::size_t place) {
  ScriptedDynamicValue* const value = scriptedValues_[place];
  if (!value) return false;
  UnregisterScriptedValue(value);  // first, for its handler may destroy the layer once more
  if (value->program()) value->program()->Destroy();
  return true;
}

bool ScriptSchedule::EndSceneScript(std::size_t place) {
  if (!sceneScripts_[place].program) return false;
  endedPrograms_.emplace_back(std::move(sceneScripts_[place].program))->Destroy();
  return true;
}

void ScriptSchedule::ForgetLayerScripts(const std::string& layer) {
  if (layer.empty()) return;
  for (std::size_t i = 0; i < scriptedValues_.size(); ++i)
    if (scriptedValues_[i] && scriptedValues_[i]->layer() == layer) EndScriptedValue(i);
  for (std::size_t i = 0; i < sceneScripts_.size(); ++i)
    if (sceneScripts_[i].program && sceneScripts_[i].program->LayerName() == layer) EndSceneScript(i);
}

std::size_t ScriptSchedule::TrimScriptsTo(std::size_t valueCount, std::size_t scriptCount) {
  std::size_t ended = 0;
  for (std::size_t i = valueCount; i < scriptedValues_.size(); ++i) ended += EndScriptedValue(i);
  if (valueCount < scriptedValues_.size()) scriptedValues_.resize(valueCount);
  for (std::size_t i = scriptCount; i < sceneScripts_.size(); ++i) ended += EndSceneScript(i);
  if (scriptCount < sceneScripts_.size()) sceneScripts_.resize(scriptCount);
  return ended;
}

void ScriptSchedule::RecordScriptError(std::string text) {
  if (!text.empty()) scriptErrors_.push_back(std::move(text));
}

}  // namespace zadaradud
