// Plays wallpapers through the plain functions for stagehand.py, on a screen that nobody else sees. Each line of its
// input is a JSON command, and is answered by a line that tells how the wallpaper fares:
//
//   {"play": PROJECT, "size": [W, H], "quality": [5 numbers], "scaling": N, "pan": Y, "cache": FOLDER,
//    "choices": {...}, "whole": YES, "fitted": YES}
//                      whole: also what the screen does not show of a flat scene is drawn
//                      fitted: scenes are drawn at the size of the screen, not at their own
//   {"preview": {...}}   changes properties without a load
//   {"save": {...}}      changes them for good, which loads the wallpaper anew
//   {"pointer": [X, Y]}  moves it; in the unit square of the screen
//   {"button": HELD}     presses the first button, or lets go of it
//   {"colours": [4 numbers]}  moves the user's sliders: brightness, contrast, saturation, hue
//   {"mirror": YES}      shows the picture the other way round
//   {"pause": YES}       holds the wallpaper, or lets it go on
//   {"resize": [W, H]}   gives the screen another size
//   {"part": [X, Y]}     shows another part of a picture that does not fit; from 0 to 1
//   {"listen": true}     says how loud the next fifth of a second is, from 0 to 1
//   {"look": FILE}       writes what the screen shows, four bytes a pixel, blue first; nothing before the first picture
#include <algorithm>
#include <chrono>
#include <cmath>
#include <fstream>
#include <iostream>
#include <mutex>
#include <nlohmann/json.hpp>
#include <utility>

#include "Platform/Audio/TestOutput.h"
#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Gpu/TestValidation.h"
#include "Scripting/Engine/TestPatience.h"
#include "TestShow.h"

namespace {

using nlohmann::json;

std::mutex logMutex;
json logged = json::array();

void Hear(int level, const char*, int, const char* message) {
  const std::lock_guard lock(logMutex);
  logged.push_back(json::array({level, message}));
}

std::unique_ptr<TestShow> Play(const json& order) {
  const json& levels = order["quality"];
  return std::make_unique<TestShow>(TestShow::Order{.project = order["play"],
                                                    .width = order["size"][0],
                                                    .height = order["size"][1],
                                                    .quality = {levels[0], levels[1], levels[2], levels[3], levels[4]},
                                                    .scaling = order["scaling"],
                                                    .pan = order["pan"],
                                                    .cache = order["cache"],
                                                    .choices = order["choices"].dump()});
}

void Look(const TestShow& show, const std::string& file) {
  dispatch::mainQueue().pumpUntil([] { return false; }, std::chrono::milliseconds(20));
  const std::vector<std::byte> pixels = show.picture();
  std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(pixels.data()), std::ssize(pixels));
}

float Hears(speaker::HandOutput& ear, const TestShow& show) {
  tev_scene_zadaradud_set_audio_muted(show.scene, false);
  float loudest = 0;
  for (int i = 0; i < 20; ++i) {
    dispatch::mainQueue().pumpUntil([] { return false; }, std::chrono::milliseconds(10));
    for (const float sample : ear.pull(480)) loudest = std::max(loudest, std::abs(sample));
  }
  return loudest;
}

json StateOf(const TestShow& show) {
  tev_scene_quality quality{};
  tev_scene_zadaradud_quality_in_force(show.scene, &quality);
  tev_surface_health health{};
  tev_scene_zadaradud_surface_health(show.scene, &health);
  const std::lock_guard lock(logMutex);
  return {{"frames", health.framesDrawn},
          {"rests", tev_scene_zadaradud_update_mode(show.scene) == 1},
          {"samples", quality.msaa},
          {"shadows", quality.shadows},
          {"volumetrics", quality.volumetrics},
          {"failure", show.failure()},
          {"invalid", gpu::takeValidationMessages()},
          {"log", std::exchange(logged, json::array())}};
}

}  // namespace

int main() {
  const zadaradud::testing::PatientScripts patient;
  tev_set_log_callback(Hear);
  tev_set_scene_on_demand_enabled(true);
  tev_set_scene_resolution(1);
  speaker::HandOutput ear;
  std::unique_ptr<TestShow> show;
  for (std::string line; std::getline(std::cin, line);) {
    const json command = json::parse(line);
    if (command.contains("play")) {
      show.reset();
      tev_set_scene_display_framing_enabled(!command["whole"]);
      tev_set_scene_resolution(command["fitted"] ? 1 : 0);
      show = Play(command);
    }
    if (command.contains("preview"))
      tev_scene_zadaradud_set_property_string(show->scene, tev_property_project_property_preview_json(),
                                              command["preview"].dump().c_str());
    if (command.contains("save"))
      tev_scene_zadaradud_set_property_string(show->scene, tev_property_project_property_override_json(),
                                              command["save"].dump().c_str());
    if (command.contains("pointer")) {
      tev_scene_zadaradud_mouse_enter(show->scene, true);
      tev_scene_zadaradud_mouse_input(show->scene, command["pointer"][0], command["pointer"][1]);
    }
    if (command.contains("button")) tev_scene_zadaradud_mouse_button(show->scene, 0, command["button"]);
    if (command.contains("colours")) {
      const json& sliders = command["colours"];
      const tev_user_options options{true,    sliders[0], sliders[1], sliders[2], sliders[3],
                                     nullptr, 100,        false,      true,       100};
      tev_scene_zadaradud_set_user_options(show->scene, &options);
    }
    if (command.contains("mirror"))
      tev_scene_zadaradud_set_property_bool(show->scene, tev_property_horizontal_flip(), command["mirror"]);
    if (command.contains("pause")) tev_scene_zadaradud_set_paused(show->scene, command["pause"]);
    if (command.contains("resize")) show->resize(command["resize"][0], command["resize"][1]);
    if (command.contains("part")) tev_scene_zadaradud_set_framing(show->scene, command["part"][0], command["part"][1]);
    if (command.contains("look")) Look(*show, command["look"]);
    json state = StateOf(*show);
    if (command.contains("listen")) state["heard"] = Hears(ear, *show);
    std::cout << state.dump(-1, ' ', false, json::error_handler_t::replace) << std::endl;
  }
}
