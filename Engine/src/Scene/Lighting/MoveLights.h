#pragma once

namespace zadaradud {

class Scene;

// Once a frame, before anything is lit: a lamp's light goes where the lamp is drawn. One that no drawn layer carries
// stays where it is.
void MoveLightsWithTheirLayers(Scene& scene);

}  // namespace zadaradud
