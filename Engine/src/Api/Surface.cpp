#include <string_view>

#include "Api/SceneHandle.h"
#include "Platform/Gpu/Layer.h"
#include "Scene/Host/RenderInitInfo.h"

using namespace zadaradud;
using namespace zadaradud::api;

namespace {

constexpr uint32_t kLargest = 65535;

struct Surface {
  void* layer;
  uint32_t width, height, renderWidth, renderHeight;
  double scale;
};

// What is wrong with it; empty for nothing.
std::string_view Fault(const Surface& surface) {
  if (!surface.layer) return "the metal layer is NULL";
  if (surface.width < 1 || surface.width > kLargest) return "the width must be between 1 and 65535";
  if (surface.height < 1 || surface.height > kLargest) return "the height must be between 1 and 65535";
  if ((surface.renderWidth == 0) != (surface.renderHeight == 0))
    return "the render width and render height must both be zero or both be set";
  if (surface.renderWidth > kLargest) return "the render width is above 65535";
  if (surface.renderHeight > kLargest) return "the render height is above 65535";
  return {};
}

// Hands the surface to `use`, which answers the function's result.
template <class Use>
int WithSurface(tev_scene_zadaradud* scene, const Surface& surface, Use&& use) {
  return ReportFor(scene, [&] {
    if (const auto fault = Fault(surface); !fault.empty()) return Fail(fault);
    if (!scene->engine.inited()) return Fail(kNotInitialised);
    const gpu::Ref<gpu::Layer> layer = gpu::layerFrom(surface.layer);
    if (!layer) return Fail("the metal layer is gone");
    const auto pixels = [](uint32_t side) { return static_cast<std::uint16_t>(side); };
    return use(make_surface_info(layer, pixels(surface.width), pixels(surface.height), pixels(surface.renderWidth),
                                 pixels(surface.renderHeight), surface.scale, scene->hdrOutputAllowed,
                                 scene->displayId));
  });
}

}  // namespace

int tev_scene_zadaradud_init_metal(tev_scene_zadaradud* scene, void* layer, uint32_t width, uint32_t height,
                                   uint32_t render_width, uint32_t render_height, double content_scale) {
  return WithSurface(scene, {layer, width, height, render_width, render_height, content_scale},
                     [&](const RenderInitInfo& info) { return Heard(scene->engine.initSurface(info)); });
}

int tev_scene_zadaradud_begin_surface_reconfigure(tev_scene_zadaradud* scene) {
  return ReportFor(scene, [&] {
    if (!scene->engine.inited()) return Fail(kNotInitialised);
    return scene->engine.beginSurfaceReconfigure() ? 0 : Fail("the surface could not be released");
  });
}

int tev_scene_zadaradud_finish_surface_reconfigure(tev_scene_zadaradud* scene, void* layer, uint32_t width,
                                                   uint32_t height, uint32_t render_width, uint32_t render_height,
                                                   double content_scale) {
  return WithSurface(
      scene, {layer, width, height, render_width, render_height, content_scale}, [&](const RenderInitInfo& info) {
        return scene->engine.finishSurfaceReconfigure(info) ? 0
                                                            : Fail("the surface could not be rebuilt on the new layer");
      });
}

int tev_scene_zadaradud_set_display_id(tev_scene_zadaradud* scene, uint32_t display_id) {
  return ReportFor(scene, [&] {
    scene->displayId = display_id;
    if (scene->engine.inited()) scene->engine.setDisplayId(display_id);
    return 0;
  });
}

int tev_scene_zadaradud_set_display_hdr_output_allowed(tev_scene_zadaradud* scene, bool allowed) {
  return ReportFor(scene, [&] {
    scene->hdrOutputAllowed = allowed;
    return 0;
  });
}
