// What the renderer's shortcuts are worth, on wallpapers of 1920 x 1080.
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <ctime>
#include <stdexcept>

#include "Media/TestClips.h"
#include "Scene/RenderGraph/SceneOptimization.h"
#include "Tests/Renderer/SteppedPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"
#include "Tests/SideBySide/SideBySide.h"

namespace wallpapers {
namespace {

using zadaradud::metal::RendererSwitches;

constexpr int kWidth = 1920, kHeight = 1080;

class Large : public WallpaperFolder {
 public:
  Large() : WallpaperFolder(kWidth, kHeight) {}

  void addFullSizeLayers(int count, const std::vector<std::string>& shaders) {
    const std::string picture = paint("-size 1920x1080 'gradient:rgba(255,128,0,0.9)-rgba(0,64,255,0.2)'");
    Json effects = Json::array();
    for (const std::string& shader : shaders) effects.push_back({{"file", effectOf(shader)}});
    for (int i = 0; i < count; ++i) addPicture(picture, kWidth, kHeight)["effects"] = effects;
  }
  // For a shell.
  std::string folders() const { return "XDG_CACHE_HOME=" + path() + "/cache XDG_STATE_HOME=" + path() + "/state "; }

  void addSmallMovingLayer() {
    addPicture(borrow("afterglow/materials/lamp.png"), 96, 96)["origin"] =
        keyframes({100, 100, 0}, {1800, 900, 0}, 0, 900);
  }
};

// Of all threads, the driver's among them.
double processorSecondsPerFrame(const Large& wallpaper, const RendererSwitches& switches, int frames) {
  const zadaradud::testing::LogCapture quiet;
  SteppedPlayer player({wallpaper.project(), kWidth, kHeight, switches, {}, false});
  const auto play = [&](int count) {
    for (int i = 0; i < count; ++i) player.frame();
    player.finish();
    return double(std::clock()) / CLOCKS_PER_SEC;
  };
  const double start = play(2);
  return (play(frames) - start) / frames;
}

// The most that the program needs for a picture, in bytes.
double peakMemory(const Large& wallpaper, const std::string& environment) {
  const std::string command = "exec env " + environment + " " + wallpaper.folders() + ZORVANE_PROGRAM " snapshot " +
                              wallpaper.project() + " " + wallpaper.path() + "/shown.png";
  const pid_t program = fork();
  if (program == 0) _exit(execl("/bin/sh", "sh", "-c", command.c_str(), nullptr));
  int status = 0;
  rusage used{};
  if (program < 0 || wait4(program, &status, 0, &used) != program || status != 0)
    throw std::runtime_error("the program wrote no picture");
  return double(used.ru_maxrss) * 1024;
}

SIDE_BY_SIDE("target-memory") {
  Large wallpaper;
  wallpaper.addFullSizeLayers(12, {"wave", "wave", "wave"});
  peakMemory(wallpaper, "");  // fills the caches
  side_by_side::compareBytes(peakMemory(wallpaper, ""), peakMemory(wallpaper, "ZORVANE_METAL_TARGET_SHARING=0"));
}

void addBlendedLayers(Large& wallpaper) {
  wallpaper.addFullSizeLayers(1, {});
  const std::string picture = wallpaper.borrow("afterglow/materials/lamp.png");
  for (int i = 0; i < 12; ++i)
    wallpaper.addPicture(picture, 96, 96)
        .update({{"origin", numbers({150.0 * (i + 1), 540, 0})}, {"colorBlendMode", 11}});
}

SIDE_BY_SIDE("blend-layers-memory") {
  Large wallpaper;
  addBlendedLayers(wallpaper);
  peakMemory(wallpaper, "");  // fills the caches
  side_by_side::compareBytes(peakMemory(wallpaper, ""), peakMemory(wallpaper, "ZORVANE_FEEDBACK_COPIES=1"));
}

// What a program takes of all processors, for each second that it plays in a window, without its start. That of the
// display's server isn't counted.
double processorSecondsInWindow(const Large& wallpaper, const std::string& program) {
  const std::string times = wallpaper.path() + "/times";
  const auto playFor = [&](int seconds) {
    const std::string command = wallpaper.folders() +
                                "WAYLAND_DISPLAY= TIMEFORMAT='%U %S' xvfb-run -a -s '-screen 0 1920x1080x24' bash "
                                "-c '{ time timeout -s INT " +
                                std::to_string(seconds) + " " + program + " >/dev/null 2>&1; } 2>" + times +
                                "; [ $? = 124 ]'";
    double user = 0, system = 0;
    if (std::system(command.c_str()) != 0 ||
        std::sscanf(zadaradud::testing::ReadFile(times).c_str(), "%lf %lf", &user, &system) != 2)
      throw std::runtime_error("this did not play: " + program);
    return user + system;
  };
  return (playFor(7) - playFor(2)) / 5;
}

// Beside mpv with a clip, both on the software driver.
void compareWithMpv(const Large& wallpaper, const std::string& options, const std::string& size,
                    const std::string& clip) {
  const std::string ours = ZORVANE_PROGRAM " " + wallpaper.project() + " --size " + size + options;
  const std::string theirs =
      "mpv --no-config --no-audio --loop-file --vo=gpu --gpu-api=opengl --gpu-sw=yes "
      "--hwdec=no --geometry=" +
      size + " " + clip;
  side_by_side::compare([&] { return processorSecondsInWindow(wallpaper, ours); },
                        [&] { return processorSecondsInWindow(wallpaper, theirs); }, 3);
}

std::string makeClip(const Large& wallpaper, const std::string& pictures) {
  const std::string clip = wallpaper.path() + "/materials/clip.mp4";
  zadaradud::testing::Ffmpeg("-f lavfi -i " + pictures + ":s=1920x1080:d=10" + zadaradud::testing::kH264 + clip);
  return clip;
}

// A second of one small moving layer, beside a clip in which nothing moves; ten frames each.
SIDE_BY_SIDE("window") {
  Large wallpaper;
  wallpaper.addSmallMovingLayer();
  compareWithMpv(wallpaper, " --fps 10", "1920x1080", makeClip(wallpaper, "color=navy:r=10"));
}

// A second of a clip in a smaller window, on both sides.
SIDE_BY_SIDE("clip-window") {
  Large wallpaper;
  wallpaper.addPicture("clip", kWidth, kHeight);
  compareWithMpv(wallpaper, " --fps 30", "1280x720", makeClip(wallpaper, "testsrc2=r=30"));
}

SIDE_BY_SIDE("blend-layers") {
  Large wallpaper;
  addBlendedLayers(wallpaper);
  wallpaper.addSmallMovingLayer();  // or nothing would be drawn
  side_by_side::compare([&] { return processorSecondsPerFrame(wallpaper, {}, 10); },
                        [&] { return processorSecondsPerFrame(wallpaper, {.feedbackCopies = true}, 10); }, 3);
}

// Eight still layers with one blur, beside the same with a buffer that nobody shares.
SIDE_BY_SIDE("still-buffers") {
  const auto secondsPerFrame = [](bool unique) {
    Large wallpaper;
    const std::string picture = wallpaper.paint("-size 1920x1080 'gradient:rgba(255,128,0,0.9)-rgba(0,64,255,0.2)'");
    const std::string blur = wallpaper.material("blur");
    const Json passes = Json::array({{{"material", blur}, {"target", "soft"}},
                                     {{"material", blur}, {"bind", Json::array({{{"name", "soft"}, {"index", 0}}})}}});
    const std::string effect =
        wallpaper.effect(passes, Json::array({{{"name", "soft"}, {"format", "rgba8888"}, {"unique", unique}}}));
    for (int i = 0; i < 8; ++i) wallpaper.addPicture(picture, kWidth, kHeight)["effects"] = {{{"file", effect}}};
    wallpaper.addSmallMovingLayer();
    return processorSecondsPerFrame(wallpaper, {}, 2);
  };
  side_by_side::compare([&] { return secondsPerFrame(false); }, [&] { return secondsPerFrame(true); }, 1);
}

SIDE_BY_SIDE("still-layers") {
  Large wallpaper;
  wallpaper.addFullSizeLayers(10, {"blur", "tint"});
  wallpaper.addSmallMovingLayer();
  const auto optimizing = [&](bool on) {
    zadaradud::render::SetSceneOptimizationEnabled(on);
    return processorSecondsPerFrame(wallpaper, {}, 2);
  };
  side_by_side::compare([&] { return optimizing(true); }, [&] { return optimizing(false); }, 1);
  zadaradud::render::SetSceneOptimizationEnabled(true);
}

}  // namespace
}  // namespace wallpapers
