#include "Runtime/Scripts/ScriptSchedule.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerOrder.h"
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

std::size_t ScriptSchedule::sceneScriptCount() const {
  return scriptedValues_.size() - static_cast<std::size_t>(std::ranges::count(scriptedValues_, nullptr));
}

bool ScriptSchedule::HasPendingScripts() const {
  return std::ranges::any_of(scriptedValues_, [](const auto* value) { return value && !value->Initialised(); });
}

bool ScriptSchedule::HasScripts() const {
  return std::ranges::any_of(scriptedValues_, [](const auto* value) { return value && value->Scripted(); });
}

bool ScriptSchedule::Waits(std::string_view layer, std::string_view script) const {
  return std::ranges::any_of(scriptedValues_, [&](const ScriptedDynamicValue* value) {
    return value && value->Waits() && value->layer() == layer && value->script() == script;
  });
}

void ScriptSchedule::StartWaitingScripts() {
  if (context_.TearingDown()) return;
  std::vector<std::size_t> listeners;
  for (const bool ofLayers : {false, true}) {
    for (std::size_t i = 0; i < scriptedValues_.size(); ++i) {
      ScriptedDynamicValue* const value = scriptedValues_[i];
      if (!value || !value->Waits() || value->layer().empty() == ofLayers) continue;
      value->Start();
      if (scriptedValues_[i] && value->program() && value->program()->OnlyListens()) listeners.push_back(i);
    }
  }
  for (const std::size_t place : listeners) {
    if (ScriptedDynamicValue* value = scriptedValues_[place]) value->RunInit();
    if (ScriptedDynamicValue* value = scriptedValues_[place]) value->RunUserNotices();
  }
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
  StartWaitingScripts();  // of layers that were built since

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

void ScriptSchedule::RunUpdateListeners() {
  for (std::size_t i = 0, count = scriptTickOrder_.size(); i < count && i < scriptTickOrder_.size(); ++i)
    if (ScriptedDynamicValue* value = scriptTickOrder_[i]) value->RunUpdateListeners();
}

void ScriptSchedule::TellAll(const Call& call) {
  for (std::size_t i = 0, count = scriptedValues_.size(); i < count && i < scriptedValues_.size(); ++i) {
    ScriptedDynamicValue* value = scriptedValues_[i];
    if (value && value->program()) call(*value->program());
  }
}

void ScriptSchedule::TellOfAnimation(std::string_view layer, std::string_view event, double frame) {
  const ScriptHostContext& host = context_.input->hostContext();
  for (std::size_t i = 0; i < scriptedValues_.size(); ++i) {
    ScriptedDynamicValue* value = scriptedValues_[i];
    if (value && value->program())
      value->program()->DispatchAnimationEvent(host, event, frame, value->layer() == layer);
  }
}

void ScriptSchedule::VisitListeners(std::uint8_t events,
                                    const std::function<void(IScriptProgram&, CursorListener&)>& visit) {
  for (std::size_t i = 0; i < scriptedValues_.size(); ++i) {
    ScriptedDynamicValue* const value = scriptedValues_[i];
    IScriptProgram* const program = value ? value->program() : nullptr;
    if (program && (program->CursorHandlerMask() & events) && value->Initialised()) visit(*program, value->cursor);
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

void ScriptSchedule::ForgetLayerScripts(const std::string& layer) {
  if (layer.empty()) return;
  for (std::size_t i = 0; i < scriptedValues_.size(); ++i)
    if (scriptedValues_[i] && scriptedValues_[i]->layer() == layer) EndScriptedValue(i);
}

std::size_t ScriptSchedule::TrimScriptsTo(std::size_t count) {
  std::size_t ended = 0;
  for (std::size_t i = count; i < scriptedValues_.size(); ++i) ended += EndScriptedValue(i);
  if (count < scriptedValues_.size()) scriptedValues_.resize(count);
  return ended;
}

void ScriptSchedule::RecordScriptError(std::string text) {
  if (!text.empty()) scriptErrors_.push_back(std::move(text));
}

}  // namespace zadaradud
