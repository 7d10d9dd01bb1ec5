#include "Scripting/IsSceneEventScript.h"

#include "Scripting/ExportsFunction.h"

namespace zadaradud {

bool IsSceneEventScript(std::string_view script) {
  if (ExportsFunction(script, "update")) return false;
  for (const std::string_view call : {"engine.on(", "scene.on(", "thisScene.on("})
    if (script.find(call) != script.npos) return true;
  return false;
}

}  // namespace zadaradud
