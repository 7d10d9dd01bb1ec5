#include <chrono>
#include <stdexcept>

#include "Platform/Dispatch/MainQueue.h"
#include "SideBySide/SideBySide.h"
#include "TestShow.h"

namespace {

void WaitForFrames(const TestShow& show, std::uint64_t frames) {
  const auto drawn = [&show] {
    tev_surface_health health{};
    tev_scene_zadaradud_surface_health(show.scene, &health);
    return health.framesDrawn;
  };
  const std::uint64_t goal = drawn() + frames;
  if (!dispatch::mainQueue().pumpUntil([&] { return drawn() >= goal; }, std::chrono::minutes(2)))
    throw std::runtime_error("the hall draws no frames: " + show.failure());
}

// The lantern swings, so that every frame is drawn anew.
double SecondsPerFrame(std::uint32_t quality) {
  constexpr int kFrames = 30;
  const TestShow show({.project = ZORVANE_EXAMPLES "/moonlit-hall/project.json",
                       .width = 1280,
                       .height = 720,
                       .quality = {0, quality, quality, true, 2},
                       .fps = 240});
  WaitForFrames(show, 5);
  return side_by_side::timed([&] { WaitForFrames(show, kFrames); })() / kFrames;
}

// A frame of the moonlit hall with shadows and glow, beside one without either.
SIDE_BY_SIDE("lit-frame") {
  tev_set_log_callback([](int, const char*, int, const char*) {});
  side_by_side::compare([] { return SecondsPerFrame(2); }, [] { return SecondsPerFrame(0); }, 3);
}

}  // namespace
