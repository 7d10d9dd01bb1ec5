#include "Runtime/Layers/VideoTextures.h"

#include <gmock/gmock.h>

#include "Runtime/TestRuntime.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

class Videos : public testing::RuntimeTest {
 protected:
  Videos() {
    videos.RegisterNodeVideoTexture("screen", "clip");
    videos.SetVideoTextureDuration("clip", 2);
  }
  double Time(const char* texture = "clip") { return videos.ResolveVideoPlaybackState(texture, -1).time; }

  VideoTextures& videos = *runtime.videos;
};

TEST_F(Videos, TheRendererSeesTimeRunOnAndAScriptSeesItWrap) {
  videos.SetNodeVideoTextureRate("screen", 2.5f);
  videos.AdvanceClocks(2);
  EXPECT_EQ(Time(), 5);
  EXPECT_EQ(videos.NodeVideoTextureCurrentTime("screen"), 1);
  EXPECT_EQ(Time("unknown"), -1);
  for (const auto& [asked, time] : {std::pair{12.5, 0.5}, {-3.0, 0.0}, {std::nan(""), 0.0}}) {
    EXPECT_TRUE(videos.SetNodeVideoTextureCurrentTime("screen", asked));
    EXPECT_EQ(Time(), time);
  }
}

TEST_F(Videos, APauseOrARateBelowZeroLetsTheSceneRest) {
  videos.PauseNodeVideoTexture("screen");
  videos.AdvanceClocks(1);
  EXPECT_FALSE(videos.AnyPlays() || videos.NodeVideoTextureIsPlaying("screen"));
  videos.PlayNodeVideoTexture("screen");
  EXPECT_TRUE(videos.AnyPlays());
  videos.SetNodeVideoTextureRate("screen", -1);
  videos.AdvanceClocks(1);
  EXPECT_FALSE(videos.AnyPlays());
  EXPECT_EQ(Time(), 0);
}

TEST_F(Videos, WithoutLoopingThePassThatPlaysIsTheLastAndEachLayerHearsOfItOnce) {
  AddListener("screen");
  videos.RegisterNodeVideoTexture("screen", "mask");
  videos.RegisterNodeVideoTexture("mirror", "clip");
  videos.SetVideoTextureDuration("mask", 2);
  const auto play = [&](double seconds) {
    videos.AdvanceClocks(seconds);
    videos.DispatchVideoEndedEvents();
    return TakeLog();
  };
  play(4.5);
  videos.SetNodeVideoTextureLoop("screen", false);
  EXPECT_THAT(play(1), ElementsAre());
  EXPECT_THAT(play(1), ElementsAre("mirror: video ended", "screen: video ended"));
  EXPECT_THAT(play(1), ElementsAre());
  EXPECT_DOUBLE_EQ(Time(), 1.999);
  videos.PlayNodeVideoTexture("screen");
  EXPECT_EQ(Time(), 0);
}

TEST_F(Videos, AClockGoesWithTheLastLayerThatShowsIt) {
  videos.RegisterNodeVideoTexture("mirror", "clip");
  videos.ForgetLayer("screen");
  EXPECT_FALSE(videos.PlayNodeVideoTexture("screen"));
  EXPECT_EQ(videos.NodeVideoTextureDuration("mirror"), 2);
  videos.ForgetLayer("mirror");
  EXPECT_EQ(Time(), -1);
}

}  // namespace
}  // namespace zadaradud
