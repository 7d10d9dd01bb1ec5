#pragma once

#include "Utils/Linalg.h"

namespace zadaradud {

class Scene;
class SceneNode;

// Once a frame, before anything is lit: a lamp's light goes where the lamp is drawn. One that no drawn layer carries
// stays where it is.
void MoveLightsWithTheirLayers(Scene& scene);

// How far the pointer moves what the layer shows after it was lit, together with the composition that holds it. Lights
// meet it if they are moved back by as much.
Vector3d MovedOnceLit(const Scene& scene, const SceneNode& layer);

}  // namespace zadaradud
