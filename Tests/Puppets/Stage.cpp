#include "Tests/Puppets/Stage.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Models/WPMdlParser.h"
#include "Utils/TestCommands.h"

namespace puppets {
namespace {

constexpr const char* kSolidVertex = R"(
#include "util/bending.h"
attribute vec3 a_Position;
uniform mat4 g_ModelViewProjectionMatrix;
void main() { gl_Position = mul(vec4(bentPlace(morphedModelPlace(a_Position)), 1.0), g_ModelViewProjectionMatrix); })";
constexpr const char* kSolidFragment = R"(
uniform vec4 g_Color4; // {"default":"1 1 1 1"}
uniform vec3 g_Tint; // {"material":"tint","default":"1 1 1"}
void main() { gl_FragColor = vec4(g_Tint, 1.0) * g_Color4; })";

constexpr const char* kSwapVertex = R"(
attribute vec3 a_Position;
attribute vec2 a_TexCoord;
uniform mat4 g_ModelViewProjectionMatrix;
varying vec2 v_TexCoord;
void main() { gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); v_TexCoord = a_TexCoord; })";
constexpr const char* kSwapFragment = R"(
uniform sampler2D g_Texture0;
varying vec2 v_TexCoord;
void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord).bgra; })";

}  // namespace

Stage::Stage()
    : document(R"({"version": 1, "camera": {"center": "0 0 -1", "eye": "0 0 0", "up": "0 1 0"}, "objects": [],
                   "general": {"orthogonalprojection": {"width": 128, "height": 96}, "clearcolor": "0 0 0",
                               "bloom": false}})"_json),
      project(R"({"file": "scene.json", "type": "scene", "general": {"properties": {}}})"_json),
      wallpaper(folder_.path()) {
  WriteMaterial("white", R"({"shader": "genericimage2", "blending": "translucent", "textures": ["util/white"]})"_json);
  WriteMaterial("solid", {{"shader", "solid"}});
  Write("shaders/solid.vert", kSolidVertex);
  Write("shaders/solid.frag", kSolidFragment);
  WriteMaterial("swap", {{"shader", "swap"}});
  Write("effects/swap.json", R"({"name": "swap", "passes": [{"material": "materials/swap.json"}]})");
  Write("shaders/swap.vert", kSwapVertex);
  Write("shaders/swap.frag", kSwapFragment);
}

void Stage::WritePicture(const std::string& name, const std::string& arguments) const {
  zadaradud::testing::OutputOf("convert " + arguments + " 'PNG32:" + Path("materials/" + name) + ".png'");
}

void Stage::WriteMaterial(const std::string& name, const json& pass) const {
  Write("materials/" + name + ".json", json{{"passes", {pass}}}.dump());
}

void Stage::WriteModel(const std::string& name, const json& description) const {
  Write("description.json", description.dump());
  const json material = description["meshes"][0].value("material", "materials/white.json");
  Write("models/" + name + ".json", json{{"material", material}, {"puppet", "models/" + name + ".mdl"}}.dump());
  RunFixture("write_mdl.py '" + Path("models/" + name) + ".mdl' '" + Path("description.json") + "'");
}

void Stage::AddPuppet(const std::string& name, const json& members) {
  json object{{"name", name},
              {"image", "models/" + name + ".json"},
              {"size", "32 32"},
              {"animationlayers", {{{"animation", 1}}}}};
  object.update(members);
  Add(object);
}

void Stage::AddModel(const std::string& name, const json& members) {
  json object{{"name", name}, {"model", "models/" + name + ".mdl"}, {"animationlayers", {{{"animation", 1}}}}};
  object.update(members);
  Add(object);
}

void Stage::Add(json object) {
  object.emplace("id", document["objects"].size() + 1);
  object.emplace("origin", "64 48 0");
  document["objects"].push_back(object);
}

std::string Stage::Save() const {
  Write("scene.json", document.dump());
  Write("project.json", project.dump());
  return Path("project.json");
}

