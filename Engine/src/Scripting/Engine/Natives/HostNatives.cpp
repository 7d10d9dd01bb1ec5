#include <cmath>
#include <limits>

#include "Audio/AudioSpectrumSnapshot.h"
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/Events/MediaEvents.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/Scripts/SceneScriptStorage.h"
#include "Scripting/Engine/Natives/LocalTimeOfDay.h"
#include "Scripting/Engine/Natives/NativeCall.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

JSValue Error(NativeCall& c) {
  const std::size_t longest = c.context.limits().errorTextBytes;
  c.context.ReportError(c.Text(0), c.Text(1, longest), c.Text(2, longest));
  return Nothing();
}

JSValue Waiting(NativeCall& c) {
  const double due = c.Number(0);
  c.context.nextTimerDue = c.Given(0) && !std::isnan(due) ? due : -std::numeric_limits<double>::infinity();
  c.context.audioRegistered = c.Flag(1);
  return Nothing();
}

JSValue Storage(NativeCall& c) {
  // What is too long is cut where it is still too long, so that the storage refuses it.
  constexpr std::size_t kLongestCharacter = 4;
  const std::string_view operation = c.Text(0);
  const bool global = c.Text(1) == "global";
  const std::string_view key = c.Text(2, SceneScriptStorage::kLongestKey + kLongestCharacter);
  const std::string_view value = c.Text(3, SceneScriptStorage::kQuota);

  ISceneScriptStorage* const storage = c.scene.ScriptStorage();
  if (!storage) return Nothing();
  if (operation == "get") return c.Answer(storage->Get(global, key));
  if (operation == "set") return c.Answer(storage->Set(global, key, value) ? 1 : 0);
  if (operation == "delete") return c.Answer(storage->Delete(global, key) ? 1 : 0);
  if (operation != "clear") return Nothing();
  storage->Clear(global);
  return c.Answer(1);
}

JSValue ShortcutValue(NativeCall& c) {
  const DynamicValue* const value = c.scene.properties->FindPropertyValue(c.Text(0));
  if (!value) return Nothing();
  return c.Answer(value->getType() == DynamicValueType::String ? value->getString() : value->toString());
}

JSValue RequestShortcut(NativeCall& c) {
  if (!c.HasScene()) return Nothing();
  const std::string_view name = c.Text(0), value = c.Text(1);
  c.scene.media->RequestUserShortcut(name, value);
  ZLOG_INFO("script asked for the user shortcut '%s' (bound to '%s')", Printable(name).c_str(),
            Printable(value).c_str());
  return Nothing();
}

JSValue AudioMark(NativeCall& c) {
  c.scene.audio->MarkSceneRequiresAudioResponse();
  return Nothing();
}

const audio::AudioSpectrumSnapshot& Spectrum(NativeCall& c) {
  static const audio::AudioSpectrumSnapshot kSilence;
  return c.HasScene() ? c.scene.audio->CurrentAudioSpectrumSnapshot() : kSilence;
}

JSValue Audio(NativeCall& c) {
  const auto answer = [&](const auto& bands) {
    return c.Tuple(c.ArrayOf(bands.left), c.ArrayOf(bands.right), c.ArrayOf(bands.average));
  };
  const std::int32_t resolution = c.Index(0);
  if (resolution == 16) return answer(Spectrum(c).bands16);
  return resolution == 32 ? answer(Spectrum(c).bands32) : answer(Spectrum(c).bands64);
}

constexpr Native kNatives[] = {
    {"error", Error},
    {"timeOfDay", [](NativeCall& c) { return c.Answer(LocalTimeOfDay(std::chrono::system_clock::now()).value_or(0)); }},
    {"waiting", Waiting},
    {"listenerAdded", [](NativeCall& c) { return ++c.context.listenersAdded, Nothing(); }},
    {"storage", Storage},
    {"shortcutValue", ShortcutValue},
    {"requestShortcut", RequestShortcut},
    {"audioMark", AudioMark},
    {"audioGeneration", [](NativeCall& c) { return c.Answer(Spectrum(c).sequence); }},
    {"audio", Audio},
};

}  // namespace

std::span<const Native> HostNatives() { return kNatives; }

}  // namespace zadaradud
