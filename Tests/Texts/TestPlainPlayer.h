// Plays a wallpaper through the engine's plain functions, and lets it rest while nothing moves.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Gpu/Layer.h"
#include "Tests/Texts/TestTextWallpaper.h"
#include "Tests/Wallpapers/Player.h"
#include "Utils/Testing.h"
#include "zorvane.h"

namespace zadaradud::testing {

class PlainPlayer {
 public:
  using Picture = wallpapers::Picture;
  static constexpr int kWidth = 320, kHeight = 180;

  explicit PlainPlayer(const std::string& project, bool paused = false) {
    tev_set_scene_on_demand_enabled(true);
    tev_scene_zadaradud_new(&scene_);
    tev_scene_zadaradud_init(scene_);
    tev_scene_zadaradud_init_metal(scene_, layer_.get(), kWidth, kHeight, 0, 0, 1);
    tev_scene_zadaradud_apply_config(scene_, project.c_str(), ZORVANE_TESTS "/../Assets", "", 120, paused, true, false,
                                     0, nullptr);
  }
  ~PlainPlayer() {
    tev_scene_zadaradud_delete(scene_);
    tev_set_scene_on_demand_enabled(restedBefore_);
  }

  void preview(const std::string& choices) {
    tev_scene_zadaradud_set_property_string(scene_, tev_property_project_property_preview_json(), choices.c_str());
  }
  bool rests() const { return tev_scene_zadaradud_update_mode(scene_) == 1; }
  std::uint64_t framesDrawn() const {
    tev_surface_health health{};
    tev_scene_zadaradud_surface_health(scene_, &health);
    return health.framesDrawn;
  }

  // False when the wallpaper fails first.
  bool waitUntil(const std::function<bool()>& holds) const {
    const auto failed = [this] { return tev_scene_zadaradud_backend_failure(scene_) != 0; };
    return dispatch::mainQueue().pumpUntil([&] { return failed() || holds(); }, Patience()) && !failed();
  }
  // The first picture on the screen; empty when none comes.
  Picture picture() const {
    Picture first;
    waitUntil([&] { return (first = shown()).width > 0; });
    return first;
  }
  bool comesToShow(const Picture& expected, int tolerance = 0) const {
    return waitUntil([&] { return wallpapers::largestDifference(shown(), expected) <= tolerance; });
  }

  Picture shown() const { return wallpapers::shownOn(*screen_, *layer_); }

 private:
  const bool restedBefore_ = tev_scene_on_demand_enabled();
  gpu::Ref<gpu::Screen> screen_ = gpu::makeScreen({.id = 1, .refreshHz = 240});
  gpu::Ref<gpu::Layer> layer_ = gpu::makeLayer(screen_, kWidth, kHeight, 1);
  tev_scene_zadaradud* scene_ = nullptr;
};

// The first picture of a wallpaper of these objects.
inline wallpapers::Picture PictureOf(const nlohmann::json& objects) {
  return PlainPlayer(TextWallpaper(objects).project).picture();
}

}  // namespace zadaradud::testing
