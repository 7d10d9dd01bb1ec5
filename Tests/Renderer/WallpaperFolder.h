// A wallpaper that a test or a measurement puts together, as files in a folder of its own.
#pragma once

#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "Utils/Testing.h"

namespace wallpapers {

using Json = nlohmann::json;

// "1 2 3", as wallpapers write vectors.
std::string numbers(std::initializer_list<double> values);
// A setting that stays at `from` until frame `start`, reaches `to` at frame `end`, and stays there; 30 frames a second.
Json keyframes(const std::vector<double>& from, const std::vector<double>& to, int start, int end);

// Its materials can use these shaders, beside those of the shared assets:
//   tint   the picture times the constant "color"      blur   25 taps
//   wave   the picture, moved with the time            mix    two pictures in one
//   veil   a plain colour of the opacity "alpha"
class WallpaperFolder {
 public:
  WallpaperFolder(int width, int height);

  // Each of these answers with the name that others refer to it by.
  std::string material(const std::string& shader, const std::string& blending = "normal",
                       const std::vector<std::string>& textures = {}, const Json& constants = Json::object());
  std::string model(const std::string& material, int width, int height);
  std::string effect(const Json& passes, const Json& buffers = Json::array());
  std::string effectOf(const std::string& shader) { return effect(Json::array({{{"material", material(shader)}}})); }
  std::string paint(const std::string& arguments);  // for ImageMagick
  std::string borrow(const std::string& picture);   // of an example, such as "afterglow/materials/lamp.png"

  // In the middle of the canvas until it is told otherwise.
  Json& addLayer(const std::string& model);
  Json& addPicture(const std::string& picture, int width, int height);

  // Writes the two documents, and answers with the path of the project.
  std::string project() const;
  std::string path() const { return folder_.path().string(); }

  Json scene;
  Json properties = Json::object();

 private:
  std::string write(const std::string& kind, const Json& content);

  zadaradud::testing::TemporaryFolder folder_;
  int width_, height_;
  int files_ = 0;
};

}  // namespace wallpapers