std::unique_ptr<wallpapers::Player> Stage::Play(unsigned samples) const {
  return std::make_unique<wallpapers::Player>(
      wallpapers::Show{.source = Save(), .width = kWidth, .height = kHeight, .samples = samples});
}

std::string Stage::Shows(const Expected& expected, unsigned samples) const {
  const auto player = Play(samples);
  const wallpapers::Picture picture = player->picture(1);
  return picture.width == 0 ? "no picture: " + player->problem() : Difference(picture, expected);
}

Scene& Stage::Load() {
  scene = wallpaper.Parse(document.dump());
  Advance(0);
  return *scene;
}

void Stage::Advance(double seconds, int frames) {
  for (int i = 0; i < frames; ++i) {
    scene->runTime += seconds;
    scene->runtime->Tick(seconds);
    scene->runtime->changes->ConsumeSceneGraphMutationFlag();
  }
}

std::string Stage::LayerName(const std::string& authored) const {
  return scene->runtime->nodes->ResolveLayerName(authored);
}

WPPuppetLayer Stage::Puppet(const std::string& layer) const {
  const WPPuppetLayer* const puppet = scene->runtime->puppets->FindPuppetLayer(LayerName(layer));
  return puppet ? *puppet : WPPuppetLayer();
}

WPPuppetLayer Stage::ReadPuppet(const std::string& name, WPPuppetLayer::CompositionKind kind) {
  WPMdl model;
  WPMdlParser::Parse("models/" + name + ".mdl", wallpaper.vfs, model);
  WPPuppetLayer puppet(model.puppet, kind);
  const WPPuppetLayer::AnimationLayer first{.animation = 1};
  puppet.prepared({&first, 1});
  return puppet;
}

std::string Difference(const wallpapers::Picture& picture, const Expected& expected) {
  if (picture.width != kWidth || picture.height != kHeight) return "no picture of the stage's size";
  int wrong = 0;
  std::string first;
  for (int row = 0; row < kHeight; ++row)
    for (int column = 0; column < kWidth; ++column) {
      const double x = column + 0.5, y = kHeight - row - 0.5;
      const std::optional<Colour> wanted = expected(x, y);
      const std::uint8_t* const pixel = picture.at(column, row);
      const Colour shown{pixel[0], pixel[1], pixel[2]};
      if (!wanted || std::ranges::equal(shown, *wanted, [](int a, int b) { return std::abs(a - b) <= 2; })) continue;
      if (wrong++ == 0) first = json{x, y}.dump() + " shows " + json(shown).dump() + " for " + json(*wanted).dump();
    }
  return wrong == 0 ? "" : std::to_string(wrong) + " pixels are wrong; " + first;
}

json Rectangles(const std::vector<std::array<double, 5>>& rectangles, const std::string& material) {
  json mesh{{"material", "materials/" + material + ".json"}};
  int count = 0;
  for (const auto& [left, bottom, right, top, bone] : rectangles) {
    for (const auto& [u, v] : {std::pair{0, 1}, {1, 1}, {1, 0}, {0, 0}}) {
      mesh["positions"].push_back({u ? right : left, v ? bottom : top, 0});
      mesh["coordinates"].push_back({u, v});
      mesh["bones"].push_back(static_cast<std::int64_t>(bone));
    }
    mesh["triangles"].push_back({4 * count, 4 * count + 1, 4 * count + 2});
    mesh["triangles"].push_back({4 * count, 4 * count + 2, 4 * count + 3});
    mesh["parts"].push_back({count, 6 * count, 6});
    ++count;
  }
  return mesh;
}

std::optional<bool> Inside(double x, double y, const std::array<double, 4>& rectangle, double margin) {
  const auto [left, bottom, right, top] = rectangle;
  const double depth = std::min({x - left, right - x, y - bottom, top - y});
  return std::abs(depth) < margin ? std::nullopt : std::optional(depth > 0);
}

std::string RunFixture(const std::string& scriptAndArguments) {
  return zadaradud::testing::OutputOf("cd '" ZORVANE_TESTS "/Fixtures' && python3 -B " + scriptAndArguments);
}

}  // namespace puppets
