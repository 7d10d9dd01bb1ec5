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
    host::Options options;
    options.assets = ZORVANE_ASSETS;
    const gpu::DisplayInfo display{.id = 1};
    const auto layer = gpu::makeLayer(gpu::makeScreen(display), 1920, 1080, 1);
    host::Player player;
    std::string error;
    if (!player.play(folder.path() / "project.json", options, layer, display.id, error))
      throw std::runtime_error(error);
    auto& queue = dispatch::mainQueue();
    while (!queue.pumpUntil([&] { return player.settled(); }, kTime)) {
    }
    if (!player.failure().empty()) throw std::runtime_error(player.failure());
    queue.pumpUntil([] { return false; }, std::chrono::seconds(1));  // the last threads of the start end

    return sleep();
  };
  side_by_side::compare(ours, sleep, 1);
}

}  // namespace
