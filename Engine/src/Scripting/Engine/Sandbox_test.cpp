// Hostile scripts, each between two good ones.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "Runtime/Layers/RuntimeLayers.h"
#include "Scripting/Engine/TestScene.h"
#include "Scripting/Engine/Watchdog.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::Contains;
using ::testing::HasSubstr;
using ::testing::Not;
using testing::ScriptedScene;

constexpr char kCounter[] = "let frames = 0; export function update() { return ++frames; }";
constexpr char kSwitchedOff[] = "disabled: script hostile was interrupted on 3 consecutive calls and is switched off";
constexpr char kDropped[] = "disabled: a timer or listener was interrupted on 3 consecutive calls and is dropped";
constexpr char kAllDropped[] = "disabled: script hostile had 3 timers or listeners interrupted in a row";
constexpr char kLateStart[] = "script start: interrupted after 250 ms";

// A call is late at its tenth look at the clock, and memory is soon full.
ScriptLimits TightLimits() {
  ScriptLimits limits = testing::LimitsOnACountingClock(5'000'000);
  limits.memoryBytes = 4 << 20;
  return limits;
}

struct Hostile {
  const char* name;
  std::string script;
  const char* line;        // a part of one that the log must have
  int callsLost = 0;       // by the good ones together
  bool spoilsAll = false;  // their memory or their built-ins
};

void PrintTo(const Hostile& hostile, std::ostream* out) { *out << hostile.name; }

std::string InUpdate(const std::string& body) { return "export function update() { " + body + " }"; }
std::string InInit(const std::string& body) { return "export function init() { " + body + " }"; }

