// long_run MINUTES: plays the marsh at 640 x 360 while a pointer moves and clicks and settings change, and prints a
// line a minute. Fails when, after the first five minutes, a line is logged, or memory, threads or open files grow.
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "Platform/Dispatch/MainQueue.h"
#include "Tests/Renderer/PlainPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"
#include "Utils/TestFootprint.h"

namespace {

using namespace std::chrono_literals;
using namespace zadaradud::testing;
using wallpapers::PlainPlayer;

constexpr int kWarmingMinutes = 5, kStepsAMinute = 1200;
constexpr std::size_t kHeapMayGrow = 2 << 20;

std::atomic<int> linesLogged;

void Hear(int, const char*, int, const char* message) {
  ++linesLogged;
  std::printf("  log: %s\n", message);
}

void Fidget(const PlainPlayer& player, int step) {
  tev_scene_zadaradud_mouse_input(player.scene, 0.5 + 0.5 * std::sin(step * 0.031), 0.5 + 0.5 * std::sin(step * 0.047));
  if (step % 20 < 2) tev_scene_zadaradud_mouse_button(player.scene, step / 20 % 2, step % 20 == 0);
  if (step % 100 != 0) return;
  const int turn = step / 100;
  const wallpapers::Json choices{{"lantern", wallpapers::numbers({1, turn % 7 / 7.0, turn % 5 / 5.0})},
                                 {"breeze", turn % 9 / 4.0},
                                 {"clock", turn % 3 != 1},
                                 {"fireflies", turn % 4 != 1},
                                 {"volume", turn % 6 / 5.0}};
  tev_scene_zadaradud_set_property_string(player.scene, tev_property_project_property_preview_json(),
                                          choices.dump().c_str());
}

// The least of a minute: what a frame or a worker holds for a moment is no growth.
struct Footprint {
  std::size_t heap = HeapBytes();
  std::ptrdiff_t threads = ThreadCount(), files = OpenFileCount();

  void lowerTo(const Footprint& other) {
    heap = std::min(heap, other.heap);
    threads = std::min(threads, other.threads);
    files = std::min(files, other.files);
  }
};

Footprint PlayMinute(const PlainPlayer& player, int minute) {
  const auto start = std::chrono::steady_clock::now();
  Footprint least;
  for (int step = 0; step < kStepsAMinute; ++step) {
    Fidget(player, minute * kStepsAMinute + step);
    dispatch::mainQueue().pumpUntil([] { return false; }, start + (step + 1) * 50ms - std::chrono::steady_clock::now());
    if (step % 20 == 0) least.lowerTo({});
  }
  return least;
}

}  // namespace

int main(int count, char** arguments) {
  const int minutes = count == 2 ? std::atoi(arguments[1]) : 0;
  if (minutes <= kWarmingMinutes) return std::fputs("long_run MINUTES, more than five\n", stderr), 2;
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  tev_set_log_callback(Hear);
  tev_set_scene_resolution(1);
  tev_set_scene_video_plane_sampling_enabled(true);
  const PlainPlayer player({.project = ZORVANE_ROOT "/Examples/evening-marsh/project.json",
                            .width = 640,
                            .height = 360,
                            .rests = true,
                            .fps = 30});
  tev_scene_zadaradud_set_audio_muted(player.scene, false);
  tev_scene_zadaradud_mouse_enter(player.scene, true);

  Footprint warm, last;
  tev_surface_health before{}, health{};
  bool stalled = false;
  for (int minute = 1; minute <= minutes; ++minute, before = health) {
    last = PlayMinute(player, minute);
    tev_scene_zadaradud_surface_health(player.scene, &health);
    stalled |= health.framesDrawn == before.framesDrawn || health.framesFailed != 0;
    std::printf("minute %d: %llu frames, heap %.2f MB, resident %.1f MB, %td threads, %td files\n", minute,
                static_cast<unsigned long long>(health.framesDrawn - before.framesDrawn), double(last.heap) / 1e6,
                double(ResidentBytes()) / 1e6, last.threads, last.files);
    if (minute == kWarmingMinutes) warm = last, linesLogged = 0;
  }
  const bool grew = last.heap > warm.heap + kHeapMayGrow || last.threads > warm.threads || last.files > warm.files;
  std::printf("%s, %s, %d lines logged\n", stalled ? "STALLED" : "played", grew ? "GREW" : "flat", linesLogged.load());
  return stalled || grew || linesLogged != 0;
}
