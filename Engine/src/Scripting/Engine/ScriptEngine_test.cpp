#include "Scripting/Engine/ScriptEngine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numbers>
#include <thread>

#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Scripting/Engine/TestScene.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using testing::LogCapture;
using testing::ScriptedScene;
using ::testing::StartsWith;

const DynamicValue kText{std::string()};

// Each handler adds its name, and what it was given, to a text.
constexpr char kDiary[] = R"(
  const note = (text) => { shared.diary = (shared.diary ?? '') + text + ';'; };
  export function init() { note('init'); }
  export function applyGeneralSettings(settings) { note(settings.language); }
  export function applyUserProperties(changed) { note(JSON.stringify(changed)); }
  export function resizeScreen(size) { note('resize ' + size); }
  export function cursorUp(event) { note('up ' + event.button + ' ' + event.worldPosition); }
  export function animationEvent(event) { note(event.name + ' ' + event.frame); }
  export function mediaStatusChanged(event) { note('status ' + event.textColor); }
  export function mediaThumbnailChanged(event) { note('cover ' + event.primaryColor + ',' + event.textColor); }
  export function destroy() { note('destroy'); }
)";

std::string TakeDiary(ScriptedScene& scene) {
  return scene.engine
      ->Evaluate("export function update() { const d = shared.diary ?? ''; shared.diary = ''; return d; }", {}, kText,
                 scene->input->hostContext())
      ->getString();
}

TEST(ScriptEngine, GivesValuesTheFormThatTheyHad) {
  const DynamicValue vec3(Vector3f{1, 2, 3}), ivec2(Vector2i{1, 2}), number(1.5f), tenth(0.1f), whole(1), truth(true);
  const struct {
    const char* answer;
    const DynamicValue& current;
    DynamicValue expected;
  } cases[] = {
      {"v.add(1)", vec3, DynamicValue(Vector3f{2, 3, 4})},
      {"'1, 2,3'", vec3, DynamicValue(Vector3f{1, 2, 3})},
      {"'7 x 9'", vec3, DynamicValue(Vector3f{7, 0, 0})},
      {"'inf 1e999 5'", vec3, DynamicValue(Vector3f{0, 0, 5})},
      {"({x: '1', y: 2, get z() { throw 1; }})", vec3, DynamicValue(Vector3f{0, 2, 0})},
      {"null", vec3, DynamicValue(Vector3f{})},
      {"false", vec3, DynamicValue(false)},
      {"3e9", ivec2, DynamicValue(Vector2i{2147483647, 2147483647})},
      {"new Vec2(-2.7, NaN)", ivec2, DynamicValue(Vector2i{-2, 0})},
      {"new Vec4(1, 2, 3, 4)", number, DynamicValue(Vector3f{1, 2, 3})},
      {"v * 2", number, DynamicValue(3.0f)},
      {"v + 6", whole, DynamicValue(7)},
      {"2.5", whole, DynamicValue(2.5f)},
      {"'a\\ud800\\u00e4'", whole, DynamicValue(std::string("a\ufffd\u00e4"))},
      {"v === 0.1", tenth, DynamicValue(true)},
      {"undefined", number, number},
      {"Symbol()", number, number},
      {"({})", truth, truth},
  };
  ScriptEngine engine;
  engine.SetLimits(testing::LimitsOnACountingClock());
  for (const auto& [answer, current, expected] : cases) {
    const auto value =
        engine.Evaluate(std::string("export function update(v) { return ") + answer + "; }", {}, current, {});
    EXPECT_EQ(value->getType(), expected.getType()) << answer;
    EXPECT_EQ(value->toString(), expected.toString()) << answer;
  }
}

TEST(ScriptEngine, ShowsAnglesInDegrees) {
  constexpr float kHalfTurn = std::numbers::pi_v<float>;
  ScriptedScene scene;
  const DynamicValue& angles =
      scene.AddValue("export function update(v) { v.x = v.y > 89.99 && v.y < 90.01 ? 180 : 0; return v; }",
                     DynamicValue(Vector3f{0, kHalfTurn / 2, 0}), {.semantic = PropertyScriptValueSemantic::Angles});
  scene.Tick();
  EXPECT_EQ(angles.getVec3(), (Vector3f{kHalfTurn, kHalfTurn / 2, 0}));
}

