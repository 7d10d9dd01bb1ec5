#include "Snapshot.h"

#include <chrono>
#include <functional>
#include <vector>

#include "Ending.h"
#include "PictureFile.h"
#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Gpu/Layer.h"
#include "Player.h"

namespace host {
namespace {

constexpr Size kUsualSize{1920, 1080};

void PumpUntil(const std::function<bool()>& holds) {
  while (!dispatch::mainQueue().pumpUntil(holds, std::chrono::hours(1))) {
  }
}

}  // namespace

bool WriteSnapshot(const std::string& source, const Options& options, const std::string& pictureFile,
                   std::string& error) {
  const Size size = options.size.value_or(kUsualSize);
  const gpu::DisplayInfo display{.id = 1};
  const auto screen = gpu::makeScreen(display);
  const auto layer = gpu::makeLayer(screen, size.width, size.height, 1);
  const Ending ending(1, [] {});
  Player player;
  Options silent = options;
  silent.mute = true;
  const bool firstFrameOnly = options.after.count() <= 0;  // the ones after it would only delay it
  if (!player.play(source, silent, layer, display.id, error, firstFrameOnly)) return false;

  PumpUntil([&] { return player.settled() || ending.asked(); });
  const auto failed = [&] { return !(error = ending.asked() ? "interrupted" : player.failure()).empty(); };
  if (failed()) return false;
  PumpUntil([&] { return player.pictureFinished() || failed(); });
  if (dispatch::mainQueue().pumpUntil(failed, std::chrono::duration_cast<std::chrono::nanoseconds>(options.after)))
    return false;

  // Nobody sees the frames after this one.
  tev_scene_zadaradud_set_paused(player.scene(), true);
  std::vector<std::byte> pixels;
  std::uint32_t width = 0, height = 0;
  PumpUntil([&] {
    const bool newest = layer->drawablesInUse() <= 1;
    return (newest && !(pixels = screen->picture(*layer, width, height)).empty()) || failed();
  });
  return !pixels.empty() && WritePicture(pictureFile, pixels, width, height, error);
}

}  // namespace host
