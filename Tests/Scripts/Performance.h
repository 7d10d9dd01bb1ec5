// A wallpaper played through the plain functions, without sound, and the errors that its scripts throw: they are how a
// script tells a test something. One at a time.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Gpu/Layer.h"
#include "Scripting/Engine/TestPatience.h"
#include "Tests/Puppets/Stage.h"
#include "zorvane.h"

namespace scripts {

class Performance {
 public:
  // `storage` is the folder for what scripts keep.
  Performance(const std::string& source, int width, int height, const std::string& storage = "");
  explicit Performance(const puppets::Stage& stage);  // on a surface as large as its canvas
  ~Performance();

  void Resize(int width, int height);
  void End();

  // Each waits for minutes at most. The first gives the first line of errors that has the text, or all that came
  // instead.
  std::string Await(std::string_view text) const;
  bool Await(const std::function<bool()>& holds) const;
  wallpapers::Picture PictureAfter(unsigned frames) const;  // from now; sooner when the scene rests

  wallpapers::Picture Shown() const;
  static std::vector<std::string> Errors();
  static zadaradud::ScriptCallCounts CallCounts();  // of the thread that logged the last error

  tev_scene_zadaradud* scene = nullptr;

 private:
  const zadaradud::testing::PatientScripts patient_;
  gpu::Ref<gpu::Screen> screen_;
  gpu::Ref<gpu::Layer> layer_;
};

}  // namespace scripts