TEST(ScriptEngine, TellsHandlersWhatHappens) {
  ScriptedScene scene(testing::LimitsOnACountingClock(), {{"speed", RuntimeScalarValue::Float(2)}});
  scene.AddLayer("sun");
  scene.AddValue(kDiary, kText, {.layer = "sun"});
  scene.Tick(2);
  EXPECT_EQ(TakeDiary(scene), R"(init;en-us;{"speed":2};)");

  scene->input->SetScreenResolution({800, 600});
  scene->input->SetScreenResolution({640, 480});
  scene->input->SetLanguage("de-de");
  scene.Tick();
  scene->properties->ApplyProjectPropertyOverride({{"speed", RuntimeScalarValue::Float(3)}});
  EXPECT_EQ(TakeDiary(scene), R"(resize 640 480;de-de;{"speed":3};)");

  ScriptHostContext host = scene->input->hostContext();
  host.eventButton = 2;
  host.cursorWorldPosition = {4, 5, 0};
  scene->scripts->TellAll([&](IScriptProgram& script) {
    EXPECT_EQ(script.CursorHandlerMask(), kScriptCursorUp);
    script.DispatchCursorDown(host);
    script.DispatchCursorUp(host);
    script.DispatchAnimationEvent(host, "step", 12, true);
    for (const char* json :
         {R"({"type": "mediaStatusChanged", "textColor": [1, 0.5]})", R"({"type": "init"})", "", "{", R"({"type": 4})"})
      script.DispatchMediaEventJson(json);
    script.DispatchMediaThumbnailChanged({1, 0, 0}, {0, 1, 0});
    script.Destroy();
    script.Destroy();
    script.DispatchCursorUp(host);
  });
  EXPECT_EQ(TakeDiary(scene), "up 2 4 5 0;step 12;status 1 0.5 0;cover 1 0 0,0 1 0;destroy;");
  EXPECT_THAT(scene.TakeErrors(), ElementsAre(StartsWith("unreadable media payload: "),
                                              "untyped media payload: media event has no readable type"));
}

TEST(ScriptEngine, WritesAScriptsOwnPropertiesOverItsDefaults) {
  for (const std::string declaration : {"var", "let", "const"}) {
    ScriptedScene scene;
    ScriptedDynamicValue::Properties own;
    DynamicValue& speed = *(own["speed"] = std::make_unique<DynamicValue>(3.0f));
    own["tint"] = std::make_unique<DynamicValue>(std::string("1 0.5 0"));
    own["drift"] = std::make_unique<DynamicValue>(Vector2f{0, 0});
    const DynamicValue& text = scene.AddValue("export " + declaration + R"( scriptProperties = createScriptProperties()
        .addSlider({name: 'speed', value: 1}).addColor({name: 'tint', value: [0, 0]})
        .addCombo({name: 'mode', options: [{value: 'calm'}]}).addAnything({name: 'mode', value: 'wild'}).finish();
      export function update() {
        const {speed, tint, mode, drift} = scriptProperties;
        return [speed, tint.multiply(2), mode, ++drift.x].join();
      })",
                                              kText, {}, std::move(own));
    scene.Tick();
    EXPECT_EQ(text.getString(), "3,2 1 0,calm,1") << declaration;
    speed.update(4.0f);
    EXPECT_EQ(text.getString(), "4,2 1 0,calm,2") << "a vector keeps what the script made of it";
  }
}

