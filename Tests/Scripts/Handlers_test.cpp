// Every handler of a script is reached from outside. Each throws what it was given, which the test finds in the log.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <cmath>

#include "Tests/Scripts/Performance.h"

namespace scripts {
namespace {

using ::testing::EndsWith;
using namespace nlohmann::literals;

constexpr char kTellsAll[] = R"(
  const bands = engine.registerAudioBuffers(16);
  let heard = false;
  const at = (event) => `${event.button}, ${event.worldPosition.round()}, ${event.localPosition.round()}`;
  export function init(visible) { throw visible; }
  export function applyGeneralSettings(settings) { throw settings.language; }
  export function applyUserProperties(changed) { throw JSON.stringify(changed.speed); }
  export function resizeScreen(size) { throw `${size}`; }
  export function cursorEnter(event) { throw at(event); }
  export function cursorMove(event) { throw at(event); }
  export function cursorDown(event) { throw at(event) + ', ' + input.cursorLeftDown; }
  export function cursorUp(event) { throw at(event); }
  export function cursorClick(event) {
    engine.openUserShortcut('notes');
    engine.openUserShortcut('notes');
    thisLayer.getAnimation('sway').play();
    throw at(event);
  }
  export function cursorLeave(event) { throw at(event); }
  export function animationEvent(event) { throw `${event.name} ${event.frame}`; }
  export function mediaPlaybackChanged(event) { throw event.state === MediaPlaybackEvent.PLAYBACK_PAUSED; }
  export function mediaPropertiesChanged(event) { throw event.title; }
  export function mediaStatusChanged(event) { throw event.enabled; }
  export function mediaTimelineChanged(event) { throw event.position; }
  export function mediaThumbnailChanged(event) { throw `${event.primaryColor.multiply(2)}`; }
  export function update() {
    if (heard || Math.max(...bands.left) < 0.1) return;
    heard = true;
    throw 'sound on the left, ' + Math.max(...bands.right);
  }
  export function destroy() { throw 'the end'; }
)";

TEST(Handlers, AreAllReachedFromOutside) {
  puppets::Stage stage;
  stage.project["general"]["properties"] = R"({"speed": {"type": "slider", "min": 0, "max": 9, "value": 1},
                                               "notes": {"type": "usershortcut", "value": "my notes"}})"_json;
  nlohmann::json layer = R"({"image": "models/util/solidlayer.json", "size": "64 48", "scale": {"value": "1 1 1",
    "animation": {"c2": [{"frame": 0, "value": 1}, {"frame": 9, "value": 2}], "options": {"name": "sway", "fps": 30,
                  "startpaused": true, "events": [{"frame": 2, "name": "passing"}]}}}})"_json;
  layer["visible"] = {{"value", true}, {"script", kTellsAll}};
  stage.Add(layer);

  std::atomic<int> shortcuts = 0;
  Performance performance(stage);
  tev_scene_zadaradud* const scene = performance.scene;
  const auto expect = [&](const std::string& line) { EXPECT_THAT(performance.Await(line), EndsWith(" in " + line)); };
  tev_scene_zadaradud_set_user_shortcut_callback(
      scene,
      [](void* count, const char* name, const char* value) {
        EXPECT_EQ(std::string(name) + ": " + value, "notes: my notes");
        ++*static_cast<std::atomic<int>*>(count);
      },
      &shortcuts, nullptr);
  expect("init: true");
  expect("applyGeneralSettings: en-us");
  expect("applyUserProperties: 1");

  tev_scene_zadaradud_set_property_string(scene, tev_property_project_property_preview_json(), R"({"speed": 2.5})");
  expect("applyUserProperties: 2.5");

  tev_scene_zadaradud_mouse_input(scene, 0.375, 0.375);
  tev_scene_zadaradud_mouse_enter(scene, true);
  expect("cursorEnter: 0, 48 60 0, 16 12 0");
  tev_scene_zadaradud_mouse_input(scene, 0.5, 0.5);
  expect("cursorMove: 0, 64 48 0, 32 24 0");
  tev_scene_zadaradud_mouse_button(scene, 0, true);
  expect("cursorDown: 0, 64 48 0, 32 24 0, true");
  tev_scene_zadaradud_mouse_button(scene, 0, false);
  expect("cursorUp: 0, 64 48 0, 32 24 0");
  expect("cursorClick: 0, 64 48 0, 32 24 0");
  expect("animationEvent: passing 2");
  tev_scene_zadaradud_mouse_input(scene, 0.125, 0.5);
  expect("cursorLeave: 0, 16 48 0, -16 24 0");

  performance.Resize(160, 120);
  expect("resizeScreen: 160 120");

  tev_scene_zadaradud_set_property_bool(scene, tev_property_media_integration_enabled(), true);
  for (const auto& [event, line] : {
           std::pair{R"({"type": "mediaPlaybackChanged", "state": 2})", "mediaPlaybackChanged: true"},
           {R"({"type": "mediaPropertiesChanged", "title": "Nocturne"})", "mediaPropertiesChanged: Nocturne"},
           {R"({"type": "mediaStatusChanged", "enabled": true})", "mediaStatusChanged: true"},
           {R"({"type": "mediaTimelineChanged", "position": 42})", "mediaTimelineChanged: 42"},
           {R"({"type": "mediaThumbnailChanged", "primaryColor": [0.5, 0, 1]})", "mediaThumbnailChanged: 1 0 2"},
       }) {
    tev_scene_zadaradud_submit_media_event_json(scene, event);
    expect(line);
  }

  tev_scene_zadaradud_set_property_bool(scene, tev_property_audio_response_enabled(), true);
  std::vector<float> frames(2 * 4096);
  for (std::size_t i = 0; i < 4096; ++i) frames[2 * i] = float(std::sin(double(i) / 8));
  EXPECT_TRUE(performance.Await([&] {
    tev_audio_submit_frames(48000, 4096, frames.data());
    return Performance::Errors().back().find("update: sound") != std::string::npos;
  }));
  expect("update: sound on the left, 0");

  EXPECT_TRUE(performance.Await([&] { return shortcuts > 0; }));
  performance.End();
  expect("destroy: the end");
  EXPECT_EQ(shortcuts, 1) << "one for each event of the pointer";
}

}  // namespace
}  // namespace scripts
