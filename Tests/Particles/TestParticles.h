// Wallpapers of particles, written into a folder and then stepped by hand or played.
#pragma once

#include <memory>
#include <nlohmann/json.hpp>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "Runtime/Layers/ParticleLayers.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/TestWallpaper.h"
#include "Scene/Particle/ParticleSubSystem.h"
#include "Scene/Particle/ParticleSystem.h"

namespace zadaradud::testing {

using nlohmann::json;

// `base` with the members of `changes`, which are given without the braces around them.
inline json With(json base, const std::string& changes) {
  base.update(json::parse("{" + changes + "}"));
  return base;
}

// One particle at the origin, at once and for a long time, unless told otherwise.
inline const json kOneParticle = json::parse(R"({
  "material": "materials/plain.json", "maxcount": 100, "renderer": [],
  "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 1, "distancemax": 0}],
  "initializer": [{"name": "lifetimerandom", "min": 1e6, "max": 1e6}]})");

// A canvas of 320 x 180, black.
class ParticleWallpaper {
 public:
  ParticleWallpaper() { Material("plain", R"("textures": ["util/white"])"); }

  void Material(const std::string& name, const std::string& changes) const {
    const json pass = With({{"shader", "genericparticle"}, {"blending", "translucent"}}, changes);
    folder.Write("materials/" + name + ".json", json{{"passes", {pass}}}.dump());
  }
  void File(const std::string& name, const std::string& changes) const {
    folder.Write(name + ".json", With(kOneParticle, changes).dump());
  }
  // Layers are called "1", "2" and so on.
  void Object(const std::string& members) {
    const std::size_t id = document["objects"].size() + 1;
    document["objects"].push_back(With({{"id", id}, {"name", std::to_string(id)}}, members));
  }
  void Layer(const std::string& file, const std::string& object = "") {
    const std::string name = "layer" + std::to_string(document["objects"].size() + 1);
    File(name, file);
    Object(R"("particle": ")" + name + ".json\"" + (object.empty() ? "" : ", " + object));
  }

  // The path of its project file.
  std::string Save() const {
    folder.Write("scene.json", document.dump());
    return folder.Write(
        "project.json",
        json{{"type", "scene"}, {"file", "scene.json"}, {"general", {{"properties", properties}}}}.dump());
  }

  TemporaryFolder folder;
  json document = json::parse(R"({"version": 5, "objects": [],
    "camera": {"eye": "0 0 0", "center": "0 0 -1", "up": "0 1 0"}, "general": {
    "orthogonalprojection": {"width": 320, "height": 180}, "clearcolor": "0 0 0", "camerafade": false,
    "bloom": false}})");
  json properties = json::object();
};

// Does with the particles what the render thread does in a frame.
class Simulation : public ParticleWallpaper {
 public:
  Simulation() = default;
  explicit Simulation(const std::string& file, const std::string& object = "") {
    Layer(file, object);
    Load();
  }

  void Load(PropertyMap values = {}) {
    wallpaper_.emplace(folder.path());
    wallpaper_->properties = std::move(values);
    scene = wallpaper_->Parse(document.dump());
    if (!scene) throw std::runtime_error("the scene could not be read");
    scene->requiredFps = 60;
  }
  void Frames(int count, double dt) {
    for (int i = 0; i < count; ++i) {
      scene->frameTime = dt;
      scene->particles->Emitt();
      scene->runtime->Tick(dt);
      scene->particles->RebuildVisibleMeshes();
      scene->runTime += dt;
    }
  }
  void Frame(double dt) { Frames(1, dt); }

  ParticleSubSystem& System(const std::string& layer = "1") const {
    ParticleSubSystem* const system = scene->particles->ForLayer(layer);
    if (!system) throw std::runtime_error("no particles in layer " + layer);
    return *system;
  }
  std::vector<Particle>& Slots() const { return System().Instances()[0]->particles; }
  ParticleLayers& Script() const { return *scene->runtime->particles; }
  void Set(const char* field, std::vector<double> values) const {
    if (!Script().SetParticleInstanceValue("1", field, values)) throw std::runtime_error(field);
  }
  void Choose(const char* property, RuntimeScalarValue value) const {
    scene->runtime->properties->ApplyProjectPropertyOverride({{property, std::move(value)}});
  }

 private:
  std::optional<TestWallpaper> wallpaper_;

 public:
  std::shared_ptr<Scene> scene;
};

// Of all instances, with their origins added unless they live in the world.
inline std::vector<Particle> Living(const ParticleSubSystem& system, bool inWorld = false) {
  std::vector<Particle> living;
  for (const auto& instance : system.Instances())
    for (Particle particle : instance->particles) {
      if (!inWorld) particle.position += instance->origin;
      if (particle.Alive()) living.push_back(particle);
    }
  return living;
}

}  // namespace zadaradud::testing
