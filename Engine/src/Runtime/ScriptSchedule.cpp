#include "Runtime/ScriptSchedule.h"

namespace zadaradud {

void ScriptSchedule::DestroyScripts() {
  // A destroy handler may register or forget scripts, so the lists are read anew at each step.
  for (std::size_t i = 0, count = scriptedValues_.size(); i < count && i < scriptedValues_.size(); ++i) {
    if (IPropertyScriptProgram* program = scriptedValues_[i].program) program->Destroy();
  }
  for (std::size_t i = 0, count = sceneScripts_.size(); i < count && i < sceneScripts_.size(); ++i) {
    if (ISceneScriptProgram* program = sceneScripts_[i].program.get()) program->Destroy();
  }
}

}  // namespace zadaradud
