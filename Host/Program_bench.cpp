#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <thread>

#include "Platform/Dispatch/MainQueue.h"
#include "Player.h"
#include "SideBySide/SideBySide.h"
#include "Utils/Testing.h"

namespace {

using zadaradud::testing::TemporaryFolder;

// From the program's start to the first picture, in a file: with the caches that an earlier start left, beside a start
// without any.
SIDE_BY_SIDE("start") {
  const TemporaryFolder folder;
  const std::string path = folder.path().string();
  const auto start = [&](const std::string& caches) {
    const std::string command = "XDG_CACHE_HOME=" + path + "/" + caches + " " ZORVANE_PROGRAM " snapshot " +
                                ZORVANE_EXAMPLES "/northern-lake " + path + "/picture.png";
    if (std::system(command.c_str()) != 0) throw std::runtime_error("the program wrote no picture");
  };
  int colds = 0;
  side_by_side::compare([&] { start("warm"); }, [&] { start("cold" + std::to_string(++colds)); }, 5);
}

double ProcessorSeconds() {
  timespec time;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

// A wallpaper in this process, on a screen that nobody else sees.
class Show {
 public:
  Show(const TemporaryFolder& folder, std::uint32_t width, std::uint32_t height)
      : layer(gpu::makeLayer(screen, width, height, 1)) {
    host::Options options;
    options.assets = ZORVANE_ASSETS;
    std::string error;
    if (!player.play(folder.path() / "project.json", options, layer, screen->info().id, error))
      throw std::runtime_error(error);
    while (!dispatch::mainQueue().pumpUntil([&] { return player.settled(); }, std::chrono::seconds(10))) {
    }
    if (!player.failure().empty()) throw std::runtime_error(player.failure());
  }

  const gpu::Ref<gpu::Screen> screen = gpu::makeScreen({.id = 1});
  const gpu::Ref<gpu::Layer> layer;
  host::Player player;
};

// The processor time that ten seconds of a still wallpaper with a text take, beside that of ten seconds of sleep.
SIDE_BY_SIDE("idle") {
  constexpr std::chrono::seconds kTime{10};
  const TemporaryFolder folder;
  std::filesystem::copy(ZORVANE_EXAMPLES "/postcards", folder.path(), std::filesystem::copy_options::recursive);
  nlohmann::json scene = nlohmann::json::parse(zadaradud::testing::ReadFile(folder.path() / "scene.json"));
  scene["objects"].push_back({{"id", 100}, {"text", "Greetings"}, {"pointsize", 8}, {"origin", "160 20 0"}});
  folder.Write("scene.json", scene.dump());
  const auto sleep = [&] {
    const double before = ProcessorSeconds();
    std::this_thread::sleep_for(kTime);
    return ProcessorSeconds() - before;
  };
  const auto ours = [&] {
    const Show show(folder, 1920, 1080);
    dispatch::mainQueue().pumpUntil([] { return false; },
                                    std::chrono::seconds(1));  // the last threads of the start end

    return sleep();
  };
  side_by_side::compare(ours, sleep, 1);
}

// From a move of the pointer to the picture that shows it, beside the time of one frame. Something else moves all the
// time, and the start is over.
SIDE_BY_SIDE("pointer-to-screen") {
  const TemporaryFolder folder;
  folder.Write("project.json", R"({"type": "scene", "file": "scene.json", "general": {"properties": {}}})");
  folder.Write("scene.json", R"({
    "camera": {"center": "0 0 -1", "eye": "0 0 0", "up": "0 1 0"},
    "general": {"orthogonalprojection": {"width": 320, "height": 180}},
    "objects": [
      {"id": 1, "image": "models/util/solidlayer.json", "size": "320 180", "origin": "160 90 0", "color": {"value": "0 0 0",
       "script": "export function update() { return new Vec3(input.cursorWorldPosition.x > 160 ? 1 : 0); }"}},
      {"id": 2, "image": "models/util/solidlayer.json", "size": "20 20", "origin": {"value": "160 40 0",
       "script": "export function update(at) { return new Vec3(160 + 100 * Math.sin(engine.runtime), 40, 0); }"}}]})");
  const Show show(folder, 320, 180);
  auto& queue = dispatch::mainQueue();
  const auto rest = [&](double seconds) {
    queue.pumpUntil([] { return false; }, std::chrono::nanoseconds(std::int64_t(seconds * 1e9)));
  };
  rest(3);
  const auto isWhite = [&] {
    std::uint32_t width = 0, height = 0;
    return show.screen->picture(*show.layer, width, height).at(0) > std::byte(128);
  };
  int moves = 0;
  const auto move = [&] {
    rest(0.2 + 0.0071 * (++moves % 10));  // at any moment between two frames
    const bool right = !isWhite();
    const auto start = std::chrono::steady_clock::now();
    tev_scene_zadaradud_mouse_input(show.player.scene(), right ? 0.9 : 0.1, 0.5);
    while (isWhite() != right) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  };
  side_by_side::compare(
      move, [] { return 1.0 / 30; }, 40);
}

}  // namespace
