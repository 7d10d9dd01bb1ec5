#pragma once

namespace zadaradud {

class Scene;

// Installs the programs that this thread's materials were loaded with since the last flush into their shaders. The last
// step of every build, on the thread that built, before its ParseSession or its scope ends: what still waits then is
// dropped. A scene that the renderer refuses as a whole gets no programs.
void FlushPendingMetalTranslations(Scene& scene);

}  // namespace zadaradud
