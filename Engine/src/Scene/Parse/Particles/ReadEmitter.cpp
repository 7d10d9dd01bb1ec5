#include <cmath>
#include <numbers>
#include <utility>

#include "Scene/Parse/Particles/ParticleEntry.h"
#include "Scene/Parse/wpscene/Emitter.h"
#include "Scene/Particle/Emitters/EmitterKinds.h"
#include "Scene/Particle/Pictures/ParticleLayerImageSource.h"

namespace zadaradud {
namespace {

using particle_maths::Wide;
using enum wpscene::EmitterFlag;

EmitterTiming TimingOf(const wpscene::Emitter& emitter, const ParticleParseContext& context) {
  return {.rate = emitter.rate,
          .instantaneous = emitter.instantaneous,
          .onePerStep = (emitter.flags & kOnePerStep) != 0,
          .rateScale = {context.instanceOverride, &wpscene::ParticleInstanceoverride::count, context.applyCount},
          .audioResponse = {.mode = emitter.audioprocessingmode,
                            .bandStart = emitter.audioprocessingfrequencystart,
                            .bandEnd = emitter.audioprocessingfrequencyend,
                            .bounds = emitter.audioprocessingbounds,
                            .exponent = emitter.audioprocessingexponent,
                            .source = context.audioSource},
          .delay = emitter.delay,
          .duration = emitter.duration,
          .periodic = (emitter.flags & kPeriodic) != 0,
          .periodicDuration = {emitter.minperiodicduration, emitter.maxperiodicduration},
          .periodicDelay = {emitter.minperiodicdelay, emitter.maxperiodicdelay},
          .maxToEmitPerPeriod = emitter.maxtoemitperperiod};
}

void EmitFromLayer(const wpscene::Emitter& emitter, ParticleLayerLinks& links, EmitterConfig& config) {
  const auto link = std::make_shared<ParticleImageLink>();
  links.slots.push_back({.image = link});
  LayerImageEmitter generator{.link = link, .takesColour = (emitter.flags & kTakesColour) != 0};
  if (emitter.flags & kTakesLayerSpeed) generator.layerSpeed = {emitter.speedmin, emitter.speedmax};
  if (emitter.flags & kRandomOffset) generator.offset = {Wide(emitter.offsetmin), Wide(emitter.offsetmax)};
  config.endless = true;
  config.aroundControlpoint = false;
  config.generator = std::move(generator);
  config.prepare = [link, resamples = (emitter.flags & kResamples) != 0](const ParticleSpawnContext& context) {
    if (link->source) link->source->Prepare(context.sceneTime, resamples);
  };
}

}  // namespace

ParticleEmittOp WPParticleParser::genParticleEmittOp(const wpscene::Emitter& emitter, bool keepSpawnOrder,
                                                     const ParticleParseContext& context) {
  EmitterConfig config{TimingOf(emitter, context), ControlpointIndex(emitter.controlpoint), keepSpawnOrder};
  if (config.timing.audioResponse.Listens() && context.audioDemand) context.audioDemand();
  const EmitterPlace place{
      config.controlpoint, Wide(emitter.origin), Wide(emitter.directions), {emitter.speedmin, emitter.speedmax}};
  if (emitter.name == "boxrandom") {
    config.generator = BoxEmitter{place, {Wide(emitter.distancemin), Wide(emitter.distancemax)}};
  } else if (emitter.name == "sphererandom") {
    config.generator = SphereEmitter{place,
                                     {emitter.distancemin[0], emitter.distancemax[0]},
                                     -std::cos(std::numbers::pi * emitter.cone),
                                     emitter.sign};
  } else if (emitter.name == "layerimage") {
    EmitFromLayer(emitter, *context.layerLinks, config);
  } else {
    LogInertOnce("emitter", emitter.name);
    config.endless = true;
  }
  return ParticleEmittOp(std::move(config));
}

}  // namespace zadaradud
