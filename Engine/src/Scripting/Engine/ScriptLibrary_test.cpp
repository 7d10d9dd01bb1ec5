// Runs the tests of Library/, which are scripts.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "Scripting/Engine/TestHarness.h"
#include "Scripting/Engine/TestPatience.h"
#include "Scripting/Engine/TestScene.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

std::vector<std::string> ReportOf(const std::string& tests) {
  const testing::LogCapture quiet;
  testing::ScriptedScene scene(testing::PatientScripts::Limits(), {{"MyColor", RuntimeScalarValue::String("1 0 0")}});
  scene.AddLayer("layer");
  scene.AddValue(testing::WithHarness(tests), DynamicValue(0), {.layer = "layer"});
  for (int frame = 0; frame < 100 && scene->scripts->scriptErrorCount() == 0; ++frame) scene.Tick();
  return scene.TakeErrors();
}

class ScriptLibrary : public ::testing::TestWithParam<std::string> {};

TEST_P(ScriptLibrary, PassesItsTests) {
  EXPECT_THAT(ReportOf(testing::ReadFile(testing::kScriptLibraryFolder / (GetParam() + "_test.js"))),
              ElementsAre("update: tests passed"));
}

INSTANTIATE_TEST_SUITE_P(, ScriptLibrary, ::testing::Values("Vectors", "Timers", "Globals"),
                         [](const auto& info) { return info.param; });

TEST(ScriptTests, CanFail) {
  EXPECT_THAT(ReportOf("\ntest('sum', function*() { yield; expect([new Vec2(1, 2)], [new Vec2(1, 3)], 'it'); });"),
              ElementsAre(R"(update: tests failed: sum, line 2: it is [{"x":1,"y":2}], not [{"x":1,"y":3}])"));
}

TEST(VectorsAndMatrices, AgreeWithACalculationInPython) {
  const testing::TemporaryFolder folder;
  const std::string cases = folder.path() / "cases.json";
  ASSERT_EQ(std::system(("python3 '" ZORVANE_TESTS "/Fixtures/expect_vectors.py' >'" + cases + "'").c_str()), 0);
  EXPECT_THAT(ReportOf("const cases = " + testing::ReadFile(cases) + ";" +
                       testing::ReadFile(testing::kScriptLibraryFolder / "Matrices_test.js")),
              ElementsAre("update: tests passed"));
}

TEST(SceneListeners, AreTheirScriptsOwnAndStopAtTheFirstError) {
  testing::ScriptedScene scene;
  const DynamicValue& calls = scene.AddValue("export function update() { return shared.calls; }");
  for (const char* const update : {"", "export function update() { shared.calls += 'u'; }"})
    scene.AddValue(std::string(R"(
      shared.calls ??= '';
      scene.on('load', () => { shared.calls += 'L'; });
      engine.on('update', () => { shared.calls += 'U'; throw 'first'; });
      engine.on('update', () => { shared.calls += 'never'; });
      export function init() { Promise.resolve().then(() => scene.on('update', () => { shared.calls += 'never'; })); })") +
                   update);
  scene.Tick();
  EXPECT_THAT(scene.TakeErrors(), ElementsAre("update: first", "update: first"));
  scene.Tick();
  EXPECT_EQ(calls.getString(), "LLuUU");
}

}  // namespace
}  // namespace zadaradud
