// Programs that sample a video's two planes themselves, compiled in the background while a scene is drawn.
//
// One thread compiles for all wallpapers of the process. The renderer finds a finished variant in its program, under
// the program's mutex. All functions may be called on any thread.
#pragma once

#include <cstdint>
#include <string>

namespace zadaradud {

class Scene;

// Asks for what the scene's programs still lack. Called every frame; programs that find no room now are taken later.
// The folder holds the disk cache; without one nothing is cached.
void RequestSceneMetalVariants(const Scene& scene, bool wanted, const std::string& cacheFolder);

// Drops what waits, of every wallpaper: the others ask again with their next frame.
void CancelSceneMetalVariants();

// The same, and returns once the thread has ended. The next request starts another.
void ShutdownSceneMetalVariants();

// How many programs the thread has taken up.
std::uint64_t SceneMetalVariantCompileCount();

}  // namespace zadaradud
