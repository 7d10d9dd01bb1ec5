#include "Scene/Parse/Particles/CommitParticleSystem.h"

#include <algorithm>
#include <utility>

#include "Runtime/Events/AudioResponse.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Particles/ParticleEntry.h"
#include "Scene/Parse/Particles/ParticleFileFlags.h"
#include "Scene/Parse/Particles/ReadControlpoints.h"
#include "Scene/Parse/Particles/ResolveParticleLinks.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Particle/Operators/LifeCurves.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using Config = ParticleSubSystem::Config;
using SpawnType = ParticleSubSystem::SpawnType;

SpawnType SpawnTypeOf(const std::string& type) {
  if (type == "eventfollow") return SpawnType::EventFollow;
  if (type == "eventspawn") return SpawnType::EventSpawn;
  return type == "eventdeath" ? SpawnType::EventDeath : SpawnType::Static;
}

ParticleParseContext MakeParticleParseContext(const ParticleCommit& commit, const wpscene::Particle& file) {
  ParticleParseContext context{
      .instanceOverride = commit.instanceOverride,
      .colorDefinition = WPParticleParser::analyzeColorSources(file.initializer, file.operator_),
      .applySpeed = !(file.flags & kParticlesKeepSpeed),
      .applySize = !(file.flags & kParticlesKeepSize),
      .applyColor = !(file.flags & kParticlesKeepColour),
      .applyLifetime = !(file.flags & kParticlesKeepLifetime),
      .applyCount = !(file.flags & kParticlesKeepCount),
      .orthographicSized = commit.context.orthographicSized,
      .legacyVersion = commit.context.legacyScene};
  if (const SceneRuntimeContext* const runtime = commit.context.scene->runtime.get()) {
    AudioResponse* const sound = runtime->audio.get();
    context.audioSource = [sound]() -> const audio::AudioSpectrumSnapshot& {
      return sound->CurrentAudioSpectrumSnapshot();
    };
    context.audioDemand = [sound] { sound->MarkSceneRequiresAudioResponse(); };
  }
  return context;
}

void ReadEmitters(ParticleCommit& commit, const wpscene::Particle& file, const ParticleParseContext& context,
                  Config& config) {
  for (const wpscene::Emitter& emitter : file.emitter) {
    const std::uint32_t mode = emitter.audioprocessingmode;
    if (mode > 3 && commit.reportedAudioModes.insert(mode).second)
      ZLOG_INFO("emitter audio processing mode %u is not supported and is ignored", mode);
    config.emitters.push_back(WPParticleParser::genParticleEmittOp(emitter, config.keepSpawnOrder, context));
  }
}

void NoteNeeds(const json& entry, Config& config) {
  const std::string name = ParticleEntryName(entry);
  config.storePrevious |= name == "controlpointattract" || name == "collisionquad";
  if (name != "remapvalue" && name != "remapinitialvalue") return;
  const ParticleRemap::Config remap = ParticleRemap::Read(entry);
  config.needsTimeOfDay |= remap.input == ParticleRemap::Quantity::TimeOfDay;
  config.writesControlpoints |= remap.output == ParticleRemap::Quantity::Controlpoint;
}

void ReadBehaviour(ParticleCommit& commit, const wpscene::Particle& file, Config& config) {
  const ParticleParseContext context = MakeParticleParseContext(commit, file);
  ReadEmitters(commit, file, context, config);
  for (const json& entry : file.initializer) {
    if (!entry.is_object()) continue;
    config.initializers.push_back(WPParticleParser::genParticleInitOp(entry, context));
    NoteNeeds(entry, config);
  }
  config.initializers.push_back(WPParticleParser::genOverrideInitOp(context));
  for (const json& entry : file.operator_) {
    if (!entry.is_object()) continue;
    particle_op::AppendOperator(config.operators, WPParticleParser::genParticleOperatorOp(entry, context));
    NoteNeeds(entry, config);
  }
  if (context.layerLinks->slots.empty()) return;
  commit.context.deferredWork.push_back(
      [&ctx = commit.context, dependencies = wpscene::Member(commit.objectJson, "dependencies"),
       links = context.layerLinks] { ResolveParticleLinks(ctx, dependencies, *links); });
}

