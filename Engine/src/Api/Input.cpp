#include <cmath>
#include <limits>

#include "Api/SceneHandle.h"

using namespace zadaradud;
using namespace zadaradud::api;

int tev_scene_zadaradud_mouse_input(tev_scene_zadaradud* scene, double x, double y) {
  return ReportFor(scene, [&] {
    if (!std::isfinite(x) || !std::isfinite(y)) return Fail("the pointer position must be finite");
    scene->engine.mouseInput(x, y);
    return 0;
  });
}

int tev_scene_zadaradud_mouse_button(tev_scene_zadaradud* scene, uint32_t button, bool pressed) {
  return ReportFor(scene, [&] {
    if (button >= 32) return Fail("the mouse button must be between 0 and 31");
    scene->engine.mouseButton(static_cast<std::int32_t>(button), pressed);
    return 0;
  });
}

int tev_scene_zadaradud_set_mouse_button_baseline(tev_scene_zadaradud* scene, uint32_t held) {
  return ReportFor(scene, [&] {
    if (!scene->engine.inited()) return Fail(kNotInitialised);
    scene->engine.mouseButtonBaseline(held);
    return 0;
  });
}

int tev_scene_zadaradud_mouse_enter(tev_scene_zadaradud* scene, bool inside) {
  return ReportFor(scene, [&] {
    scene->engine.mouseEnter(inside);
    return 0;
  });
}

int tev_scene_zadaradud_submit_media_event_json(tev_scene_zadaradud* scene, const char* event) {
  return ReportFor(scene, [&] {
    if (IsEmpty(event)) return Fail("the media event text is NULL or empty");
    return Heard(scene->engine.setPropertyString("media_event_json", event));
  });
}

int tev_scene_zadaradud_apply_system_media_artwork(tev_scene_zadaradud* scene, uint32_t width, uint32_t height,
                                                   const uint8_t* pixels, size_t length) {
  return ReportFor(scene, [&] {
    constexpr auto kLargest = static_cast<uint32_t>(std::numeric_limits<std::int32_t>::max());
    const bool clears = width == 0 && height == 0 && length == 0;
    const bool whole = width >= 1 && height >= 1 && width <= kLargest && height <= kLargest && pixels &&
                       length / 4 == uint64_t(width) * height && length % 4 == 0;
    if (!clears && !whole) return Fail("the artwork is neither the clear value nor a complete RGBA image");
    return Heard(scene->engine.applySystemMediaArtwork(width, height, pixels, length));
  });
}
