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
  value->cursor = {.layer = value->layer()};
  scriptedValues_.push_back(value);
  tickOrderDirty_ = true;
}

void ScriptSchedule::UnregisterScriptedValue(ScriptedDynamicValue* value) {
  if (!value || std::exchange(value->cursor.ended, true)) return;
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
  if (!program || !program->Valid()) return;
  const CursorListener cursor{.layer = program->LayerName()};
  sceneScripts_.push_back(std::make_unique<SceneScript>(SceneScript{std::move(program), cursor}));
}

std::size_t ScriptSchedule::sceneScriptCount() const {
  const auto isThere = [](const auto& slot) { return slot != nullptr; };
  return static_cast<std::size_t>(std::ranges::count_if(scriptedValues_, isThere) +
                                  std::ranges::count_if(sceneScripts_, isThere));
}

bool ScriptSchedule::HasPendingScripts() const {
  return std::ranges::any_of(scriptedValues_, [](const auto* value) { return value && !value->Initialised(); });
}

bool ScriptSchedule::HasScripts() const {
  return std::ranges::any_of(scriptedValues_, [](const auto* value) { return value && value->program(); }) ||
         std::ranges::any_of(sceneScripts_, [](const auto& script) { return script != nullptr; });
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
  if (context_.TearingDown() || !HasPendingScripts()) return;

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
  if (!endedScripts_.empty()) {  // no script is being called now, and no loop over them is running
    endedScripts_.clear();
    std::erase(sceneScripts_, nullptr);
  }
  const ScriptHostContext& host = context_.input->hostContext();
  for (std::size_t i = 0, count = sceneScripts_.size(); i < count && i < sceneScripts_.size(); ++i)
    if (const SceneScript* script = sceneScripts_[i].get()) script->program->Tick(host);
}

void ScriptSchedule::TellAll(const Call& call) {
  for (std::size_t i = 0, count = scriptedValues_.size(); i < count && i < scriptedValues_.size(); ++i) {
    ScriptedDynamicValue* value = scriptedValues_[i];
    if (value && value->program()) call(*value->program());
  }
  for (std::size_t i = 0, count = sceneScripts_.size(); i < count && i < sceneScripts_.size(); ++i)
    if (const SceneScript* script = sceneScripts_[i].get()) call(*script->program);
}

void ScriptSchedule::TellLayer(std::string_view layer, const Call& call) {
  for (std::size_t i = 0; i < scriptedValues_.size(); ++i) {
    ScriptedDynamicValue* value = scriptedValues_[i];
    if (value && value->layer() == layer && value->program()) call(*value->program());
  }
  for (std::size_t i = 0; i < sceneScripts_.size(); ++i) {
    const SceneScript* script = sceneScripts_[i].get();
    if (script && script->cursor.layer == layer) call(*script->program);
  }
}

void ScriptSchedule::VisitListeners(std::uint8_t events,
                                    const std::function<void(IScriptProgram&, CursorListener&)>& visit) {
  for (std::size_t i = 0; i < scriptedValues_.size(); ++i) {
    ScriptedDynamicValue* const value = scriptedValues_[i];
    IPropertyScriptProgram* const program = value ? value->program() : nullptr;
    if (program && (program->CursorHandlerMask() & events) && value->Initialised()) visit(*program, value->cursor);
  }
  for (std::size_t i = 0; i < sceneScripts_.size(); ++i)
    if (SceneScript* const script = sceneScripts_[i].get()) visit(*script->program, script->cursor);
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
  if (!sceneScripts_[place]) return false;
  SceneScript& script = *endedScripts_.emplace_back(std::move(sceneScripts_[place]));
  script.cursor.ended = true;
  script.program->Destroy();
  return true;
}

void ScriptSchedule::ForgetLayerScripts(const std::string& layer) {
  if (layer.empty()) return;
  for (std::size_t i = 0; i < scriptedValues_.size(); ++i)
    if (scriptedValues_[i] && scriptedValues_[i]->layer() == layer) EndScriptedValue(i);
  for (std::size_t i = 0; i < sceneScripts_.size(); ++i)
    if (sceneScripts_[i] && sceneScripts_[i]->cursor.layer == layer) EndSceneScript(i);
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
