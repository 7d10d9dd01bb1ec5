// What the natives that make a layer have in common.
#pragma once

#include <string>

#include "Runtime/Layers/RuntimeLayers.h"
#include "Scripting/Engine/Natives/NativeCall.h"
#include "Utils/LogAllowance.h"

namespace zadaradud {

// Runs work that reads files and translates shaders, which is not the script's own time.
auto WhileLoading(NativeCall& call, auto work) {
  call.context.nativesUntilTheClock = 0;
  const Watchdog::Loading loading(call.context.watchdog);
  const LogAllowance complaints(call.context.loadingErrorsLeft);
  return work();
}

// Answers the key that `make` gives; the empty one when scripts have made all the layers that they may.
JSValue MakeLayer(NativeCall& call, auto make, std::uint32_t model = MadeByScripts::kNoModel) {
  MadeByScripts& made = call.context.made;
  const std::string key = call.HasScene() && made.HasRoomForLayer() ? WhileLoading(call, make) : std::string();
  if (!key.empty()) made.AddLayer(key, model, call.scene.runtimeLayers->TargetBytesOf(key));
  return call.Answer(key);
}

// Paths turn up in the log.
inline bool IsPrintable(std::string_view path) { return Printable(path) == path; }

}  // namespace zadaradud
