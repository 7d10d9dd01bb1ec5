#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/Layers/LayerVideos.h"
#include "Scene/Parse/Materials/DrivenMaterialConstants.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Particles/CommitParticleSystem.h"
#include "Scene/Parse/Particles/ParticleEntry.h"
#include "Scene/Parse/Particles/ParticleFileFlags.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "Utils/Json.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using wpscene::ParticleRender;

double SecondsWithoutPause(const wpscene::Emitter& emitter) {
  if (emitter.duration > 0) return emitter.duration;
  const bool pauses = emitter.flags & wpscene::kPeriodic && emitter.maxperiodicdelay > 0;
  return pauses ? emitter.maxperiodicduration : HUGE_VAL;
}

RopeFlow FlowOf(const ParticleCommit& commit, const ParticleSystemBuild& build) {
  using Override = wpscene::ParticleInstanceoverride;
  const wpscene::Particle& file = *build.particle;
  RopeFlow flow{.lifetime = 1,
                .maxCount = build.maxCount,
                .rateFactor = {commit.instanceOverride, &Override::count, !(file.flags & kParticlesKeepCount)}};
  for (const wpscene::Emitter& emitter : file.emitter) {
    if (!(emitter.rate > 0)) continue;
    flow.rate += emitter.rate;
    flow.emitsFor = std::max<double>(flow.emitsFor, SecondsWithoutPause(emitter));
  }
  for (const json& entry : file.initializer) {
    if (ParticleEntryName(entry) != "lifetimerandom") continue;
    double least = 0, most = 1;
    GetJsonValue(entry, "min", least);
    GetJsonValue(entry, "max", most);
    flow.lifetime = std::max(least, most);
    flow.lifetimeFactor = {commit.instanceOverride, &Override::lifetime, !(file.flags & kParticlesKeepLifetime)};
  }
  return flow;
}

ParticleRenderScale ScaleOf(const ParticleCommit& commit, const ParticleSystemBuild& build,
                            const ParticleRender& render) {
  const wpscene::Particle& file = *build.particle;
  return {.sheet = {file.animationmode == "randomframe",
                    std::isfinite(file.sequencemultiplier) ? file.sequencemultiplier : 1},
          .flow = render.IsRope() ? FlowOf(commit, build) : RopeFlow(),
          .fadeAlpha = render.fadealpha,
          .fadeSize = render.fadesize,
          .worldSpace = (file.flags & kParticlesInWorld) != 0};
}

// The runtime keeps its listeners when the layer goes, so they hold the renderer weakly.
void BindRopeUv(const ParticleCommit& commit, const ParticleRender& render, std::uint32_t trailSamples,
                const std::shared_ptr<ParticleRenderer>& renderer) {
  const auto values = std::make_shared<std::array<float, 3>>(
      std::array<float, 3>{render.uvscale, float(render.uvscrolling), float(render.uvsmoothing)});
  const auto apply = [values, trailSamples, weak = std::weak_ptr(renderer)] {
    const auto [scale, scrolling, smoothing] = *values;
    if (const auto renderer = weak.lock())
      renderer->SetRopeUv({scale, scrolling != 0, smoothing != 0 && scrolling == 0}, trailSamples);
  };
  apply();

  SceneRuntimeContext* const runtime = commit.context.scene->runtime.get();
  const json* const settings[] = {&render.uvscaleSetting, &render.uvscrollingSetting, &render.uvsmoothingSetting};
  for (std::size_t i = 0; runtime && i < values->size(); ++i) {
    if (!wpscene::SettingIsDriven(*settings[i])) continue;
    const auto follow = [values, i, apply](const DynamicValue& value) {
      (*values)[i] = value.getFloat();
      apply();
    };
    runtime->values->RegisterDynamicValueListener(ResolveFloatSetting(*runtime, *settings[i], commit.layerName), follow,
                                                  true);
  }
}

// `owner` is null for the first renderer.
void RegisterDraw(const ParticleCommit& commit, const ParticleRendererBuild& build, SceneNode& node, SceneNode* owner) {
  ParseContext& ctx = commit.context;
  const std::shared_ptr<SceneMaterial> material = node.mesh->FirstMaterial();
  RegisterDrivenMaterialConstants(ctx, material, build.material, build.loaded.info, commit.layerName);
  RegisterLayerVideos(ctx, commit.layerName, material->textures);
  if (!ctx.shaderValueUpdater) return;
  WPShaderValueData data;
  data.parallaxDepth = commit.parallaxDepth;
  data.ownerNode = owner;
  data.textureBindings.assign(build.loaded.targetBindings.begin(), build.loaded.targetBindings.end());
  data.orientationMode = static_cast<std::uint8_t>(build.render->orientation | (build.render->flags & 1) << 2);
  ctx.shaderValueUpdater->SetNodeData(&node, data);
}

}  // namespace

ParticleTrailConfig TrailOf(const ParticleSystemBuild& build) {
  for (const ParticleRendererBuild& renderer : build.renderers) {
    const ParticleRender& render = *renderer.render;
    if (renderer.layout.kind == ParticleRendererKind::RopeTrail)
      return {static_cast<std::uint32_t>(render.segments), double(render.length) / render.segments};
  }
  return {};
}

void AttachParticleRenderers(const ParticleCommit& commit, ParticleSystemBuild& build,
                             const std::shared_ptr<SceneNode>& node, ParticleSubSystem& system) {
  const wpscene::Particle& file = *build.particle;
  const std::uint32_t trailSamples = TrailOf(build).sampleCount;
  for (ParticleRendererBuild& each : build.renderers) {
    const bool mirror = &each != &build.renderers.front();
    const std::shared_ptr<SceneNode> drawn = mirror ? std::make_shared<SceneNode>() : node;
    if (mirror) node->AppendChild(drawn);
    if (file.flags & kParticlesInPerspective && commit.context.orthographic) drawn->SetCamera("global_perspective");

    ParticleMesh mesh(each.layout, each.mostQuads, commit.budget);
    mesh.Mesh()->AddMaterial(std::move(each.sceneMaterial));
    drawn->AddMesh(mesh.Mesh());
    const auto renderer =
        std::make_shared<ParticleRenderer>(std::move(mesh), drawn, ScaleOf(commit, build, *each.render));
    if (each.layout.IsRope()) BindRopeUv(commit, *each.render, trailSamples, renderer);
    RegisterDraw(commit, each, *drawn, mirror ? node.get() : nullptr);
    system.AddRenderer(renderer);
  }
}

}  // namespace zadaradud
