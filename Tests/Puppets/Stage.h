// A wallpaper of 128 x 96 units, black, in a folder of its own: played on a screen, or ticked frame by frame.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>

#include "Scene/Parse/TestWallpaper.h"
#include "Scene/Puppet/WPPuppetLayer.h"
#include "Tests/Wallpapers/Player.h"

namespace puppets {

using nlohmann::json;
using namespace nlohmann::literals;
using namespace zadaradud;
using Colour = std::array<int, 3>;
// The colour at a place of the scene; nothing where it is too near an edge to tell.
using Expected = std::function<std::optional<Colour>(double x, double y)>;

constexpr int kWidth = 128, kHeight = 96;
constexpr Colour kBlack{0, 0, 0}, kWhite{255, 255, 255}, kRed{255, 0, 0}, kGreen{0, 255, 0}, kBlue{0, 0, 255};

class Stage {
 public:
  // Has "materials/white.json" for pictures, "materials/solid.json" for models in their "tint", and the effect
  // "effects/swap.json", which trades red and blue.
  Stage();

  void Write(const std::string& name, const std::string& content) const { folder_.Write(name, content); }
  std::string Path(const std::string& name) const { return folder_.path() / name; }
  void WritePicture(const std::string& name, const std::string& convertArguments) const;
  void WriteMaterial(const std::string& name, const json& pass) const;
  // "models/NAME.mdl", from a description for write_mdl.py, and "models/NAME.json", which has it as its puppet.
  void WriteModel(const std::string& name, const json& description) const;

  // Adds an object in the middle of the scene, with the next id. Its members replace those given here.
  void AddPuppet(const std::string& name, const json& members = json::object());
  void AddModel(const std::string& name, const json& members = json::object());
  void Add(json object);

  std::string Save() const;  // the path of its project file
  std::unique_ptr<wallpapers::Player> Play(unsigned samples = 0) const;
  // Plays it, and tells where the picture differs from what is expected. Empty when it doesn't.
  std::string Shows(const Expected& expected, unsigned samples = 0) const;

  // Without a screen. Load makes the first frame.
  Scene& Load();
  void Advance(double seconds, int frames = 1);
  WPPuppetLayer Puppet(const std::string& layer) const;
  std::string LayerName(const std::string& authored) const;
  // The puppet of a model's file alone, playing its first animation.
  WPPuppetLayer ReadPuppet(const std::string& name,
                           WPPuppetLayer::CompositionKind kind = WPPuppetLayer::CompositionKind::Image);

  json document, project;

 private:
  zadaradud::testing::TemporaryFolder folder_;

 public:
  zadaradud::testing::TestWallpaper wallpaper;
  std::shared_ptr<Scene> scene;
};

std::string Difference(const wallpapers::Picture& picture, const Expected& expected);

// A mesh of upright rectangles, each a part of its own. A rectangle is left, bottom, right, top and its bone; it shows
// the whole picture.
json Rectangles(const std::vector<std::array<double, 5>>& rectangles, const std::string& material = "white");

// Whether the place lies in the rectangle; nothing within the margin of its edge.
std::optional<bool> Inside(double x, double y, const std::array<double, 4>& rectangle, double margin = 0.1);

// What a script of Fixtures/ writes.
std::string RunFixture(const std::string& scriptAndArguments);

}  // namespace puppets
