#include "Runtime/Events/MediaEvents.h"

#include <gmock/gmock.h>

#include "Runtime/TestRuntime.h"

namespace zadaradud {
namespace {

using MediaEventsTest = testing::RuntimeTest;

TEST_F(MediaEventsTest, ScriptsHearOnlyWhileItIsSwitchedOn) {
  AddListener("layer");
  AddValueScript("value");
  runtime.media->DispatchMediaEventJson("early");
  runtime.media->SetMediaIntegrationEnabled(true);
  runtime.media->DispatchMediaEventJson("");
  runtime.media->DispatchMediaEventJson("song");
  EXPECT_THAT(TakeLog(), ::testing::ElementsAre("layer: media song", "value: media song"));
}

TEST_F(MediaEventsTest, TheLastSixteenShortcutsWaitForTheHost) {
  for (int i = 0; i <= 16; ++i) runtime.media->RequestUserShortcut("link", std::to_string(i));
  const MediaEvents::UserShortcutRequests requests = runtime.media->TakeUserShortcutRequests();
  ASSERT_EQ(requests.size(), 16u);
  EXPECT_EQ(requests.front().second, "1");
  EXPECT_EQ(requests.back().second, "16");
  EXPECT_TRUE(runtime.media->TakeUserShortcutRequests().empty());
}

}  // namespace
}  // namespace zadaradud
