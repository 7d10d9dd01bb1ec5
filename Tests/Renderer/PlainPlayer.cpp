#include "Tests/Renderer/PlainPlayer.h"

#include <stdexcept>
#include <utility>

#include "Platform/Dispatch/MainQueue.h"
#include "Utils/Testing.h"

namespace wallpapers {
namespace {

using zadaradud::RendererCounters;

Picture fromBgra(const std::vector<std::byte>& bytes, double width, double height) {
  Picture picture{int(width), int(height), {}};
  for (std::size_t i = 0; i < bytes.size(); i += 4)
    for (const std::size_t channel : {2, 1, 0, 3}) picture.rgba.push_back(std::uint8_t(bytes[i + channel]));
  return picture;
}

void require(int result) {
  if (result != 0) throw std::runtime_error(tev_last_error());
}

}  // namespace

bool eventually(const std::function<bool()>& holds) {
  return dispatch::mainQueue().pumpUntil(holds, zadaradud::testing::Patience());
}

PlainPlayer::PlainPlayer(const PlainShow& show)
    : screen(gpu::makeScreen(show.display)), layer(gpu::makeLayer(screen, show.width, show.height, 1)) {
  observation_ = dispatch::notificationCentre().observe(
      "Zorvane.desktopPosterReady", layer.get(), [this](const dispatch::Notification& ready) {
        const auto number = [&](const char* key) { return std::get<double>(ready.info.at(key)); };
        if (number("bgra") == 0) return;
        posters.push_back(
            {fromBgra(std::get<std::vector<std::byte>>(ready.info.at("pixels")), number("width"), number("height")),
             std::get<std::string>(ready.info.at("context"))});
      });
  tev_renderer_counters_set_enabled(true);
  tev_set_scene_on_demand_enabled(show.rests);
  const tev_scene_quality quality{
      .shadows = 2, .volumetrics = 2, .reflection = true, .post_processing = show.postProcessing};
  require(tev_scene_zadaradud_new(&scene));
  require(tev_scene_zadaradud_set_display_id(scene, show.display.id));
  require(tev_scene_zadaradud_init(scene));
  require(tev_scene_zadaradud_set_quality(scene, &quality));
  require(tev_scene_zadaradud_set_property_int32(scene, tev_property_scaling_mode(), show.scaling));
  require(tev_scene_zadaradud_init_metal(scene, layer.get(), show.width, show.height, 0, 0, 1));
  require(tev_scene_zadaradud_apply_config(scene, show.project.c_str(), ZORVANE_ROOT "/Assets", show.cache.c_str(),
                                           show.fps, false, true, false, 1, nullptr));
  if (show.waits) awaitFirstPicture();
}

void PlainPlayer::awaitFirstPicture() const {
  if (!eventually([&] { return counter(RendererCounters::presentsTimed) != 0 && shown().width != 0; }))
    throw std::runtime_error("no picture came");
}

void PlainPlayer::resize(std::uint32_t width, std::uint32_t height) const {
  require(tev_scene_zadaradud_begin_surface_reconfigure(scene));
  layer->setDrawableSize({double(width), double(height)});
  require(tev_scene_zadaradud_finish_surface_reconfigure(scene, layer.get(), width, height, 0, 0, 1));
}

PlainPlayer::~PlainPlayer() {
  stop();
  tev_set_scene_on_demand_enabled(false);
}

void PlainPlayer::stop() {
  if (scene) tev_scene_zadaradud_delete(std::exchange(scene, nullptr));
  dispatch::mainQueue().pump();
}

std::uint64_t PlainPlayer::counter(RendererCounters::Index index) const {
  std::uint64_t values[RendererCounters::kCount]{};
  tev_scene_zadaradud_counters(scene, values, RendererCounters::kCount, nullptr);
  return values[index];
}

bool PlainPlayer::letFramesPass(std::uint64_t frames) const {
  const std::uint64_t end = counter(RendererCounters::framesDrawn) + frames;
  return eventually([&] { return counter(RendererCounters::framesDrawn) >= end; });
}

Picture PlainPlayer::shown() const {
  std::uint32_t width = 0, height = 0;
  const std::vector<std::byte> bytes = screen->picture(*layer, width, height);
  return fromBgra(bytes, width, height);
}

void PlainPlayer::askForPoster(const std::string& context) const {
  dispatch::notificationCentre().post("Zorvane.requestDesktopPoster", layer.get(), {{"context", context}});
}

double meanDifference(const Picture& a, const Picture& b, const std::function<bool(int x, int y)>& counts) {
  if (a.width != b.width || a.height != b.height) return 256;
  double sum = 0, count = 0;
  for (int y = 0; y < a.height; ++y) {
    for (int x = 0; x < a.width; ++x) {
      if (counts && !counts(x, y)) continue;
      for (int c = 0; c < 3; ++c, ++count) sum += std::abs(a.at(x, y)[c] - b.at(x, y)[c]);
    }
  }
  return count == 0 ? 256 : sum / count;
}

}  // namespace wallpapers
