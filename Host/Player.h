// Plays one wallpaper through the engine's plain functions.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "Options.h"
#include "Platform/Gpu/Layer.h"
#include "zorvane.h"

namespace host {

// On the main thread, as all that it does. One at a time: it listens to the log of the process.
class Player {
 public:
  Player();
  ~Player();
  Player(const Player&) = delete;
  Player& operator=(const Player&) = delete;

  // Starts the wallpaper on the layer; a paused one shows its first frame. False with a reason; later trouble shows in
  // failure().
  bool play(const std::string& source, const Options& options, const gpu::Ref<gpu::Layer>& layer,
            std::uint32_t displayId, std::string& error, bool paused = false);
  // Calls `meanwhile` now and then while the wallpaper keeps it waiting.
  void resize(const gpu::Ref<gpu::Layer>& layer, Size size, const std::function<void()>& meanwhile);

  // A picture is on its way to the screen, or none will ever be. From the first picture on, the terminal tells what the
  // wallpaper lacks.
  bool settled() const;
  // The picture lacks nothing: layers may show others that are drawn after them, which takes a few frames.
  bool pictureFinished() const;
  std::uint64_t picturesShown() const;
  // Why the wallpaper cannot be shown; empty while all is well.
  std::string failure() const;

  tev_scene_zadaradud* scene() const { return scene_.get(); }

 private:
  struct Delete {
    void operator()(tev_scene_zadaradud* scene) const { tev_scene_zadaradud_delete(scene); }
  };

  std::atomic<bool> firstFrame_ = false;  // reported by the scene, so it outlives it
  std::unique_ptr<tev_scene_zadaradud, Delete> scene_;
};

}  // namespace host
