#pragma once

#include <cstddef>
#include <memory>
#include <semaphore>
#include <string>
#include <vector>

#include "Audio/SoundManager.h"
#include "Platform/Gpu/Layer.h"
#include "Scene/MetalRender/MetalRender.h"
#include "Scene/SceneQuality.h"

namespace wallpapers {

struct SteppedShow {
  std::string project;
  std::uint16_t width = 0, height = 0;
  zadaradud::metal::RendererSwitches switches;
  zadaradud::SceneQuality quality;
  bool looks = true;  // false: nobody asks for the pictures
};

// Plays a wallpaper on this thread, frame by frame, the way a scene host does. Its clock and its random numbers are the
// same in every run, and so are its pictures. Throws when the wallpaper cannot be played.
class SteppedPlayer {
 public:
  using Pixels = std::vector<std::byte>;

  explicit SteppedPlayer(const SteppedShow& show);
  ~SteppedPlayer();

  // A thirtieth of a second passes, and what a screen shows afterwards.
  const Pixels& frame();
  // The same in two halves. False when the renderer dropped the frame.
  void tick();
  bool draw();
  const Pixels& shown() const { return shown_; }
  bool presented() const { return presented_; }  // the last frame went to the screen

  void rebuild();
  void resize(std::uint16_t width, std::uint16_t height);
  void finish();  // waits for the GPU

  zadaradud::Scene& scene() { return *scene_; }
  zadaradud::metal::MetalRender& renderer() { return renderer_; }

 private:
  zadaradud::metal::MetalRenderInitInfo surface(std::uint16_t width, std::uint16_t height);
  void require(bool done) const;

  const bool looks_;
  zadaradud::audio::SoundManager sounds_;
  std::shared_ptr<zadaradud::Scene> scene_;
  gpu::Ref<gpu::Layer> layer_;
  Pixels shown_;
  std::binary_semaphore arrived_{0};
  bool presented_ = false;
  zadaradud::metal::MetalRender renderer_;
};

}  // namespace wallpapers
