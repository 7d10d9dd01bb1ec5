// A scene of empty layers with the real script engine, for tests and measurements.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/SceneScriptStorage.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scripting/Engine/ScriptEngine.h"

namespace zadaradud::testing {

// The usual limits, on a clock that moves on by so much whenever it is looked at: only what never ends is late.
inline ScriptLimits LimitsOnACountingClock(std::int64_t stepNs = 1'000'000) {
  ScriptLimits limits;
  limits.nanosecondClock = [stepNs, now = std::make_shared<std::int64_t>()] { return *now += stepNs; };
  limits.secondsClock = [] { return 0.0; };
  return limits;
}

class ScriptedScene {
 public:
  explicit ScriptedScene(ScriptLimits limits = LimitsOnACountingClock(), PropertyMap properties = {}) {
    auto made = std::make_unique<ScriptEngine>();
    engine = made.get();
    engine->SetLimits(std::move(limits));
    scene.runtime = std::make_unique<SceneRuntimeContext>(
        SceneRuntimeBootstrap{.width = 320,
                              .height = 180,
                              .projectProperties = std::move(properties),
                              .defaultProperties = std::nullopt,
                              .scriptEngine = std::move(made),
                              .scriptStorage = std::make_unique<SceneScriptStorage>()});
    scene.runtime->AttachScene(&scene);
  }
  ~ScriptedScene() { scene.runtime->TearDownScripts(); }

  SceneRuntimeContext* operator->() { return scene.runtime.get(); }

  SceneNode& AddLayer(std::string name) {
    const auto node = std::make_shared<SceneNode>();
    scene.sceneGraph->AppendChild(node);
    scene.runtime->nodes->RegisterNode(std::move(name), node.get());
    return *node;
  }

  ScriptedDynamicValue& AddValue(std::string_view script, const DynamicValue& initial = DynamicValue(0),
                                 ScriptedDynamicValue::Site site = {}, ScriptedDynamicValue::Properties own = {}) {
    values.push_back(
        std::make_unique<ScriptedDynamicValue>(*scene.runtime, script, std::move(site), std::move(own), initial));
    scene.runtime->scripts->RegisterScriptedValue(values.back().get());
    values.back()->Start();
    return *values.back();
  }

  void Tick(int frames = 1, double seconds = 0.0625) {
    while (frames-- > 0) scene.runtime->Tick(seconds);
  }

  // Those since the last call.
  std::vector<std::string> TakeErrors() {
    std::vector<std::string> errors = scene.runtime->scripts->scriptErrors();
    scene.runtime->scripts->ClearScriptErrors();
    return errors;
  }

  Scene scene;
  ScriptEngine* engine;
  std::vector<std::unique_ptr<ScriptedDynamicValue>> values;
};

}  // namespace zadaradud::testing
