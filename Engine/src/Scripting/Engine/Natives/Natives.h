// The functions by which the library reaches the scene. Each converts its arguments, asks one part of the runtime
// context, and converts the answer. Scripts never see them. For a layer that is not there, or an argument that makes no
// sense, they answer a neutral value; only those of model data throw.
#pragma once

#include <span>

#include "Scripting/Engine/ScriptValue.h"

namespace zadaradud {

class NativeCall;

struct Native {
  const char* name;
  JSValue (*run)(NativeCall& call);
};

std::span<const Native> AllNatives();  // the families below, one after the other

std::span<const Native> HostNatives();       // errors, time, storage, shortcuts, sound bands
std::span<const Native> SceneNatives();      // finding, making and destroying layers; camera and general settings
std::span<const Native> LayerNatives();      // place, looks, parents, cursor, texts, lights
std::span<const Native> EffectNatives();     // effects and their materials
std::span<const Native> PlaybackNatives();   // keyframes, sprite sheets, videos, sounds, particles
std::span<const Native> PuppetNatives();     // animation layers, bones, blend shapes
std::span<const Native> ModelDataNatives();  // models out of a script's own vertices

// What the library is started with, in a context that belongs to a ScriptEngineContext: an object of all natives, and a
// function that runs the waiting promise jobs.
ScriptValue NewNatives(JSContext* js);
ScriptValue NewJobRunner(JSContext* js);

}  // namespace zadaradud
