// What the plain functions refuse, and the words they use for it.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <string>
#include <thread>
#include <vector>

#include "Platform/Gpu/Layer.h"
#include "Utils/Testing.h"
#include "zorvane.h"

namespace zadaradud::api {
namespace {

using Scene = tev_scene_zadaradud;

class PlainFunctions : public ::testing::Test {
 protected:
  PlainFunctions() { EXPECT_EQ(tev_scene_zadaradud_new(&scene), 0); }
  ~PlainFunctions() override { tev_scene_zadaradud_delete(scene); }

  struct Case {
    const char* error;  // empty: accepted
    std::function<int(Scene*)> call;
  };
  void expect(const std::vector<Case>& cases) {
    for (std::size_t i = 0; i < cases.size(); ++i) {
      EXPECT_EQ(cases[i].call(scene), *cases[i].error ? 1 : 0) << i << " " << cases[i].error;
      EXPECT_STREQ(tev_last_error(), cases[i].error) << i;
    }
  }

  const testing::LogCapture log;
  const gpu::Ref<gpu::Layer> layer = gpu::makeLayer(nullptr, 64, 64, 1);
  Scene* scene = nullptr;
};

int Configure(Scene* scene, const char* source, uint32_t fps, float volume) {
  return tev_scene_zadaradud_apply_config(scene, source, "", "", fps, false, false, false, volume, nullptr);
}

int SetOptions(Scene* scene, const std::function<void(tev_user_options&)>& change) {
  tev_user_options options{false, 50, 50, 50, 50, nullptr, 100, false, true, 100};
  change(options);
  return tev_scene_zadaradud_set_user_options(scene, &options);
}

int SetQuality(Scene* scene, tev_scene_quality quality) { return tev_scene_zadaradud_set_quality(scene, &quality); }

TEST_F(PlainFunctions, NeedARunningWallpaperUnlessTheySayOtherwise) {
  const char* const stopped = "the scene host is not initialised";
  const auto needRunning = [&]() -> std::vector<Case> {
    return {
        {stopped, [&](Scene* s) { return tev_scene_zadaradud_init_metal(s, layer.get(), 64, 64, 0, 0, 1); }},
        {stopped, [](Scene* s) { return tev_scene_zadaradud_begin_surface_reconfigure(s); }},
        {stopped, [](Scene* s) { return Configure(s, "/w/project.json", 30, 1); }},
        {stopped, [](Scene* s) { return tev_scene_zadaradud_set_target_fps(s, 30); }},
        {stopped, [](Scene* s) { return tev_scene_zadaradud_set_paused(s, true); }},
        {stopped, [](Scene* s) { return tev_scene_zadaradud_set_property_bool(s, "muted", true); }},
        {stopped,
         [](Scene* s) {
           return SetQuality(s, {0, 2, 2, true, 2});
         }},
        {stopped, [](Scene* s) { return tev_scene_zadaradud_set_mouse_button_baseline(s, 1); }},
        {stopped,
         [](Scene* s) { return tev_scene_zadaradud_set_render_failure_callback(s, nullptr, nullptr, nullptr); }},
    };
  };
  expect(needRunning());
  expect({{"", [](Scene* s) { return tev_scene_zadaradud_set_log_scope(s, 5); }},
          {"", [](Scene* s) { return tev_scene_zadaradud_set_display_id(s, 9); }},
          {"", [](Scene* s) { return tev_scene_zadaradud_set_display_hdr_output_allowed(s, false); }},
          {"", [](Scene* s) { return tev_scene_zadaradud_set_first_frame_callback(s, nullptr, nullptr, nullptr); }},
          {"", [](Scene* s) { return tev_scene_zadaradud_init(s); }},
          {"", [](Scene* s) { return tev_scene_zadaradud_init(s); }},
          {"the log scope must be set before the scene host is initialised",
           [](Scene* s) { return tev_scene_zadaradud_set_log_scope(s, 5); }},
          {"", [](Scene* s) { return tev_scene_zadaradud_set_paused(s, true); }},
          {"", [](Scene* s) { return tev_scene_zadaradud_shutdown(s); }}});
  expect(needRunning());
}

TEST_F(PlainFunctions, CheckWhatTheyAreGiven) {
  ASSERT_EQ(tev_scene_zadaradud_init(scene), 0);
  const auto surface = [&](uint32_t width, uint32_t height, uint32_t renderWidth, uint32_t renderHeight) {
    return [=, this](Scene* s) {
      return tev_scene_zadaradud_init_metal(s, layer.get(), width, height, renderWidth, renderHeight, 1);
    };
  };
  const char* const slider = "a user option slider is outside 0 to 100";
  const char* const filter = "the image filter name is not a plain file name";
  const char* const artwork = "the artwork is neither the clear value nor a complete RGBA image";
  const uint8_t pixels[16]{};
  expect({
      {"the metal layer is NULL", [](Scene* s) { return tev_scene_zadaradud_init_metal(s, nullptr, 9, 9, 0, 0, 1); }},
      {"the width must be between 1 and 65535", surface(0, 9, 0, 0)},
      {"the height must be between 1 and 65535", surface(9, 65536, 0, 0)},
      {"the render width and render height must both be zero or both be set", surface(9, 9, 0, 9)},
      {"the render width is above 65535", surface(9, 9, 65536, 65536)},
      {"the wallpaper source is NULL or empty", [](Scene* s) { return Configure(s, "", 30, 1); }},
      {"the frame rate must not be zero", [](Scene* s) { return Configure(s, "/w", 0, 1); }},
      {"the audio volume must be between 0 and 1", [](Scene* s) { return Configure(s, "/w", 30, NAN); }},
      {"the audio volume must be between 0 and 1",
       [](Scene* s) { return tev_scene_zadaradud_set_audio_volume(s, 1.5f); }},
      {"the render scale must be finite and above zero",
       [](Scene* s) { return tev_scene_zadaradud_set_render_scale(s, 0); }},
      {"", [](Scene* s) { return tev_scene_zadaradud_set_render_scale(s, 5e9); }},
      {"the framing values must be finite", [](Scene* s) { return tev_scene_zadaradud_set_framing(s, 0, INFINITY); }},
      {"the MSAA sample count must be 0, 2, 4 or 8",
       [](Scene* s) {
         return SetQuality(s, {3, 2, 2, true, 2});
       }},
      {"a quality level is out of range",
       [](Scene* s) {
         return SetQuality(s, {0, 5, 2, true, 2});
       }},
      {"the post-processing level is out of range",
       [](Scene* s) {
         return SetQuality(s, {0, 2, 2, true, 3});
       }},
      {"the screen key may hold only letters, digits, '-', '_' and '.'",
       [](Scene* s) { return tev_scene_zadaradud_set_storage(s, "/w", "a/b", false); }},
      {"the screen key is empty", [](Scene* s) { return tev_scene_zadaradud_set_storage(s, "/w", "", false); }},
      {"", [](Scene* s) { return tev_scene_zadaradud_set_storage(s, nullptr, nullptr, false); }},
      {slider, [](Scene* s) { return SetOptions(s, [](auto& o) { o.hue_shift = -1; }); }},
      {slider, [](Scene* s) { return SetOptions(s, [](auto& o) { o.filter_strength = NAN; }); }},
      {"the playback rate must be between 10 and 200 percent",
       [](Scene* s) { return SetOptions(s, [](auto& o) { o.playback_rate = 9.5f; }); }},
      {filter, [](Scene* s) { return SetOptions(s, [](auto& o) { o.image_filter = ".."; }); }},
      {filter, [](Scene* s) { return SetOptions(s, [](auto& o) { o.image_filter = "../warm.tex"; }); }},
      {"", [](Scene* s) { return SetOptions(s, [](auto& o) { o.image_filter = "warm.tex"; }); }},
      {"the property name is NULL or empty",
       [](Scene* s) { return tev_scene_zadaradud_set_property_bool(s, "", true); }},
      {"the property 'fps' takes an integer, not a boolean",
       [](Scene* s) { return tev_scene_zadaradud_set_property_bool(s, "fps", true); }},
      {"the property 'framing' takes a callback registration, not a float",
       [](Scene* s) { return tev_scene_zadaradud_set_property_float(s, "framing", 1); }},
      {"", [](Scene* s) { return tev_scene_zadaradud_set_property_string(s, "of tomorrow", nullptr); }},
      {"the scaling mode must be between 0 and 4",
       [](Scene* s) { return tev_scene_zadaradud_set_property_int32(s, tev_property_scaling_mode(), 5); }},
      {"the pointer position must be finite", [](Scene* s) { return tev_scene_zadaradud_mouse_input(s, NAN, 0); }},
      {"the mouse button must be between 0 and 31",
       [](Scene* s) { return tev_scene_zadaradud_mouse_button(s, 32, true); }},
      {"", [](Scene* s) { return tev_scene_zadaradud_mouse_button(s, 31, true); }},
      {artwork, [&](Scene* s) { return tev_scene_zadaradud_apply_system_media_artwork(s, 2, 2, pixels, 15); }},
      {artwork,
       [&](Scene* s) { return tev_scene_zadaradud_apply_system_media_artwork(s, 1u << 31, 1u << 31, pixels, 0); }},
      {"", [&](Scene* s) { return tev_scene_zadaradud_apply_system_media_artwork(s, 2, 2, pixels, 16); }},
      {"", [](Scene* s) { return tev_scene_zadaradud_apply_system_media_artwork(s, 0, 0, nullptr, 0); }},
  });
}

TEST_F(PlainFunctions, TakeNullForNoWallpaper) {
  EXPECT_EQ(tev_scene_zadaradud_set_paused(nullptr, true), 1);
  EXPECT_STREQ(tev_last_error(), "the scene host handle is NULL");
  std::thread([] { EXPECT_STREQ(tev_last_error(), ""); }).join();
  EXPECT_EQ(tev_scene_zadaradud_update_mode(nullptr), -1);  // leaves the text alone
  EXPECT_STREQ(tev_last_error(), "the scene host handle is NULL");
  EXPECT_EQ(tev_scene_zadaradud_delete(nullptr), 0);
  EXPECT_STREQ(tev_last_error(), "");
}

TEST_F(PlainFunctions, ReleaseAReplacedCallbackOnceAndTheLastOneAtTheEnd) {
  std::atomic<int> released[2]{};
  const auto release = [](void* count) { ++*static_cast<std::atomic<int>*>(count); };
  EXPECT_EQ(tev_scene_zadaradud_set_audio_requirement_callback(scene, nullptr, &released[0], release), 1);
  ASSERT_EQ(tev_scene_zadaradud_init(scene), 0);
  for (auto& count : released)
    ASSERT_EQ(tev_scene_zadaradud_set_audio_requirement_callback(scene, nullptr, &count, release), 0);
  EXPECT_EQ(tev_scene_zadaradud_shutdown(scene), 0);
  EXPECT_LE(released[0], 1);
  EXPECT_EQ(released[1], 0);
  tev_scene_zadaradud_delete(std::exchange(scene, nullptr));
  EXPECT_EQ(released[0], 1);
  EXPECT_EQ(released[1], 1);
}

TEST_F(PlainFunctions, HandOutCountersAsFarAsTheyFit) {
  uint64_t values[40];
  std::fill(std::begin(values), std::end(values), 7);
  size_t count = 0;
  EXPECT_EQ(tev_scene_zadaradud_counters(scene, values, 40, &count), 0);
  EXPECT_EQ(count, 32u);
  EXPECT_EQ(values[31], 0u);
  EXPECT_EQ(values[32], 7u);
  EXPECT_EQ(tev_scene_zadaradud_counters(scene, nullptr, 40, &count), 1);
  EXPECT_STREQ(tev_last_error(), "the counter buffer is NULL");
}

}  // namespace
}  // namespace zadaradud::api
