#pragma once

#include <random>

#include "Tests/Renderer/WallpaperFolder.h"

namespace wallpapers {

// A small wallpaper of everything that makes the renderer's shortcuts hard: chains of effects with buffers of their
// own and shared ones, "copy" and "swap", feedback, compose layers, blend modes, linked, hidden and sorted layers, and
// keyframes that start when everything has long stood still. The same seed gives the same one.
class RandomWallpaper : public WallpaperFolder {
 public:
  static constexpr int kWidth = 48, kHeight = 32;

  explicit RandomWallpaper(unsigned seed);

  int layers() const { return static_cast<int>(scene["objects"].size()); }

 private:
  int pick(int from, int to) { return from + static_cast<int>(random_() % static_cast<unsigned>(to - from + 1)); }
  bool chance(int percent) { return pick(1, 100) <= percent; }
  Json lateChange(const std::vector<double>& from, const std::vector<double>& to);

  void addRandomLayer(int layers);
  Json& addCard(int layers);
  void place(Json& layer);
  Json randomEffect();
  std::string afterglow();
  std::string twoSteps();
  std::string effectWithBuffers();
  Json draw(const std::string& first, const std::string& second, const std::string& target);

  std::mt19937 random_;
  bool sorted_ = false;
  bool calm_ = false;      // nothing in it is drawn anew unless something changes
  bool restless_ = false;  // some shaders read the time
  std::vector<std::string> pictures_;
  std::vector<std::string> effects_;  // several layers may have the same
};

}  // namespace wallpapers
