// Passes that light the scene: shadow maps before everything else, volumetric light after the layers.
#pragma once

namespace zadaradud {

class DrawEmitter;
class GraphRecorder;
class Scene;
class SceneTree;

// Every caster into every tile of the shadow atlas.
void AddShadowPasses(const Scene& scene, const SceneTree& tree, GraphRecorder& recorder);

// The glow of each light into a buffer of its own, and the steps that bring it into the picture. They run after
// everything recorded so far, one after another.
void AddVolumetricPasses(const Scene& scene, GraphRecorder& recorder, DrawEmitter& emitter);

}  // namespace zadaradud