void ReadChildRecord(const wpscene::ParticleChild& child, Config& config) {
  config.spawnType = SpawnTypeOf(child.type);
  config.maxInstanceCount = std::max(child.maxcount, 1);
  config.spawnProbability = particle_maths::Clamp01(child.probability);
  const bool fedByParent = child.flags & 1;
  if (!fedByParent) return;
  config.controlpoints.count = kControlpointCount;
  if (child.controlpointstartindex >= 0) config.controlpoints.parentPointFeed = child.controlpointstartindex;
}

Config ConfigOf(ParticleCommit& commit, const ParticleSystemBuild& build, const std::shared_ptr<SceneNode>& node) {
  const wpscene::Particle& file = *build.particle;
  Config config{.owner = node,
                .budget = commit.budget,
                .worldSpace = (file.flags & kParticlesInWorld) != 0,
                .maxCount = build.maxCount,
                .startTime = file.starttime,
                .rate = {commit.instanceOverride, &wpscene::ParticleInstanceoverride::rate},
                .controlpoints = {.points = ReadControlpoints(file),
                                  .count = ParticleControlpointCount(file),
                                  .instanceOverride = commit.instanceOverride},
                .trail = TrailOf(build)};
  config.keepSpawnOrder = std::ranges::any_of(
      build.renderers, [](const ParticleRendererBuild& r) { return r.layout.kind == ParticleRendererKind::Rope; });
  if (build.child) ReadChildRecord(*build.child, config);
  ReadBehaviour(commit, file, config);
  return config;
}

// The parent's scale is known only when the layers hang on one another.
void ScaleOriginLater(ParseContext& ctx, const std::shared_ptr<SceneNode>& parent,
                      const std::shared_ptr<SceneNode>& child) {
  ctx.deferredWork.push_back([parent, child] {
    const Matrix3d axes = linalg::Linear(parent->WorldTrans());
    Vector3f origin = child->Translate();
    for (int axis = 0; axis < 3; ++axis) particle_maths::Scale(origin[axis], linalg::Norm(axes.Column(axis)));
    child->SetTranslate(origin);
  });
}

void Complete(ParticleCommit& commit, ParticleSystemBuild& build, const std::shared_ptr<SceneNode>& node,
              ParticleSubSystem& system) {
  AttachParticleRenderers(commit, build, node, system);
  for (ParticleSystemBuild& child : build.children) {
    const wpscene::ParticleChild& record = *child.child;
    const auto vector = [](const std::array<float, 3>& v) { return Vector3f{v[0], v[1], v[2]}; };
    const auto childNode =
        std::make_shared<SceneNode>("", vector(record.origin), vector(record.scale), vector(record.angles));
    node->AppendChild(childNode);
    const bool inWorld = (build.particle->flags | record.particle.flags) & kParticlesInWorld;
    if (inWorld && SpawnTypeOf(record.type) == SpawnType::Static) ScaleOriginLater(commit.context, node, childNode);
    Complete(commit, child, childNode, system.AddChild(ConfigOf(commit, child, childNode)));
  }
  commit.context.prewarmQueue.push_back(&system);
}

}  // namespace

std::unique_ptr<ParticleSubSystem> CommitParticleSystem(ParticleCommit& commit, ParticleSystemBuild& build,
                                                        const std::shared_ptr<SceneNode>& node) {
  auto system = std::make_unique<ParticleSubSystem>(*commit.context.scene->particles, ConfigOf(commit, build, node));
  Complete(commit, build, node, *system);
  return system;
}

}  // namespace zadaradud
