#include "Runtime/Scripts/ScriptedDynamicValue.h"

#include <gmock/gmock.h>

#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Scripts/TestScripts.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using testing::StandInProgram;
using testing::StandInScriptEngine;

class ScriptedDynamicValueTest : public ::testing::Test {
 protected:
  ScriptedDynamicValueTest() {
    auto scripts = std::make_unique<StandInScriptEngine>();
    engine = scripts.get();
    SceneRuntimeBootstrap bootstrap;
    bootstrap.projectProperties = {{"speed", RuntimeScalarValue::Float(1)}};
    bootstrap.scriptEngine = std::move(scripts);
    context = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
  }

  // With a script property "speed".
  std::unique_ptr<ScriptedDynamicValue> Make(const char* script = "", bool start = true) {
    ScriptedDynamicValue::Properties properties;
    properties["speed"] = std::make_unique<DynamicValue>(1.0f);
    properties["nothing"] = nullptr;
    auto value = std::make_unique<ScriptedDynamicValue>(*context, script, ScriptedDynamicValue::Site{.layer = "leaf"},
                                                        std::move(properties), DynamicValue(0.5f));
    if (start) value->Start();
    return value;
  }
  StandInProgram& program() { return *engine->created.back().program; }
  DynamicValue& speed() { return *engine->created.back().request.properties.at("speed"); }

  StandInScriptEngine* engine;
  std::unique_ptr<SceneRuntimeContext> context;
};

StandInProgram::Result Half(const DynamicValue& current) {
  return std::make_unique<DynamicValue>(current.getFloat() / 2);
}

TEST_F(ScriptedDynamicValueTest, TakesWhatItsScriptGives) {
  const auto value = Make();
  EXPECT_EQ(engine->created.back().request.properties.size(), 1u);
  EXPECT_EQ(value->getFloat(), 0.5f);
  EXPECT_FALSE(value->Initialised());
  std::vector<float> heard;
  value->listen([&](const DynamicValue& v) { heard.push_back(v.getFloat()); });

  program().init = [](const DynamicValue&) { return std::make_unique<DynamicValue>(8.0f); };
  program().update = Half;
  value->reevaluate();
  EXPECT_TRUE(value->Initialised());
  value->RunInit();
  program().update = nullptr;  // gives nothing: whoever follows the value is left alone
  value->reevaluate();
  EXPECT_THAT(heard, ElementsAre(8, 4));
  EXPECT_THAT(program().calls, ElementsAre("init", "notices", "update", "update"));

  program().valid = false;
  value->reevaluate();
  EXPECT_EQ(program().calls.size(), 4u);
}

TEST_F(ScriptedDynamicValueTest, RunsAtOnceWhenAScriptPropertyChanges) {
  const auto value = Make();
  program().update = [&](const DynamicValue&) { return std::make_unique<DynamicValue>(speed().getFloat() * 10); };
  speed().update(3.0f);
  EXPECT_EQ(value->getFloat(), 30);

  // One that writes its own property doesn't run itself without end.
  program().calls.clear();
  program().update = [&](const DynamicValue&) {
    speed().update(speed().getFloat() + 1);
    return std::make_unique<DynamicValue>(speed().getFloat());
  };
  speed().update(1.0f);
  EXPECT_EQ(value->getFloat(), 2);
  EXPECT_THAT(program().calls, ElementsAre("update"));
}

TEST_F(ScriptedDynamicValueTest, WaitsUntilAllOfTheUsersChoicesAreThere) {
  const auto value = Make();
  speed().connect(context->properties->FindPropertyValue("speed"), true);
  program().calls.clear();
  context->properties->ApplyProjectProperties({{"speed", RuntimeScalarValue::Float(5)}});
  EXPECT_EQ(speed().getFloat(), 5);
  EXPECT_THAT(program().calls, ::testing::Not(::testing::Contains("update")));
}

TEST_F(ScriptedDynamicValueTest, KeepsItsConstantWithoutAProgram) {
  const auto value = Make("syntax error");
  EXPECT_EQ(value->program(), nullptr);
  EXPECT_TRUE(value->Initialised());
  value->RunInit();
  value->RunUserNotices();
  value->reevaluate();
  EXPECT_EQ(value->getFloat(), 0.5f);
  EXPECT_EQ(value->version(), 1u);

  // Nothing keeps the scene awake for it.
  SceneNode node;
  context->scripts->RegisterScriptedValue(value.get());
  context->nodeBindings->RegisterNodeVisibility("leaf", &node, Make("syntax error"));
  EXPECT_EQ(context->DescribeTimeAdvancingWork(), 0u);
  context->nodeBindings->RegisterNodeVisibility("leaf", &node, Make());
  EXPECT_EQ(context->DescribeTimeAdvancingWork(), kBindingsWork);
}

TEST_F(ScriptedDynamicValueTest, KeepsTheSceneAwakeWhileItWaits) {
  SceneNode node;
  auto made = Make("syntax error", false);
  ScriptedDynamicValue& value = *made;
  context->nodeBindings->RegisterNodeVisibility("leaf", &node, std::move(made));
  value.reevaluate();
  EXPECT_FALSE(value.Initialised());
  EXPECT_EQ(context->DescribeTimeAdvancingWork(), kBindingsWork);
  value.Start();
  EXPECT_EQ(context->DescribeTimeAdvancingWork(), 0u);
}

TEST_F(ScriptedDynamicValueTest, MayOutliveItsContext) {
  const auto value = Make();
  context.reset();
  EXPECT_EQ(value->getFloat(), 0.5f);
}

}  // namespace
}  // namespace zadaradud
