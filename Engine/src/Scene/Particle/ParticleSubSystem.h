#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "Scene/Particle/ParticleBudget.h"
#include "Scene/Particle/ParticleInstance.h"
#include "Scene/Particle/Space/ControlpointSet.h"
#include "Scene/Particle/Vertices/ParticleRenderer.h"

namespace zadaradud {

class ParticleSystem;

// At low frame rates forces are gentler, and operators run twice with half the step.
double ParticleForceStepScale(std::uint32_t frameRate);
bool ParticleRunsHalfSteps(std::uint32_t frameRate);

// One particle file at work: its instances, the space they live in, its renderers, and its children. Built and
// prewarmed by the thread that builds the scene, stepped by the render thread.
//
// ParticleSubSystem.cpp has what scripts ask of it, ParticleStep.cpp what happens in a frame.
class ParticleSubSystem {
 public:
  // What starts an instance. Static: nothing, there is one for good. The others: a particle of the parent, which
  // EventFollow and EventSpawn follow from its birth and emit for until it dies, and at whose death EventDeath starts.
  enum class SpawnType : std::uint32_t { Static = 0, EventFollow = 1, EventSpawn = 2, EventDeath = 3 };

  struct Config {
    std::weak_ptr<SceneNode> owner;
    std::shared_ptr<ParticleBudget> budget;  // the whole object's
    bool worldSpace = false;
    std::uint32_t maxCount = 0;  // particles of one instance
    double startTime = 0;        // seconds that an instance has behind it when it is first seen
    OverrideFactor rate;         // the speed of time

    SpawnType spawnType = SpawnType::Static;
    std::uint32_t maxInstanceCount = 1;
    double spawnProbability = 1;

    ControlpointSet::Setup controlpoints;
    std::vector<ParticleEmittOp> emitters;
    std::vector<ParticleInitOp> initializers;
    std::vector<ParticleOperatorOp> operators;
    ParticleTrailConfig trail;
    bool keepSpawnOrder = false;       // the emitters move particles to other slots
    bool storePrevious = false;        // an operator reads where a particle came from
    bool needsTimeOfDay = false;       // a remap reads it
    bool writesControlpoints = false;  // a remap does, also from dead particles
  };

  ParticleSubSystem(ParticleSystem& system, Config config, ParticleSubSystem* parent = nullptr);
  ParticleSubSystem(const ParticleSubSystem&) = delete;
  ParticleSubSystem& operator=(const ParticleSubSystem&) = delete;

  ParticleSubSystem& AddChild(Config config);
  // Shared, so that who changes one later can hold it weakly.
  void AddRenderer(std::shared_ptr<ParticleRenderer> renderer) { renderers_.push_back(std::move(renderer)); }

  // Runs a static sub-system and its event children through its start time, as far as the budget goes.
  void Prewarm();
  // One frame of the whole tree, meshes included. True while particles live or emitters have some to come.
  bool Emitt(bool forcePause = false);
  bool Seen() const;
  // The meshes that changed, or came into sight, since.
  void RebuildMesh();

  // Paused, particles live on and none are born. Stopped, they are gone.
  void Play();
  void Pause();
  void Stop();
  bool IsPlaying() const { return !Paused() && HasRawActivity(); }
  // So many from each emitter, at once; 0 means one.
  void EmitParticles(std::int32_t count);
  // After a script wrote to the override: emitters that have an amount go on.
  void ApplyInstanceOverride();

  ParticleInstances Instances() const { return instances_; }
  const std::vector<std::unique_ptr<ParticleSubSystem>>& Children() const { return children_; }
  const ParticleControlpoints& Controlpoints() const { return controlpoints_.points; }
  double Time() const { return time_; }

 private:
  struct Step {
    double dt = 0, time = 0;
    bool paused = false;
    TrailSamplesDue trailSamples;
    bool prewarming = false;  // it costs from the budget
  };

  bool IsStatic() const { return config_.spawnType == SpawnType::Static; }
  bool Paused() const { return paused_ || (parent_ && parent_->Paused()); }
  bool HasRawActivity() const;
  void ClearPauseTree();
  void RestartTree();
  void StopTree();
  void InvalidateMeshes();

  std::size_t CopiesPerInstance() const { return config_.emitters.size() + config_.initializers.size(); }
  ParticleInstance* AddInstance();  // null when the budget has none
  void EnsureStaticInstance();
  void BindInstance(ParticleInstance& instance);
  ParticleInstance* QueryNewInstance();

  void Advance(double dt, bool paused, bool prewarming);
  float TrailPeriodFraction() const;
  void GenerateMeshes();
  ControlpointFrame BeginStep();
  void KeepWorldPositions(const ControlpointFrame& frame);
  void PlaceControlpoints(const ControlpointFrame& frame, ParticleInstance* instance, const Vector3d& shift);

  void AdvanceInstance(ParticleInstance& instance, const Step& step, const ControlpointFrame& frame);
  void FollowParent(ParticleInstance& instance, const ControlpointFrame& frame) const;
  ParticleSurroundings SurroundingsOf(const ParticleInstance& instance, const Step& step,
                                      const ControlpointFrame& frame);
  void RunEmitters(ParticleInstance& instance, const ParticleSurroundings& around, bool enabled, std::uint32_t burst);
  void Age(ParticleInstance& instance, const Step& step);
  void RunOperators(ParticleInstance& instance, const ParticleSurroundings& around, const ControlpointFrame& frame);
  void StartChildren(ParticleInstance& instance, std::size_t slot, bool atDeath, bool paused);
  Vector3f TrailPosition(const ParticleInstance& instance, std::size_t slot) const;
  void RestartTrails(ParticleInstance& instance);

  double PrewarmStep() const;
  void PrewarmInstance(ParticleInstance& instance, bool paused);
  // On itself, then on its event children and theirs.
  template <class Work>
  void WithEventChildren(Work work);

  ParticleSystem& system_;
  ParticleSubSystem* const parent_;
  const Config config_;
  const ParticleSpace space_;
  ControlpointSet controlpoints_;
  std::vector<std::shared_ptr<ParticleRenderer>> renderers_;
  std::vector<std::unique_ptr<ParticleInstance>> instances_;
  std::vector<std::unique_ptr<ParticleSubSystem>> children_;

  double time_ = 0;
  std::uint32_t stepCount_ = 0;
  double sinceTrailSample_ = 0;  // seconds
  bool paused_ = false, stopped_ = false;
  std::optional<Vector3d> lastOwnerPosition_;
  std::uint32_t instanceSerials_ = 0;
  std::size_t firstReusable_ = 0;  // no instance before it can be used again
};

}  // namespace zadaradud