TEST(ScriptEngine, LeavesAScriptWithoutUpdateAloneUntilATimerIsDue) {
  ScriptedScene scene;
  const SceneNode& layer = scene.AddLayer("lamp");
  scene.AddValue("export function init() { setTimeout(() => { thisLayer.visible = false; }, 250); }", DynamicValue(0),
                 {.layer = "lamp"});
  scene.Tick();
  ScriptEngine::ResetCallCounts();
  scene.Tick(3);
  EXPECT_TRUE(layer.visible);
  EXPECT_EQ(ScriptEngine::GetCallCounts().skippedEvaluations, 3u);
  scene.Tick();
  EXPECT_FALSE(layer.visible);

  EXPECT_TRUE(ScriptEngine::SetIdleEvaluationSkipForTests(false));
  scene.Tick();
  EXPECT_FALSE(ScriptEngine::SetIdleEvaluationSkipForTests(true));
  EXPECT_EQ(ScriptEngine::GetCallCounts().skippedEvaluations, 3u);
}

TEST(ScriptEngine, GivesUpdateWhatATimerHasJustMadeOfItsValue) {
  ScriptedScene scene;
  SceneNode& layer = scene.AddLayer("lamp");
  auto visible = std::make_unique<ScriptedDynamicValue>(
      *scene.scene.runtime,
      "setTimeout(() => { thisLayer.visible = false; }, 100); export function update(v) { return v; }",
      ScriptedDynamicValue::Site{.layer = "lamp"}, ScriptedDynamicValue::Properties(), DynamicValue(true));
  scene->scripts->RegisterScriptedValue(visible.get());
  visible->Start();
  scene->nodeBindings->RegisterNodeVisibility("lamp", &layer, std::move(visible));
  scene.Tick();
  EXPECT_TRUE(layer.visible);
  scene.Tick(3);
  EXPECT_FALSE(layer.visible);
}

TEST(ScriptEngine, CompilesASourceOnceAndStartsNothingBeforeAScriptAsks) {
  ScriptEngine::ResetStartupMetrics();
  ScriptedScene scene;
  scene.engine->NotifyVideoEnded({}, "layer");
  scene.Tick();
  EXPECT_EQ(ScriptEngine::GetStartupMetrics().librariesReady, 0u);

  for (int i = 0; i < 2; ++i) {
    scene.AddValue("let calls = 0; export function update() { return ++calls; }");
    EXPECT_FALSE(scene.AddValue("export function update( {").program());
  }
  scene.Tick(2);
  EXPECT_EQ(scene.values[0]->getInt(), 2);
  EXPECT_EQ(scene.values[2]->getInt(), 2) << "each has variables of its own";
  EXPECT_EQ(ScriptEngine::GetStartupMetrics().compiles, 2u);
  EXPECT_THAT(scene.TakeErrors(), ElementsAre(StartsWith("script load: "), StartsWith("script load: ")));
}

TEST(ScriptEngine, LetsAScriptDeclareANameThatIsTaken) {
  ScriptedScene scene;
  scene.AddValue(
      "export let scriptProperties = 1, thisLayer = 2;"
      "export function update() { return scriptProperties + thisLayer; }");
  scene.AddValue("var three; function three() { return 3; } export function update() { return three(); }");
  scene.AddValue("import {mix} from 'WEMath'; function mix() {} export function update() { return mix(1, 5, 0.5); }");
  scene.Tick();
  for (const auto& value : scene.values) EXPECT_EQ(value->getInt(), 3);
  EXPECT_THAT(scene.TakeErrors(), IsEmpty());
}

TEST(ScriptEngine, LetsASceneRestWhoseScriptDoesNotCompile) {
  ScriptedScene scene;
  scene->clocks->RegisterSettingClock({.fps = 30, .length = 30, .mode = ScalarAnimationMode::Loop});
  scene.AddValue("export function update( {");
  scene.Tick();
  EXPECT_EQ(scene->DescribeTimeAdvancingWork(), 0u);
  scene.AddValue("export function init() {}");
  EXPECT_EQ(scene->DescribeTimeAdvancingWork(), kScriptsWork);
}

TEST(ScriptEngine, NamesTheSourcesOwnLineInAnError) {
  const std::string head = "import {\n mix\n} from 'WEMath';\nexport\n{ mix\n};\n";
  for (const char* line : {"export function update() { null.x; }", "let 5;", "throw new Error('no');"}) {
    LogCapture log;
    ScriptedScene scene;
    scene.AddValue(head + line);
    scene.Tick();
    EXPECT_THAT(log.Take(), ElementsAre(StartsWith("1 script error in "), HasSubstr("<script>:7:"))) << line;
  }
}

