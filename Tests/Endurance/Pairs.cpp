// pairs ROUNDS: in each round two marshes load side by side, are paused and resized, and are deleted. Every second
// round does not wait for their pictures, and so meets them at any point of their loading. Fails when a picture stays
// away, an error is logged, or memory, threads or open files remain.
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "Scripting/Engine/TestPatience.h"
#include "Tests/Renderer/PlainPlayer.h"
#include "Utils/TestFootprint.h"
#include "Utils/Testing.h"

namespace {

using namespace zadaradud::testing;
using wallpapers::eventually;
using wallpapers::PlainPlayer;

// Pools of the process and of the driver fill in these.
constexpr int kWarmingRounds = 4;
constexpr std::size_t kHeapMayGrow = 16 << 20;

std::atomic<int> errorsLogged;

void Hear(int level, const char*, int, const char* message) {
  if (level == 0) return;
  ++errorsLogged;
  std::printf("  log: %s\n", message);
}

bool PlayPair(int round, const std::string& cache) {
  const bool patient = round % 2 == 1;
  wallpapers::PlainShow show{
      .project = ZORVANE_ROOT "/Examples/evening-marsh/project.json", .cache = cache, .fps = 10, .waits = false};
  PlainPlayer left(show);
  show.display.id = 2;
  PlainPlayer right(show);
  if (patient) {
    left.awaitFirstPicture();
    right.awaitFirstPicture();
  } else {
    std::this_thread::sleep_for(std::chrono::milliseconds(round * 37 % 400));
  }
  tev_scene_zadaradud_set_paused(left.scene, true);
  left.resize(96, 54);
  right.resize(40, 60);
  tev_scene_zadaradud_set_paused(left.scene, false);
  if (patient && !eventually([&] { return left.shown().width == 96 && right.shown().width == 40; })) return false;
  tev_scene_zadaradud_set_paused(right.scene, true);
  (round % 4 < 2 ? left : right).stop();
  return true;
}

}  // namespace

int main(int count, char** arguments) {
  const int rounds = count == 2 ? std::atoi(arguments[1]) : 0;
  if (rounds <= kWarmingRounds) return std::fputs("pairs ROUNDS, more than four\n", stderr), 2;
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  tev_set_log_callback(Hear);
  tev_set_scene_resolution(1);
  const PatientScripts patient;
  const TemporaryFolder cache;

  std::size_t heap = 0;
  std::ptrdiff_t threads = 0, files = 0;
  for (int round = 1; round <= rounds; ++round) {
    if (!PlayPair(round, cache.path())) return std::puts("a resized picture stayed away"), 1;
    std::printf("round %d: heap %.2f MB, %td threads, %td files\n", round, double(HeapBytes()) / 1e6, ThreadCount(),
                OpenFileCount());
    if (round > kWarmingRounds) continue;
    heap = std::max(heap, HeapBytes());
    threads = std::max(threads, ThreadCount());
    files = std::max(files, OpenFileCount());
  }
  const bool flat = eventually(
      [&] { return HeapBytes() <= heap + kHeapMayGrow && ThreadCount() <= threads && OpenFileCount() <= files; });
  std::printf("%s, %d errors logged\n", flat ? "flat" : "GREW", errorsLogged.load());
  return !flat || errorsLogged != 0;
}
