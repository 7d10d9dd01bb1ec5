// A host and the scripts of a scene, talking through the plain functions.
#include <gmock/gmock.h>

#include <chrono>
#include <mutex>
#include <string>
#include <vector>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Gpu/Layer.h"
#include "Tests/Layers/Sketch.h"
#include "Utils/Testing.h"
#include "zorvane.h"

namespace wallpapers {
namespace {

using ::testing::ElementsAre;

class Host : public ::testing::Test {
 protected:
  Host() {
    tev_set_scene_on_demand_enabled(true);
    tev_scene_zadaradud_new(&scene);
    tev_scene_zadaradud_init(scene);
    tev_scene_zadaradud_set_user_shortcut_callback(
        scene,
        [](void* host, const char* name, const char* value) {
          const std::lock_guard lock(static_cast<Host*>(host)->mutex_);
          static_cast<Host*>(host)->shortcuts_.push_back(std::string(name) + "=" + value);
        },
        this, nullptr);
    tev_scene_zadaradud_init_metal(scene, layer_.get(), 160, 90, 0, 0, 1);
  }
  ~Host() override {
    tev_scene_zadaradud_shutdown(scene);
    tev_scene_zadaradud_delete(scene);
    tev_set_scene_on_demand_enabled(onDemand_);
  }

  void play(const Sketch& sketch) {
    ASSERT_EQ(tev_scene_zadaradud_apply_config(scene, sketch.project().c_str(), ZORVANE_TESTS "/../Assets", "", 60,
                                               false, false, false, 1, nullptr),
              0);
  }
  static bool waitFor(const std::function<bool()>& holds) {
    return dispatch::mainQueue().pumpUntil(holds, zadaradud::testing::Patience());
  }
  // Once there are so many.
  std::vector<std::string> shortcuts(std::size_t count) {
    std::vector<std::string> heard;
    waitFor([&] {
      const std::lock_guard lock(mutex_);
      return (heard = shortcuts_).size() >= count;
    });
    return heard;
  }
  bool rests() const { return tev_scene_zadaradud_update_mode(scene) == 1; }
  // Of the first white pixel in the middle row; -1 for none.
  int leftEdge() const {
    std::uint32_t width = 0, height = 0;
    const std::vector<std::byte> picture = screen_->picture(*layer_, width, height);
    for (std::uint32_t x = 0; x < width; ++x)
      if (picture[(height / 2 * width + x) * 4 + 1] == std::byte{255}) return static_cast<int>(x);
    return -1;
  }

  const zadaradud::testing::LogCapture quiet;
  tev_scene_zadaradud* scene = nullptr;

 private:
  const bool onDemand_ = tev_scene_on_demand_enabled();
  const gpu::Ref<gpu::Screen> screen_ = gpu::makeScreen({.id = 1, .refreshHz = 240});
  const gpu::Ref<gpu::Layer> layer_ = gpu::makeLayer(screen_, 160, 90, 1);
  std::mutex mutex_;
  std::vector<std::string> shortcuts_;
};

TEST_F(Host, MediaEventsReachScriptsWhileTheyAreOnAndAgainAfterAReload) {
  const std::string script = R"(
    export function mediaPropertiesChanged(event) { engine.openUserShortcut(event.title); }
    export function init() { engine.openUserShortcut('started'); })";
  const Sketch first("[]", "{}", script), second("[]", "{}", script);
  const auto submit = [&](const std::string& title) {
    const std::string event = R"({"type": "mediaPropertiesChanged", "title": ")" + title + "\"}";
    tev_scene_zadaradud_submit_media_event_json(scene, event.c_str());
  };
  play(first);
  ASSERT_THAT(shortcuts(1), ElementsAre("started=now"));
  submit("colour");
  tev_scene_zadaradud_set_property_bool(scene, tev_property_media_integration_enabled(), true);
  submit("link");
  ASSERT_THAT(shortcuts(2), ElementsAre("started=now", "link=somewhere"));
  play(second);
  EXPECT_THAT(shortcuts(4),
              ::testing::UnorderedElementsAre("started=now", "link=somewhere", "started=now", "link=somewhere"));
}

TEST_F(Host, AParallaxSceneRestsOnceItsLayersHaveArrived) {
  const Sketch sketch(R"([{"id": 1, "image": "models/util/solidlayer.json", "size": "20 20", "origin": "80 45 0",
                           "parallaxDepth": "1 0"}])",
                      R"({"cameraparallax": true, "cameraparallaxamount": 1, "cameraparallaxmouseinfluence": 0.5})");
  play(sketch);
  ASSERT_TRUE(waitFor([&] { return leftEdge() == 70 && rests(); }));
  tev_scene_zadaradud_mouse_input(scene, 1, 0.5);
  EXPECT_TRUE(waitFor([&] { return leftEdge() == 30 && rests(); })) << leftEdge();
}

TEST_F(Host, ASceneRestsOnceItsLastScriptedLayerIsDestroyed) {
  const Sketch sketch(R"([{"id": 1, "image": "models/util/solidlayer.json", "size": "20 20", "origin": "80 45 0",
    "visible": {"value": true, "script": "export function cursorClick() { const holder = thisScene.createLayer('models/card.json'); thisLayer.setParent(holder); thisScene.destroyLayer(holder); }"}}])");
  play(sketch);
  ASSERT_TRUE(waitFor([&] { return leftEdge() == 70; }));
  EXPECT_FALSE(rests());
  tev_scene_zadaradud_mouse_enter(scene, true);
  for (const bool down : {true, false}) tev_scene_zadaradud_mouse_button(scene, 0, down);
  EXPECT_TRUE(waitFor([&] { return leftEdge() == -1 && rests(); }));
}

}  // namespace
}  // namespace wallpapers
