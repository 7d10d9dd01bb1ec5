#include "Tests/Wallpapers/Player.h"

#include <chrono>
#include <cstddef>
#include <memory>

#include "Platform/Dispatch/MainQueue.h"
#include "Scene/Host/HostCallbacks.h"
#include "Utils/Testing.h"

namespace wallpapers {

using zadaradud::HostCallbacks;

Player::Player(const Show& show)
    : screen_(gpu::makeScreen({.id = 1, .refreshHz = 240})),
      layer_(gpu::makeLayer(screen_, show.width, show.height, 1)) {
  host_.setPropertyObject("first_frame_callback",
                          std::make_shared<HostCallbacks::FirstFrame>([this] { ++firstFrames_; }));
  host_.init();
  host_.setPropertyInt32("scalingmode", show.scaling);
  if (show.highDynamicRange || show.samples != 0)
    host_.setPropertyObject("scene_quality",
                            std::make_shared<zadaradud::SceneQuality>(zadaradud::SceneQuality{
                                .msaa = show.samples, .postProcessing = show.highDynamicRange ? 4u : 2u}));
  host_.initSurface(
      zadaradud::make_surface_info(layer_, std::uint16_t(show.width), std::uint16_t(show.height), 0, 0, 1, false, 1));
  zadaradud::SceneZadaradudConfig config;
  config.source = show.source;
  config.assetsPath = ZORVANE_ASSETS;
  config.fps = 120;
  config.muted = true;
  config.hasPropertyOverride = !show.choices.empty();
  config.propertyOverrideJson = show.choices;
  host_.applyConfig(config);
}

Picture Player::picture(unsigned frames) {
  Picture picture;
  dispatch::mainQueue().pumpUntil(
      [&] {
        if (firstFrames_ == 0 || host_.surfaceHealth().framesDrawn < frames) return false;
        picture = shown();  // nothing yet, until the screen takes over the first one
        return picture.width > 0;
      },
      zadaradud::testing::Patience());
  return picture;
}

std::string Player::problem() const { return host_.sceneBackendSelection().reason; }

void Player::choose(const std::string& choices) { host_.setPropertyString("project_property_override_json", choices); }
void Player::preview(const std::string& choices) { host_.setPropertyString("project_property_preview_json", choices); }

void Player::point(double x, double y) {
  host_.mouseEnter(true);
  host_.mouseInput(x, y);
  host_.mouseButton(0, true);
}

bool Player::waitFor(const std::function<bool(const Picture&)>& wanted) {
  return dispatch::mainQueue().pumpUntil([&] { return firstFrames_ > 0 && wanted(shown()); },
                                         zadaradud::testing::Patience());
}

Picture Player::shown() const { return shownOn(*screen_, *layer_); }

Picture shownOn(gpu::Screen& screen, gpu::Layer& layer) {
  std::uint32_t width = 0, height = 0;
  const std::vector<std::byte> bytes = screen.picture(layer, width, height);
  Picture picture{int(width), int(height), {}};
  for (std::size_t i = 0; i < bytes.size(); i += 4)
    for (const std::size_t channel : {2, 1, 0, 3}) picture.rgba.push_back(std::uint8_t(bytes[i + channel]));
  return picture;
}

}  // namespace wallpapers
