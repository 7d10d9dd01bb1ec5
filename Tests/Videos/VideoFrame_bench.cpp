#include <thread>

#include "Media/TestClips.h"
#include "Scene/MetalRender/Textures/VideoPlaneSampling.h"
#include "Scene/Parse/Shaders/VideoPlaneVariants.h"
#include "Tests/Renderer/SteppedPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"
#include "Tests/SideBySide/SideBySide.h"

namespace wallpapers {
namespace {

using namespace zadaradud;
using namespace zadaradud::testing;
using namespace std::chrono_literals;

// A frame with a new 1080p picture: drawn from its planes, and converted first.
SIDE_BY_SIDE("video-frame") {
  const LogCapture log;
  WallpaperFolder folder(1920, 1080);
  folder.addPicture("clip", 1920, 1080);
  Ffmpeg("-f lavfi -i testsrc2=r=30:s=1920x1080:d=2" + kH264 + folder.path() + "/materials/clip.mp4");
  const SteppedShow show{.project = folder.project(), .width = 1920, .height = 1080, .looks = false};
  SteppedPlayer fromPlanes(show), converted(show);

  metal::SetMetalVideoPlaneSamplingEnabled(true);
  for (int tries = 0; fromPlanes.renderer().VideoPath() != 2; ++tries) {
    RequestSceneMetalVariants(fromPlanes.scene(), true, "");
    if (!fromPlanes.draw() || tries > 6000) throw std::runtime_error("the planes are not sampled");
    std::this_thread::sleep_for(10ms);
  }

  const auto frameOf = [](SteppedPlayer& player, bool planes) {
    return [&player, planes] {
      metal::SetMetalVideoPlaneSamplingEnabled(planes);
      std::this_thread::sleep_for(50ms);  // the decoder is done, and out of the way
      const double seconds = side_by_side::timed([&] {
        player.frame();
        player.finish();
      })();
      if (!player.presented()) throw std::runtime_error("a frame had no new picture");
      return seconds;
    };
  };
  side_by_side::compare(frameOf(fromPlanes, true), frameOf(converted, false), 41);
  ShutdownSceneMetalVariants();
}

}  // namespace
}  // namespace wallpapers
