// The script of a layer: ticked in every frame, and told of all that happens.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "Scripting/Engine/ProgramCore.h"

namespace zadaradud {

class SceneScriptProgram final : public ScriptProgram<ISceneScriptProgram> {
 public:
  SceneScriptProgram(std::shared_ptr<ScriptEngineContext> context, SceneRuntimeContext& scene, std::string layerName);

  // Runs the top level and "init". False when the script does not compile or its top level fails.
  bool Start(std::string_view source, const PropertyMap& properties, const ScriptHostContext& host);

  const std::string& LayerName() const override { return layerName_; }
  void ApplyProjectProperties(const PropertyMap& all, const PropertyMap& changed) override;
  void Tick(const ScriptHostContext& host) override;

 private:
  const std::string layerName_;
};

}  // namespace zadaradud