TEST(ScriptEngine, LogsAFewErrorsInFullAndThenCountsThem) {
  double seconds = 0;
  ScriptLimits limits = testing::LimitsOnACountingClock();
  limits.secondsClock = [&] { return seconds; };
  LogCapture log;
  ScriptedScene scene(limits);
  scene.AddValue("export function update() { throw 'again'; }");
  scene.Tick(5);
  EXPECT_EQ(log.Take(), std::vector<std::string>(5, "1 script error in update: again"));
  scene.Tick(100);
  EXPECT_THAT(log.Take(),
              ElementsAre("1 script errors in update: 1 more since the last report, latest: update: again"));
  seconds = 10;
  scene.Tick(2);
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr(": 100 more since")));
  EXPECT_EQ(scene.TakeErrors().size(), 5u);
}

TEST(ScriptEngine, LetsNoScriptWriteALineOfTheLog) {
  LogCapture log;
  ScriptedScene scene;
  scene.AddValue(R"(throw {message: '\x1b[2J\n\x9b' + 'x'.repeat(1016) + '\u20ac and more',
                           stack: 'scene not loaded, ha\r\n\nscene not loaded, ho' + 'y'.repeat(1e6)};)");
  const std::vector<std::string> lines = log.Take();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[0], "1 script error in script start:  [2J  " + std::string(1016, 'x'));
  EXPECT_THAT(lines[1], StartsWith("1     scene not loaded, ha \n    scene not loaded, hoyyy"));
  EXPECT_LT(lines[1].size(), 1100u);
}

TEST(ScriptEngine, RunsThePromiseJobsOfACallWithinIt) {
  ScriptedScene scene;
  const DynamicValue& done = scene.AddValue(R"(
    let done = 0;
    export function init() {
      queueMicrotask(() => { throw new Error('first'); });
      Promise.resolve().then(() => ++done).then(() => ++done);
    }
    export function update() { return done; })");
  scene.Tick();
  EXPECT_EQ(done.getInt(), 2);
  EXPECT_THAT(scene.TakeErrors(), ElementsAre("job: first"));
}

TEST(ScriptEngine, StartsRunsAndEndsOnThreeThreads) {
  constexpr char kScript[] = R"(
    function depth() { try { return depth() + 1; } catch { return 1; } }
    const measure = (name) => localStorage.set(name, depth() > 20);
    measure('start');
    export function update() { measure('update'); }
    export function destroy() { measure('destroy'); })";
  const testing::TemporaryFolder folder;
  std::unique_ptr<ScriptedScene> scene;
  std::jthread builder([&] {
    scene = std::make_unique<ScriptedScene>();
    (*scene)->ScriptStorage()->Configure(folder.path(), "main", false);
    scene->AddValue(kScript);
    // Each waits for the next, so that no stack lies where an earlier one lay.
    std::jthread([&] {
      scene->Tick();
      std::jthread([&] { scene.reset(); }).join();
    }).join();
  });
  builder.join();
  EXPECT_EQ(testing::ReadFile(folder.path() / "screen-main.json"),
            R"({"entries":{"destroy":"true","start":"true","update":"true"},"version":1})");
}

TEST(ScriptEngine, OutlivesAProgramThatGoesDuringItsOwnCall) {
  ScriptEngine engine;
  ScriptLimits limits;
  std::unique_ptr<IScriptProgram> program;
  auto current = std::make_unique<DynamicValue>(1);
  int looks = 0;
  limits.nanosecondClock = [&] {
    if (program && program->Initialised() && ++looks == 4) program.reset(), current.reset();
    return 0;
  };
  engine.SetLimits(limits);
  program = engine.CreatePropertyScriptProgram(
      nullptr, {.script = "export function update() { for (let i = 0; i < 1e5; ++i); }"}, {});
  EXPECT_FALSE(program->Evaluate({}, *current));
  EXPECT_FALSE(program);
}

}  // namespace
}  // namespace zadaradud
