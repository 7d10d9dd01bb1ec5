#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Scripting/Engine/Natives/Natives.h"
#include "Scripting/Engine/TestHarness.h"
#include "Tests/Scripts/Menagerie.h"
#include "Tests/Scripts/Performance.h"

namespace scripts {
namespace {

using namespace zadaradud;
using zadaradud::testing::ReadFile;
using zadaradud::testing::WithHarness;

TEST(Members, AreWrittenAndReadBackOnRealLayersThroughEveryNative) {
  Menagerie menagerie;
  menagerie.AddScript(WithHarness(ReadFile(ZORVANE_TESTS "/Scripts/Members_test.js")));
  menagerie.document["objects"].back()["size"] = "1000 1000";  // the pointer is over it
  const Performance performance(menagerie);
  performance.PictureAfter(1);
  tev_scene_zadaradud_mouse_enter(performance.scene, true);
  tev_scene_zadaradud_mouse_input(performance.scene, 0.4, 0.6);

  EXPECT_EQ(performance.Await("update: tests "), "script error in update: tests passed");
  EXPECT_THAT(Performance::Errors(), ::testing::SizeIs(1));
  ASSERT_EQ(AllNatives().size(), 109u);
  for (std::size_t i = 0; i < AllNatives().size(); ++i)
    EXPECT_TRUE(Performance::CallCounts().nativesCalled[i]) << AllNatives()[i].name;
}

TEST(Members, TakeAnyValueWhileTheSceneIsDrawn) {
  Menagerie menagerie;
  menagerie.AddScript(WithHarness(ReadFile(ZORVANE_TESTS "/Scripts/BadValues_test.js")));
  const Performance performance(menagerie);
  EXPECT_EQ(performance.Await("update: tests "), "script error in update: tests passed");
  EXPECT_THAT(Performance::Errors().size(), ::testing::Le(20u)) << ::testing::PrintToString(Performance::Errors());
}

}  // namespace
}  // namespace scripts
