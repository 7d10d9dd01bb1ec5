// Two choices of the host that hold for every scene of the process. Any thread may set and read them.
#pragma once

#include <cstdint>

namespace zadaradud {

// How large scenes are drawn: at their own size, or at that of the screen.
enum class SceneResolution : std::uint8_t { Source = 0, Screen = 1 };

void SetSceneResolution(SceneResolution resolution);
SceneResolution CurrentSceneResolution();  // copied into every scene that is built

// Whether a scene in which nothing moves stops drawing. Off until set.
void SetSceneOnDemandEnabled(bool on);
bool SceneOnDemandEnabled();

}  // namespace zadaradud
