// Plays wallpapers through the plain functions for stage.py, on a screen that nobody else sees. Each line of its input
// is a JSON command, and is answered by a line that tells how the wallpaper fares:
//
//   {"play": PROJECT, "size": [W, H], "quality": [5 numbers], "scaling": N, "pan": Y, "cache": FOLDER,
//    "choices": {...}}
//   {"preview": {...}}   changes properties without a load
//   {"look": FILE}       writes what the screen shows, four bytes a pixel, blue first; nothing before the first picture
#include <chrono>
#include <fstream>
#include <iostream>
#include <mutex>
#include <nlohmann/json.hpp>
#include <utility>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Gpu/Layer.h"
#include "Platform/Gpu/TestValidation.h"
#include "zorvane.h"

namespace {

using nlohmann::json;

std::mutex logMutex;
json logged = json::array();

void Hear(int level, const char*, int, const char* message) {
  const std::lock_guard lock(logMutex);
  logged.push_back(json::array({level, message}));
}

class Show {
 public:
  explicit Show(const json& order)
      : screen_(gpu::makeScreen({.id = 1, .refreshHz = 240})),
        layer_(gpu::makeLayer(screen_, order["size"][0], order["size"][1], 1)) {
    const json& levels = order["quality"];
    const tev_scene_quality quality{levels[0], levels[1], levels[2], levels[3], levels[4]};
    tev_scene_zadaradud_new(&scene_);
    tev_scene_zadaradud_init(scene_);
    tev_scene_zadaradud_set_quality(scene_, &quality);
    tev_scene_zadaradud_set_property_int32(scene_, tev_property_scaling_mode(), order["scaling"]);
    tev_scene_zadaradud_set_framing(scene_, 0.5, order["pan"]);
    tev_scene_zadaradud_init_metal(scene_, layer_.get(), order["size"][0], order["size"][1], 0, 0, 1);
    tev_scene_zadaradud_apply_config(scene_, order["play"].get<std::string>().c_str(), ZORVANE_ASSETS,
                                     order["cache"].get<std::string>().c_str(), 60, false, true, false, 1,
                                     order["choices"].dump().c_str());
  }
  ~Show() { tev_scene_zadaradud_delete(scene_); }
  Show(const Show&) = delete;
  Show& operator=(const Show&) = delete;

  void preview(const json& choices) {
    tev_scene_zadaradud_set_property_string(scene_, tev_property_project_property_preview_json(),
                                            choices.dump().c_str());
  }

  void look(const std::string& file) {
    dispatch::mainQueue().pumpUntil([] { return false; }, std::chrono::milliseconds(20));
    std::uint32_t width = 0, height = 0;
    const std::vector<std::byte> pixels = screen_->picture(*layer_, width, height);
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(pixels.data()), std::ssize(pixels));
  }

  json state() const {
    tev_scene_quality quality{};
    tev_scene_zadaradud_quality_in_force(scene_, &quality);
    tev_surface_health health{};
    tev_scene_zadaradud_surface_health(scene_, &health);
    char failure[512] = {};
    tev_scene_zadaradud_backend_failure_reason(scene_, failure, sizeof failure);
    const std::lock_guard lock(logMutex);
    return {{"rests", tev_scene_zadaradud_update_mode(scene_) == 1},
            {"frames", health.framesDrawn},
            {"samples", quality.msaa},
            {"shadows", quality.shadows},
            {"volumetrics", quality.volumetrics},
            {"failure", failure},
            {"invalid", gpu::takeValidationMessages()},
            {"log", std::exchange(logged, json::array())}};
  }

 private:
  gpu::Ref<gpu::Screen> screen_;
  gpu::Ref<gpu::Layer> layer_;
  tev_scene_zadaradud* scene_ = nullptr;
};

}  // namespace

int main() {
  tev_set_log_callback(Hear);
  tev_set_scene_on_demand_enabled(true);
  tev_set_scene_display_framing_enabled(true);
  std::unique_ptr<Show> show;
  for (std::string line; std::getline(std::cin, line);) {
    const json command = json::parse(line);
    if (command.contains("play")) {
      show.reset();
      show = std::make_unique<Show>(command);
    }
    if (command.contains("preview")) show->preview(command["preview"]);
    if (command.contains("look")) show->look(command["look"]);
    std::cout << show->state().dump(-1, ' ', false, json::error_handler_t::replace) << std::endl;
  }
}
