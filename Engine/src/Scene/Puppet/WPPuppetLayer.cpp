// A layer's frames, and what acts on them from outside: the world, and forces.
#include "Scene/Puppet/WPPuppetLayer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Scene/Puppet/LayerSample.h"
#include "Scene/Puppet/PuppetLayerState.h"

namespace zadaradud {
namespace {

void PrepareMorphs(const WPPuppet& puppet, PuppetLayerState& state) {
  const bool image = state.kind == WPPuppetLayer::CompositionKind::Image;
  if (!image && puppet.bones.empty()) return;
  for (const PuppetMorphMeshInfo& info : puppet.morphs) {
    state.morphs.meshes.emplace_back(info, image);
    if (image) return;
  }
}

// A bone's lag is measured from where it was in the world a frame ago, so that the first frame makes no step.
void BeginPhysicsFrame(PuppetLayerState& state, double time) {
  constexpr double kLongestStep = 0.25;
  PuppetLayerState::Physics& physics = state.physics;
  physics.stepNow = false;
  if (!std::isfinite(time) || (physics.active && time == physics.time)) return;
  if (physics.active) {
    for (std::size_t i = 0; i < state.modelBones.size(); ++i)
      physics.previousWorldBones[i] = physics.stepWorld * Widened(state.modelBones[i]);
    physics.dt = std::clamp(time - physics.time, 0.0, kLongestStep);
    physics.stepNow = physics.enabled = true;
  }
  physics.active = true;
  physics.stepWorld = state.layerWorld;
  physics.time = time;
}

bool IsFinite(const WPPuppetLayer::Layer& layer) {
  return std::isfinite(layer.rate) && std::isfinite(layer.blend) && std::isfinite(layer.weight);
}

BonePhysicsState* SimulationOf(const WPPuppet* puppet, PuppetLayerState* state, std::int32_t bone) {
  if (!state || static_cast<std::size_t>(bone) >= state->physics.states.size()) return nullptr;
  return puppet->bones[bone].simulation.Simulated() ? &state->physics.states[bone] : nullptr;
}

}  // namespace

WPPuppetLayer::WPPuppetLayer(std::shared_ptr<const WPPuppet> puppet, CompositionKind kind)
    : puppet_(std::move(puppet)) {
  if (!puppet_) return;
  state_ = std::make_shared<State>();
  State& state = *state_;
  state.kind = kind;
  const std::size_t bones = puppet_->bones.size();
  state.skinning = state.modelBones = state.localBones = std::vector(bones, Matrix4f::Identity());
  PrepareMorphs(*puppet_, state);
  if (kind == CompositionKind::Image && puppet_->ikPlan) state.ik.emplace(puppet_->ikPlan);
  if (!puppet_->simulated) return;
  state.physics.states.resize(bones);
  state.physics.corrections = state.physics.previousWorldBones = std::vector(bones, Matrix4d::Identity());
}

void WPPuppetLayer::prepared(std::span<const AnimationLayer> layers) {
  if (!state_) return;
  state_->layers.clear();
  state_->finishedSerials.clear();
  state_->nextSerial = 0;
  for (const AnimationLayer& layer : layers) state_->layers.push_back(makeLayer(layer));
  if (state_->ik) std::ranges::copy(state_->ik->plan->restTransforms, state_->modelBones.begin());
  updateWeights();
  invalidatePose();
}

std::span<const Matrix4f> WPPuppetLayer::genFrame(double time) {
  if (!state_) return {};
  State& state = *state_;
  if (time != state.lastTime) {
    state.scriptWrites.clear();
    for (PuppetMorphState::Mesh& mesh : state.morphs.meshes) mesh.overrides.clear();
  } else if (state.poseValid) {
    return state.skinning;
  }

  if (puppet_->simulated) BeginPhysicsFrame(state, time);
  if (state.ik) BeginPuppetIkFrame(*state.ik, time, state.layerWorld);
  updateInterpolation(time);
  puppet_->evaluatePose(state);

  for (const State::ScriptWrite& write : state.scriptWrites) applyBoneWrite(write.local, write.bone, write.transform);
  for (PuppetMorphState::Mesh& mesh : state.morphs.meshes)
    for (const auto& [shape, weight] : mesh.overrides) mesh.SetWeight(shape, weight);
  state.lastTime = time;
  state.poseValid = std::isfinite(time) && std::ranges::all_of(state.layers, IsFinite);
  return state.skinning;
}

std::span<const Matrix4f> WPPuppetLayer::lastFrame() const {
  return state_ && state_->clock ? state_->skinning : std::span<const Matrix4f>();
}

void WPPuppetLayer::invalidatePose() {
  if (state_) state_->poseValid = false;
}

std::span<const float> WPPuppetLayer::boneAlpha() const {
  return state_ ? state_->boneAlpha : std::span<const float>();
}

// Unlike the pose, the channels are an average of the layers.
void WPPuppetLayer::textureChannelWeights(double time, std::span<float> weights) {
  std::ranges::fill(weights, 0.0f);
  if (!state_) return;
  genFrame(time);
  double sum = 0;
  for (const Layer& layer : state_->layers) sum += std::max(layer.weight, 0.0);
  if (!std::isfinite(sum)) return;
  for (const Layer& layer : state_->layers) {
    if (!(layer.weight > 0)) continue;
    const auto& channels = layer.played->textureChannels;
    for (std::size_t i = 0; i < std::min(channels.size(), weights.size()); ++i) {
      const std::int64_t last = std::ssize(channels[i]) - 1;
      if (last < 0) continue;
      const FramePair frames{std::min(layer.frame0, last), std::min(layer.frame1, last), layer.fraction};
      weights[i] += static_cast<float>(layer.weight / sum * frames.Sample(channels[i]).value_or(0));
    }
  }
}

bool WPPuppetLayer::simulates() const { return state_ && (puppet_->simulated || usesSceneForces()); }
bool WPPuppetLayer::usesSceneForces() const { return state_ && state_->ik && state_->ik->plan->usesSceneForces; }

void WPPuppetLayer::setLayerWorld(const Matrix4d& world) {
  if (simulates() && AllFinite(world)) state_->layerWorld = world;
}

void WPPuppetLayer::setSceneForces(std::shared_ptr<const SceneForceState> forces) {
  if (usesSceneForces()) state_->ik->sceneForces = std::move(forces);
}

bool WPPuppetLayer::applyBoneImpulse(std::int32_t bone, const Vector3d& linear, const Vector3d& angular) {
  BonePhysicsState* const simulation = SimulationOf(puppet_.get(), state_.get(), bone);
  if (!simulation || !AllFinite(linear) || !AllFinite(angular)) return false;
  ApplyBonePhysicsImpulse(*simulation, linear, angular);
  return true;
}

bool WPPuppetLayer::resetBoneSimulation(std::int32_t bone) {
  BonePhysicsState* const simulation = SimulationOf(puppet_.get(), state_.get(), bone);
  if (simulation) *simulation = {};
  return simulation != nullptr;
}

void WPPuppetLayer::setRootMotion(bool on) {
  if (state_) state_->rootMotion = on;
}

bool WPPuppetLayer::rootMotion() const { return state_ && state_->rootMotion; }

void WPPuppetLayer::takeRootMotion(std::vector<RootMotionStep>& steps) {
  steps.clear();
  if (state_) steps.swap(state_->rootMotionSteps);
}

}  // namespace zadaradud
