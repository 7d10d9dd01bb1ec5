#include <algorithm>
#include <cctype>
#include <cmath>
#include <memory>
#include <string>
#include <string_view>

#include "Api/SceneHandle.h"

using namespace zadaradud;
using namespace zadaradud::api;

namespace {

constexpr uint32_t kHighestRate = 65535;
constexpr double kLargestRenderScale = 1e6;  // what is really possible is up to the renderer
constexpr std::size_t kLongestFilterName = 64;

constexpr std::string_view kNoRate = "the frame rate must not be zero";
constexpr std::string_view kBadVolume = "the audio volume must be between 0 and 1";

// Written so that a NaN lies outside.
bool Within(float value, float low, float high) { return value >= low && value <= high; }

// Of a file that lies beside the others of its kind: nothing that could lead out of the folder.
bool IsPlainFileName(std::string_view name) {
  const auto allowed = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '.' ||
           c == '_';
  };
  return !name.empty() && name.size() <= kLongestFilterName && name != "." && name != ".." &&
         std::all_of(name.begin(), name.end(), allowed);
}

std::string_view Fault(const tev_user_options& options) {
  for (const float slider :
       {options.brightness, options.contrast, options.saturation, options.hue_shift, options.filter_strength})
    if (!Within(slider, 0, 100)) return "a user option slider is outside 0 to 100";
  if (!Within(options.playback_rate, 10, 200)) return "the playback rate must be between 10 and 200 percent";
  if (!IsEmpty(options.image_filter) && !IsPlainFileName(options.image_filter))
    return "the image filter name is not a plain file name";
  return {};
}

std::string_view Fault(const tev_scene_quality& quality) {
  if (quality.msaa != 0 && quality.msaa != 2 && quality.msaa != 4 && quality.msaa != 8)
    return "the MSAA sample count must be 0, 2, 4 or 8";
  if (quality.shadows > 4 || quality.volumetrics > 4) return "a quality level is out of range";
  if (quality.post_processing != 0 && quality.post_processing != 2 && quality.post_processing != 4 &&
      quality.post_processing != 5)
    return "the post-processing level is out of range";
  return {};
}

std::string_view StorageFault(std::string_view folder, std::string_view key) {
  const auto allowed = [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_' || c == '.'; };
  if (!std::all_of(key.begin(), key.end(), allowed))
    return "the screen key may hold only letters, digits, '-', '_' and '.'";
  if (!folder.empty() && key.empty()) return "the screen key is empty";
  return {};
}

}  // namespace

int tev_scene_zadaradud_apply_config(tev_scene_zadaradud* scene, const char* source, const char* assets_path,
                                     const char* cache_path, uint32_t fps, bool paused, bool muted,
                                     bool force_shader_refresh, float volume, const char* property_override_json) {
  return ReportFor(scene, [&] {
    if (IsEmpty(source)) return Fail("the wallpaper source is NULL or empty");
    if (fps == 0) return Fail(kNoRate);
    if (!Within(volume, 0, 1)) return Fail(kBadVolume);
    SceneZadaradudConfig config;
    config.source = source;
    config.assetsPath = TextOrEmpty(assets_path);
    config.cachePath = TextOrEmpty(cache_path);
    config.fps = std::min(fps, kHighestRate);
    config.paused = paused;
    config.muted = muted;
    config.volume = volume;
    config.forceShaderRefresh = force_shader_refresh;
    config.hasPropertyOverride = property_override_json != nullptr;
    config.propertyOverrideJson = TextOrEmpty(property_override_json);
    return Heard(scene->engine.applyConfig(config));
  });
}

int tev_scene_zadaradud_set_target_fps(tev_scene_zadaradud* scene, uint32_t fps) {
  return ReportFor(scene, [&] {
    if (fps == 0) return Fail(kNoRate);
    return Heard(scene->engine.setPropertyInt32("fps", static_cast<std::int32_t>(std::min(fps, kHighestRate))));
  });
}

