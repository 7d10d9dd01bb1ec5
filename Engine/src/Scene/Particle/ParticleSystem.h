#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace zadaradud {

namespace wpscene {
struct ParticleInstanceoverride;
}
class ParticleSubSystem;
class Scene;

// What scripts wrote to a layer's override since the last step.
struct ParticleInstanceUpdate {
  std::array<std::array<float, 3>, 24> values{};
  std::uint32_t setMask = 0;  // which of them
  bool queued = false;
  std::function<void(ParticleInstanceUpdate&)> apply;  // set by who writes first
};

// The particles of one scene, by layer. Filled by the thread that builds the scene, then the render thread's alone.
// Names that are not registered are no error.
class ParticleSystem {
 public:
  explicit ParticleSystem(Scene& scene);
  ~ParticleSystem();

  // A layer of the same name plays on without it.
  void RegisterLayer(std::string name, std::unique_ptr<ParticleSubSystem> subSystem,
                     std::shared_ptr<wpscene::ParticleInstanceoverride> instanceOverride);
  void RemoveLayer(std::string_view name);

  ParticleSubSystem* ForLayer(std::string_view name) const;
  std::shared_ptr<wpscene::ParticleInstanceoverride> InstanceForLayer(std::string_view name) const;
  ParticleInstanceUpdate* PendingInstanceForLayer(std::string_view name, bool create);
  void QueueInstanceUpdate(std::string_view name);  // for the next Emitt

  // Once in a frame, before the scripts: moves everything on by the scene's last step.
  void Emitt();
  // After the scripts, before drawing.
  void RebuildVisibleMeshes();

  // Something was changed that only the next Emitt can judge.
  void MarkChanged() { emittedSinceChange_ = false; }
  bool Active() const;  // frames must go on; not for layers that nobody sees

  Scene& scene;

 private:
  struct Layer;

  Layer* Find(std::string_view name) const;

  std::vector<std::unique_ptr<Layer>> layers_;  // in the order of registration
  std::map<std::string, Layer*, std::less<>> byName_;
  bool emittedSinceChange_ = false;
};

}  // namespace zadaradud
