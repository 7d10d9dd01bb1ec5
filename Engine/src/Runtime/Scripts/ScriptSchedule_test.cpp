#include "Runtime/Scripts/ScriptSchedule.h"

#include <gmock/gmock.h>

#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Runtime/Scripts/TestScripts.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using testing::CallLog;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using testing::StandInScriptEngine;

// A scene of two layers, "back" before "front", whose scripts log what they are told.
class ScriptScheduleTest : public ::testing::Test {
 protected:
  ScriptScheduleTest() {
    auto scripts = std::make_unique<StandInScriptEngine>();
    engine = scripts.get();
    log = engine->log;
    SceneRuntimeBootstrap bootstrap;
    bootstrap.scriptEngine = std::move(scripts);
    context = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
    context->nodes->RegisterNode("back", &back);
    context->nodes->RegisterNode("front", &front);
  }

  ScriptedDynamicValue* Add(const char* layer, const char* source) {
    auto value = std::make_unique<ScriptedDynamicValue>(*context, source, ScriptedDynamicValue::Site{.layer = layer},
                                                        ScriptedDynamicValue::Properties{}, DynamicValue(1.0f));
    context->scripts->RegisterScriptedValue(value.get());
    return values.emplace_back(std::move(value)).get();
  }
  CallLog Tick(double dt = 0.1) {
    log->clear();
    context->Tick(dt);
    return *log;
  }

  SceneNode back, front;
  StandInScriptEngine* engine;
  std::shared_ptr<CallLog> log;
  std::unique_ptr<SceneRuntimeContext> context;
  std::vector<std::unique_ptr<ScriptedDynamicValue>> values;
};

TEST_F(ScriptScheduleTest, ValuesStartTogetherAndRunInTheOrderOfTheirLayers) {
  Add("front", "first");
  Add("unknown", "second");
  Add("back", "third");
  Add("front", "fourth");
  Add("back", "syntax error");
  Add("", "general");
  context->scripts->StartWaitingScripts();
  std::vector<std::string> started;
  for (const auto& created : engine->created) started.push_back(created.script);
  EXPECT_THAT(started, ElementsAre("general", "first", "second", "third", "fourth"));
  EXPECT_THAT(Tick(),
              ElementsAre("third: init", "first: init", "fourth: init", "second: init", "general: init",  //
                          "third: notices", "first: notices", "fourth: notices", "second: notices", "general: notices",
                          "third: update", "first: update", "fourth: update", "second: update", "general: update"));
  EXPECT_EQ(context->DescribeTimeAdvancingWork() & kScriptsWork, kScriptsWork);
}

TEST_F(ScriptScheduleTest, AScriptThatOnlyListensIsReadyWhenTheSceneStands) {
  Add("front", "front");
  Add("front", "front listens");
  Add("back", "back listens");
  context->scripts->StartWaitingScripts();
  EXPECT_THAT(*log, ElementsAre("front listens: init", "front listens: notices", "back listens: init",
                                "back listens: notices"));
  EXPECT_THAT(Tick(), ElementsAre("front: init", "front: notices", "back listens: update", "front: update",
                                  "front listens: update", "back listens: listeners", "front listens: listeners"));
}

TEST_F(ScriptScheduleTest, WhatAnInitDestroysIsNeitherStartedNorRun) {
  Add("back", "destroyer");
  Add("front", "victim");
  Add("front", "heir");
  context->scripts->StartWaitingScripts();
  engine->created[0].program->init = [&](const DynamicValue&) {
    values[1].reset();
    Add("front", "late");  // starts with the next frame
    return nullptr;
  };
  EXPECT_THAT(Tick(), ElementsAre("destroyer: init", "heir: init", "destroyer: notices", "heir: notices",
                                  "destroyer: update", "heir: update"));
  EXPECT_THAT(Tick(), ElementsAre("late: init", "late: notices", "destroyer: update", "heir: update", "late: update"));
}

TEST_F(ScriptScheduleTest, ScriptsHearOfTheHostOncePerChange) {
  context->input->SetScreenResolution({800, 600});
  EXPECT_THAT(Tick(), IsEmpty()) << "nobody listens";

  Add("back", "value");
  Tick();
  context->input->SetScreenResolution({1920, 1080});
  context->input->SetLanguage("DE_de");
  EXPECT_THAT(Tick(), ElementsAre("value: resize", "value: language de-de", "value: update"));
  EXPECT_THAT(Tick(), ElementsAre("value: update"));
}

TEST_F(ScriptScheduleTest, EventsOfAnAnimationReachTheScriptsOfItsLayerAndAllListeners) {
  Add("back", "value");
  Add("front", "other");
  Add("front", "listener");
  Tick();
  context->clocks->RegisterScalarAnimation("back", {.fps = 10, .length = 100, .events = {{2, "half-way"}}});
  Tick(0.1);
  EXPECT_THAT(Tick(0.15), ElementsAre("value: update", "other: update", "listener: update", "value: event half-way",
                                      "listener: event elsewhere half-way", "listener: listeners"));
}

TEST_F(ScriptScheduleTest, EveryScriptEndsOnce) {
  Add("back", "value");
  Tick();
  log->clear();
  context->TearDownScripts();
  Add("front", "too late");
  context->scripts->StartWaitingScripts();
  context.reset();
  EXPECT_THAT(*log, ElementsAre("value: destroy"));
}

}  // namespace
}  // namespace zadaradud