int tev_scene_zadaradud_set_paused(tev_scene_zadaradud* scene, bool paused) {
  return ReportFor(scene, [&] { return Heard(scene->engine.setPaused(paused)); });
}

int tev_scene_zadaradud_set_render_scale(tev_scene_zadaradud* scene, double scale) {
  return ReportFor(scene, [&] {
    if (!std::isfinite(scale) || scale <= 0) return Fail("the render scale must be finite and above zero");
    return Heard(
        scene->engine.setPropertyFloat("render_scale", static_cast<float>(std::min(scale, kLargestRenderScale))));
  });
}

int tev_scene_zadaradud_set_framing(tev_scene_zadaradud* scene, double pan_x, double pan_y) {
  return ReportFor(scene, [&] {
    if (!std::isfinite(pan_x) || !std::isfinite(pan_y)) return Fail("the framing values must be finite");
    return Heard(scene->engine.setFraming({pan_x, pan_y}));
  });
}

int tev_scene_zadaradud_set_quality(tev_scene_zadaradud* scene, const tev_scene_quality* quality) {
  return ReportFor(scene, [&] {
    if (!quality) return Fail("the scene quality is NULL");
    if (const auto fault = Fault(*quality); !fault.empty()) return Fail(fault);
    return Heard(scene->engine.setPropertyObject(
        "scene_quality",
        std::make_shared<SceneQuality>(SceneQuality{quality->msaa, quality->shadows, quality->volumetrics,
                                                    quality->reflection, quality->post_processing})));
  });
}

int tev_scene_zadaradud_quality_in_force(const tev_scene_zadaradud* scene, tev_scene_quality* out) {
  if (!scene || !out) return -1;
  const std::optional<SceneQuality> quality = scene->engine.qualityInForce();
  if (!quality) return 1;
  *out = {quality->msaa, quality->shadows, quality->volumetrics, quality->reflection, quality->postProcessing};
  return 0;
}

int tev_scene_zadaradud_set_storage(tev_scene_zadaradud* scene, const char* folder, const char* screen_key,
                                    bool read_only) {
  return ReportFor(scene, [&] {
    SceneScriptStorageConfig storage{TextOrEmpty(folder), TextOrEmpty(screen_key), read_only};
    if (const auto fault = StorageFault(storage.directory, storage.screenKey); !fault.empty()) return Fail(fault);
    return Heard(scene->engine.setPropertyObject("scene_storage",
                                                 std::make_shared<SceneScriptStorageConfig>(std::move(storage))));
  });
}

int tev_scene_zadaradud_set_user_options(tev_scene_zadaradud* scene, const tev_user_options* options) {
  return ReportFor(scene, [&] {
    if (!options) return Fail("the user options are NULL");
    if (const auto fault = Fault(*options); !fault.empty()) return Fail(fault);
    WeUserOptions choice;
    choice.colorEnabled = options->color_enabled;
    choice.brightness = options->brightness;
    choice.contrast = options->contrast;
    choice.saturation = options->saturation;
    choice.hueShift = options->hue_shift;
    choice.imageFilter = TextOrEmpty(options->image_filter);
    choice.filterStrength = options->filter_strength;
    choice.flipHorizontal = options->flip_horizontal;
    choice.mouseParallax = options->mouse_parallax;
    choice.playbackRate = options->playback_rate;
    return Heard(scene->engine.setPropertyObject("we_user_options", std::make_shared<WeUserOptions>(choice)));
  });
}

int tev_scene_zadaradud_set_audio_volume(tev_scene_zadaradud* scene, float volume) {
  return ReportFor(scene, [&] {
    if (!Within(volume, 0, 1)) return Fail(kBadVolume);
    return Heard(scene->engine.setPropertyFloat("volume", volume));
  });
}

int tev_scene_zadaradud_set_audio_muted(tev_scene_zadaradud* scene, bool muted) {
  return ReportFor(scene, [&] { return Heard(scene->engine.setPropertyBool("muted", muted)); });
}
