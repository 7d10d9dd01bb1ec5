// A wallpaper that plays through the plain functions, at a quality of one's choice, on a screen that nobody else sees.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Platform/Gpu/Layer.h"
#include "zorvane.h"

class TestShow {
 public:
  struct Order {
    std::string project;
    std::uint32_t width = 0, height = 0;
    tev_scene_quality quality{};
    std::int32_t scaling = 1;
    double pan = 0.5;  // downwards
    std::string cache;
    std::string choices = "{}";
    std::uint32_t fps = 60;
  };

  explicit TestShow(const Order& order)
      : screen_(gpu::makeScreen({.id = 1, .refreshHz = 240})),
        layer_(gpu::makeLayer(screen_, order.width, order.height, 1)) {
    tev_scene_zadaradud_new(&scene);
    tev_scene_zadaradud_init(scene);
    tev_scene_zadaradud_set_quality(scene, &order.quality);
    tev_scene_zadaradud_set_property_int32(scene, tev_property_scaling_mode(), order.scaling);
    tev_scene_zadaradud_set_framing(scene, 0.5, order.pan);
    tev_scene_zadaradud_init_metal(scene, layer_.get(), order.width, order.height, 0, 0, 1);
    tev_scene_zadaradud_apply_config(scene, order.project.c_str(), ZORVANE_ASSETS, order.cache.c_str(), order.fps,
                                     false, true, false, 1, order.choices.c_str());
  }
  ~TestShow() { tev_scene_zadaradud_delete(scene); }
  TestShow(const TestShow&) = delete;
  TestShow& operator=(const TestShow&) = delete;

  void resize(std::uint32_t width, std::uint32_t height) const {
    tev_scene_zadaradud_begin_surface_reconfigure(scene);
    layer_->setDrawableSize({double(width), double(height)});
    tev_scene_zadaradud_finish_surface_reconfigure(scene, layer_.get(), width, height, 0, 0, 1);
  }

  // Four bytes a pixel, blue first. Empty before the first picture.
  std::vector<std::byte> picture() const {
    std::uint32_t width = 0, height = 0;
    return screen_->picture(*layer_, width, height);
  }

  std::string failure() const {
    char reason[512] = {};
    tev_scene_zadaradud_backend_failure_reason(scene, reason, sizeof reason);
    return reason;
  }

  tev_scene_zadaradud* scene = nullptr;

 private:
  gpu::Ref<gpu::Screen> screen_;
  gpu::Ref<gpu::Layer> layer_;
};
