// A wallpaper of 64 x 36 pixels, played through the plain functions on a simulated screen.
#pragma once

#include "Scene/Host/TestHost.h"
#include "zorvane.h"

namespace zadaradud::testing {

inline const std::string kAssets = kRoot / "Assets";

struct Playing {
  explicit Playing(const std::string& source, bool muted = false) {
    tev_scene_zadaradud_new(&scene);
    tev_scene_zadaradud_init(scene);
    tev_scene_zadaradud_init_metal(scene, layer.get(), 64, 36, 0, 0, 1);
    play(source, muted);
  }
  ~Playing() { tev_scene_zadaradud_delete(scene); }

  void play(const std::string& source, bool muted = false) {
    tev_scene_zadaradud_apply_config(scene, source.c_str(), kAssets.c_str(), "", 30, false, muted, false, 1, nullptr);
  }
  std::uint64_t frames() const {
    tev_surface_health health{};
    tev_scene_zadaradud_surface_health(scene, &health);
    return health.framesDrawn;
  }
  int green(std::uint32_t x, std::uint32_t y) const {  // -1 before the first picture
    std::uint32_t width = 0, height = 0;
    const std::vector<std::byte> picture = screen->picture(*layer, width, height);
    return picture.empty() ? -1 : std::to_integer<int>(picture[(y * width + x) * 4 + 1]);
  }

  gpu::Ref<gpu::Screen> screen = gpu::makeScreen({.id = 1});
  gpu::Ref<gpu::Layer> layer = gpu::makeLayer(screen, 64, 36, 1);
  tev_scene_zadaradud* scene = nullptr;
};

}  // namespace zadaradud::testing
