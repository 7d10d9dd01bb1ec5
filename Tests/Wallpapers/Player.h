// Plays a wallpaper on a screen that only this program can see.
#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "Platform/Gpu/Layer.h"
#include "Scene/Host/SceneZadaradud.h"
#include "Tests/Wallpapers/Picture.h"

namespace wallpapers {

struct Show {
  std::string source;  // the path of a wallpaper's project.json, scene.json or package
  int width = 320, height = 180;
  int scaling = 1;      // as the engine counts them; 1 stretches the picture
  std::string choices;  // the user's, as JSON
  bool highDynamicRange = false;
  unsigned samples = 0;  // for each pixel, in scenes with models
};

// Empty until the screen has taken over a first frame.
Picture shownOn(gpu::Screen& screen, gpu::Layer& layer);

class Player {
 public:
  explicit Player(const Show& show);

  // What the screen shows once so many frames were drawn. Empty when nothing comes; `problem` tells why.
  Picture picture(unsigned frames = 3);
  std::string problem() const;
  unsigned framesDrawn() const { return static_cast<unsigned>(host_.surfaceHealth().framesDrawn); }
  bool rests() const { return host_.sceneUpdateKind() == 1; }  // only where scenes are drawn on demand
  // Tells the wallpaper what the user changes while it plays. For a choice it is loaded again, a preview changes it as
  // it plays.
  void choose(const std::string& choices);
  void preview(const std::string& choices);
  // Holds the first mouse button down there, in the unit square from the top left.
  void point(double x, double y);

  // Waits until the picture on the screen is as wanted.
  bool waitFor(const std::function<bool(const Picture&)>& wanted);

 private:
  Picture shown() const;

  gpu::Ref<gpu::Screen> screen_;
  gpu::Ref<gpu::Layer> layer_;
  std::atomic<int> firstFrames_ = 0;
  zadaradud::SceneZadaradud host_;
};

}  // namespace wallpapers
