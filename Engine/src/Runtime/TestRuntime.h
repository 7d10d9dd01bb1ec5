// A flat scene of 200 x 100 without pictures, whose runtime context has stand-ins for scripts.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Runtime/Scripts/TestScripts.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud::testing {

class RuntimeTest : public ::testing::Test {
 protected:
  SceneNode& AddLayer(const std::string& name, const Vector3f& origin = {}, SceneNode* parent = nullptr) {
    const auto node = std::make_shared<SceneNode>(name, origin);
    (parent ? parent : scene.sceneGraph.get())->AppendChild(node);
    runtime.nodes->RegisterNode(name, node.get());
    runtime.layers->RegisterNodeSize(name, {40, 20});
    return *node;
  }

  // A script that has started. It logs under the name of its layer.
  StandInProgram& AddValueScript(const std::string& layer) {
    const LiveValues::OfLayer owner(*runtime.values, layer);
    auto value = std::make_unique<ScriptedDynamicValue>(runtime, layer, ScriptedDynamicValue::Site{.layer = layer},
                                                        ScriptedDynamicValue::Properties{}, DynamicValue(1.0f));
    runtime.scripts->RegisterScriptedValue(value.get());
    value->Start();
    runtime.values->Own(std::move(value));
    return *engine->created.back().program;
  }
  // One that has run its init, and hears everything.
  StandInProgram& AddListener(const std::string& layer) {
    StandInProgram& program = AddValueScript(layer);
    program.initialised = program.listens = true;
    program.cursorHandlers = 63;
    return program;
  }

  CallLog TakeLog() { return std::exchange(*engine->log, {}); }
  bool Mutated() { return runtime.changes->ConsumeSceneGraphMutationFlag(); }

  Scene scene;
  StandInScriptEngine* const engine = new StandInScriptEngine;  // the context's
  SceneRuntimeContext& runtime = StartRuntime();

 private:
  SceneRuntimeContext& StartRuntime() {
    SceneRuntimeBootstrap bootstrap;
    bootstrap.width = 200;
    bootstrap.height = 100;
    bootstrap.scriptEngine.reset(engine);
    scene.runtime = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
    scene.runtime->AttachScene(&scene);
    return *scene.runtime;
  }
};

}  // namespace zadaradud::testing
