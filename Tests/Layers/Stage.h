// Plays a wallpaper frame by frame on the calling thread, as the scene's host does on its own, at 30 frames a second of
// the scene's time. Nobody sees the pictures.
#pragma once

#include <cstdint>
#include <memory>

#include "Audio/SoundManager.h"
#include "Platform/Gpu/Layer.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/MetalRender/MetalRender.h"
#include "Scene/RenderGraph/RenderGraph.h"
#include "Scene/Scene.h"
#include "Scene/SceneQuality.h"
#include "Tests/Layers/Sketch.h"

namespace wallpapers {

class Stage {
 public:
  struct Pointer {
    float x = 0.5f, y = 0.5f;
    std::uint32_t buttons = 0;
    bool inside = false;
  };

  // This and all below throw when the scene can't be had or drawn.
  Stage(const std::string& project, const std::string& cache, const zadaradud::SceneQuality& quality = {});
  explicit Stage(const Sketch& sketch, const zadaradud::SceneQuality& quality = {})
      : Stage(sketch.project(), sketch.cache(), quality) {}
  ~Stage();

  void frames(int count = 1);
  void resize(std::uint16_t width, std::uint16_t height);

  zadaradud::Scene& scene() const { return *scene_; }
  zadaradud::SceneRuntimeContext& runtime() const { return *scene_->runtime; }
  std::string told() const;  // what the script of the sketch made the name of its layer

  Pointer pointer;

 private:
  void feedPointer();
  void rebuild();
  void check(bool done) const;

  zadaradud::audio::SoundManager sounds_;
  std::shared_ptr<zadaradud::Scene> scene_;
  gpu::Ref<gpu::Layer> layer_;
  zadaradud::metal::MetalRender renderer_;
  std::unique_ptr<zadaradud::rg::RenderGraph> graph_;
  bool wasInside_ = false;
  std::uint32_t buttons_ = 0;
};

}  // namespace wallpapers
