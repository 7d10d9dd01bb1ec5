// Plays a wallpaper through the engine's plain functions, as a host program does, on a screen without a window.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "Platform/Dispatch/NotificationCentre.h"
#include "Platform/Gpu/Layer.h"
#include "Tests/Wallpapers/Picture.h"
#include "Utils/RendererCounters.h"
#include "zorvane.h"

namespace wallpapers {

// Runs the main queue until that holds; false when it never does.
bool eventually(const std::function<bool()>& holds);

struct PlainShow {
  std::string project;
  std::uint32_t width = 64, height = 36;
  int scaling = 2;  // fit
  std::uint32_t postProcessing = 2;
  gpu::DisplayInfo display{.id = 1};
  bool rests = false;  // it stops drawing when nothing moves
  std::string cache;   // a folder for translated shaders
  std::uint32_t fps = 60;
  bool waits = true;  // the constructor returns when the first picture is on the screen
};

class PlainPlayer {
 public:
  struct Poster {
    Picture picture;
    std::string context;
  };

  explicit PlainPlayer(const PlainShow& show);
  ~PlainPlayer();
  void stop();
  void awaitFirstPicture() const;
  void resize(std::uint32_t width, std::uint32_t height) const;

  std::uint64_t counter(zadaradud::RendererCounters::Index index) const;
  bool letFramesPass(std::uint64_t frames) const;
  Picture shown() const;  // of a layer with eight bits a channel
  void askForPoster(const std::string& context) const;

  const gpu::Ref<gpu::Screen> screen;
  const gpu::Ref<gpu::Layer> layer;
  tev_scene_zadaradud* scene = nullptr;
  std::vector<Poster> posters;

 private:
  dispatch::NotificationCentre::Observation observation_;
};

// Of the colours, in the part of the pictures for which `counts` holds.
double meanDifference(const Picture& a, const Picture& b, const std::function<bool(int x, int y)>& counts = {});

}  // namespace wallpapers