const Hostile kHostile[] = {
    {"TopLevel", "for (;;);", kLateStart},
    {"BreaksOutOfItsWrapper", "}}); for (;;); (function() { return function() {",
     "script load: interrupted after 250 ms"},
    {"Init", InInit("for (;;);"), "init: interrupted after 50 ms"},
    {"Update", InUpdate("for (;;) try { for (;;); } catch {} finally { continue; }"), kSwitchedOff},
    {"Destroy", "export function destroy() { for (;;); }", "destroy: interrupted after 50 ms"},
    {"RegularExpression", InUpdate("/^(a+)+$/.test('a'.repeat(64) + 'b');"), kSwitchedOff},
    {"GetterOfTheAnswer", InUpdate("return {get x() { for (;;); }};"), kSwitchedOff},
    {"ProxyAsTheAnswer", InUpdate("return new Proxy({}, {get() { for (;;); }});"), kSwitchedOff},
    {"SetterOfAProperty", "Object.defineProperty(scriptProperties, 'own', {set() { for (;;); }});",
     "script parameters: interrupted after 50 ms"},
    {"MessageOfAnError", InUpdate("throw {get message() { for (;;); }};"), kSwitchedOff},
    {"StackOfAnError", "throw new Proxy({}, {get() { for (;;); }});", kLateStart},
    {"SlowSteps", InUpdate("for (;;) 'x'.repeat(1e6);"), kSwitchedOff},

    {"SwallowedByAPromise", InUpdate("for (;;) new Promise(() => { for (;;); });"), kSwitchedOff},
    {"SwallowedAndReturns", InUpdate("new Promise(() => { for (;;); }); return 1;"), kSwitchedOff},
    {"SwallowedByAnAsyncFunction", InUpdate("for (;;) (async () => { for (;;); })();"), kSwitchedOff},
    {"SwallowedByANative", InUpdate("for (;;) thisScene.getAnimation('').op({toString() { for (;;); }});"),
     kSwitchedOff},
    {"StackTraceHooks",
     InUpdate("Error.prepareStackTrace = () => { for (;;); }; Error.stackTraceLimit = {valueOf() { for (;;); }};"
              "for (;;) try { for (;;); } catch {}"),
     kSwitchedOff},
    {"NoMemoryForTheError",
     InUpdate("let kept; try { for (;;) kept = {kept}; } catch {} for (;;) try { for (;;) kept = {kept}; } catch {}"),
     kSwitchedOff},

    {"PromiseChain", InUpdate("(function again() { Promise.resolve().then(again).then(again); })();"), kSwitchedOff},
    {"JobBehindAFailingOne", InUpdate("queueMicrotask(() => { throw 1; }); queueMicrotask(() => { for (;;); });"),
     kSwitchedOff},
    {"JobOfAFailingStart", "queueMicrotask(() => { for (;;); }); throw 1;", kLateStart},
    {"JobOfAGetter", InUpdate("return {get x() { queueMicrotask(() => { for (;;); }); }};"), kSwitchedOff},

    {"Interval", InInit("setInterval(() => { for (;;); }, 1);"), kDropped, 3},
    {"JobOfAnInterval", InInit("setInterval(async () => { for (;;) await 0; }, 1);"), kDropped, 3},
    {"TimerThatSetsTheNext", InInit("(function next() { setTimeout(() => { next(); for (;;); }); })();"), kDropped, 3},
    {"Listener", "engine.on('update', () => { for (;;); });", kDropped},
    {"NewTimerInEachUpdate", InUpdate("setTimeout(() => {}); setTimeout(() => { for (;;); });"), kAllDropped, 3},
    {"NewIntervalInEachUpdate", InUpdate("setInterval(() => { for (;;); }, 1);"), kAllDropped, 4},
    {"NewListenerInEachUpdate", InUpdate("engine.on('update', () => { for (;;); });"), kAllDropped},

    {"Recursion", InUpdate("update();"), "update: Maximum call stack size exceeded"},
    {"RecursionThroughNatives", InUpdate("thisScene.getAnimation('').op({toString: update}); throw 'back';"),
     "update: "},
    {"DeepSource", std::string(100'000, '['), "script load: "},
    {"DeepJson", InUpdate("JSON.parse('['.repeat(1e5));"), "update: "},
    {"Unprintable", InUpdate("throw Object.create(null);"), "update: unprintable error"},
    {"MemoryForAWhile", InUpdate("new ArrayBuffer(1e9);"), "update: out of memory"},
    {"MemoryForGood",
     "let kept;" + InUpdate("try { for (;;) kept = [kept, new ArrayBuffer(30000)]; } catch {} for (;;) kept = [kept];"),
     "update: out of memory", 0, true},

    {"Import", InInit("import('/etc/passwd').catch((e) => queueMicrotask(() => { throw e; }));"),
     "could not load module"},
    {"ImportOfTheSystem", "import {open} from 'std';", "Cannot find module 'std'"},
    {"NoWayOut", "throw [typeof std, typeof os, typeof require, typeof process, typeof print, typeof n].join();",
     "undefined,undefined,undefined,undefined,undefined,undefined"},
    {"Waits", "Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0);", "cannot block"},

    {"TakesTheBuiltInsAway",
     InInit("for (const o of [Array.prototype, Map.prototype, JSON, Vec3.prototype, globalThis])"
            "  for (const name of Object.getOwnPropertyNames(o)) try { o[name] = null; } catch {}"
            "thisLayer.origin = '1 2'; setTimeout(() => {});"),
     "init: ", 0, true},
    {"LoopsInTheBuiltIns",
     InInit("setInterval(() => {}, 1); const loop = () => { for (;;); };"
            "for (const name of ['0', '1', 'x', 'sp', 'caps', 'message', 'then'])"
            "  Object.defineProperty(Object.prototype, name, {__proto__: null, get: loop, set: loop});") +
         InUpdate("return {};"),
     "interrupted", 0, true},
};

class Sandbox : public ::testing::TestWithParam<Hostile> {};

TEST_P(Sandbox, Holds) {
  const Hostile& hostile = GetParam();
  constexpr int kFrames = 12;
  testing::LogCapture log;
  {
    ScriptedScene scene(TightLimits());
    scene.AddLayer("hostile");
    const DynamicValue& before = scene.AddValue(kCounter);
    ScriptedDynamicValue::Properties own;
    own["own"] = std::make_unique<DynamicValue>(1);
    scene.AddValue(hostile.script, DynamicValue(Vector3f{}), {.layer = "hostile"}, std::move(own));
    const DynamicValue& after = scene.AddValue(kCounter);
    scene.AddValue("engine.on('update', () => { thisLayer.visible = !thisLayer.visible; });", DynamicValue(0),
                   {.layer = "good"});
    scene.Tick(kFrames);
    if (!hostile.spoilsAll) {
      EXPECT_GE(before.getInt() + after.getInt(), 2 * kFrames - hostile.callsLost);
      EXPECT_THAT(scene.TakeErrors(), Not(Contains(HasSubstr("script good"))));
    }
  }
  const std::vector<std::string> lines = log.Take();
  EXPECT_THAT(lines, Contains(HasSubstr(hostile.line)));
  EXPECT_LE(lines.size(), hostile.spoilsAll ? 30u : 12u);
}

INSTANTIATE_TEST_SUITE_P(, Sandbox, ::testing::ValuesIn(kHostile), [](const auto& info) { return info.param.name; });

TEST(Interrupts, CountOnlyInARow) {
  ScriptedScene scene(TightLimits());
  const DynamicValue& calls = scene.AddValue(R"(
    let calls = 0;
    export function update() { for (++calls; calls % 3 != 0;); return calls; })");
  scene.Tick(9);
  EXPECT_EQ(calls.getInt(), 9);

  ScriptedScene other(TightLimits());
  const DynamicValue& ticks = other.AddValue(R"(
    let ticks = 0;
    setInterval(() => { for (++ticks; ticks % 3 != 0;); }, 1);
    export function update() { return ticks; })");
  other.Tick(9);
  EXPECT_EQ(ticks.getInt(), 9);
}

TEST(Interrupts, TakeAllTimersOnlyFromAScriptWhoseNewOnesKeepHanging) {
  constexpr char kBeat[] = "let beats = 0, frame = 0; setInterval(() => ++beats, 1);";
  const std::pair<std::string, bool> cases[] = {
      {InUpdate("setTimeout(() => { for (;;); }); return beats;"), false},
      {InUpdate("if (++frame % 4 == 0) setTimeout(() => { for (;;); }); return beats;"), true},
      {"setInterval(() => { for (;;); }, 1);" + InUpdate("return beats;"), true}};
  for (const auto& [script, beatsOn] : cases) {
    ScriptedScene scene(TightLimits());
    const DynamicValue& own = scene.AddValue(kBeat + script);
    const DynamicValue& other = scene.AddValue(kBeat + InUpdate("return beats;"));
    scene.Tick(20);
    const int ownBefore = own.getInt(), otherBefore = other.getInt();
    scene.Tick(5);
    EXPECT_EQ(own.getInt() > ownBefore, beatsOn) << script;
    EXPECT_GT(other.getInt(), otherBefore) << script;
  }
}

TEST(Interrupts, LeaveAProgramThatWasSwitchedOffWithoutItsLastWords) {
  ScriptedScene scene(TightLimits());
  scene.AddValue("export function update() { for (;;); } export function destroy() { throw 'heard'; }");
  scene.Tick(5);
  scene->TearDownScripts();
  EXPECT_THAT(scene.TakeErrors(), Not(Contains(HasSubstr("heard"))));
}

TEST(Interrupts, DoNotCountTheTimeThatANewLayerTakesToLoad) {
  std::int64_t now = 0;
  ScriptLimits limits;
  limits.nanosecondClock = [&] { return now; };
  ScriptedScene scene(limits);
  scene->runtimeLayers->SetLayerTemplateLoader([&](std::string_view) { return now += 2'000'000'000, false; });
  scene.AddValue(R"(
    shared.tried = 0;
    export function init() { for (;; ++shared.tried) try { thisScene.createLayer(shared.tried + '.json'); } catch {} })");
  const DynamicValue& tried = scene.AddValue("export function update() { return shared.tried; }");
  scene.Tick();
  EXPECT_EQ(tried.getInt(), 2) << "the third is beyond the allowance of five seconds";
}

TEST(Watchdog, CountsOnlyTheTimeForWhichTheThreadRan) {
  const ScriptLimits limits;
  Watchdog watchdog(limits);
  const Watchdog::Scope call(watchdog, 20);
  std::this_thread::sleep_for(std::chrono::milliseconds(21));
  EXPECT_TRUE(watchdog.KeepGoing());
  { const Watchdog::Loading loading(watchdog); }
  EXPECT_TRUE(watchdog.KeepGoing()) << "loading makes it forget the time before";
}

TEST(Watchdog, LetsInnerScopesShortenTheTimeAndLoadingMoveIt) {
  constexpr std::int64_t kMs = 1'000'000;
  std::int64_t now = 0;
  ScriptLimits limits;
  limits.nanosecondClock = [&] { return now; };
  Watchdog watchdog(limits);
  const auto inTimeAfter = [&](std::int64_t ms) { return now += ms * kMs, watchdog.KeepGoing(); };

  for (int call = 0; call < 2; ++call) {
    const Watchdog::Scope outer(watchdog, 50);
    {
      const Watchdog::Scope shorter(watchdog, 10);
      EXPECT_FALSE(inTimeAfter(10));
    }
    {
      const Watchdog::Loading loading(watchdog);
      EXPECT_TRUE(inTimeAfter(2750));
      const Watchdog::Scope ofWhatIsLoaded(watchdog, 250);
      EXPECT_TRUE(inTimeAfter(249));
      EXPECT_FALSE(inTimeAfter(1));
    }
    EXPECT_TRUE(inTimeAfter(20));
    {
      const Watchdog::Loading loading(watchdog);
      now += 2010 * kMs;  // 10 more than are left of the allowance
    }
    const Watchdog::Scope longer(watchdog, 250);
    EXPECT_TRUE(inTimeAfter(9));
    EXPECT_FALSE(inTimeAfter(1));
  }
}

}  // namespace
}  // namespace zadaradud
