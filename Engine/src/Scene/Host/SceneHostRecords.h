// What travels between the host's interface and the threads of a scene wallpaper. Plain values: a sender puts a copy
// into a shared object of its own, so that no storage is shared between threads.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace zadaradud {

// Which wallpaper to play, and how.
struct SceneZadaradudConfig {
  std::string source;      // path of the wallpaper's "project.json" or of its scene file
  std::string assetsPath;  // folder of the shared assets
  std::string cachePath;
  std::string propertyOverrideJson;  // the saved choices by property name; only with hasPropertyOverride
  std::uint32_t fps = 15;
  bool paused = false;
  float volume = 1.0f;
  bool muted = false;
  bool forceShaderRefresh = false;   // load the scene again even if nothing changed
  bool hasPropertyOverride = false;  // off: forget the saved choices
};

// Where scripts keep what they store.
struct SceneScriptStorageConfig {
  std::string directory;
  std::string screenKey;  // names what is stored per screen
  bool readOnly = false;
};

// The cover picture of what plays, four bytes per pixel. Without a size it clears the one that shows.
struct ArtworkPayload {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  std::vector<std::uint8_t> pixels;
};

struct SceneSurfaceHealth {
  static constexpr std::uint64_t kNeverPresented = ~std::uint64_t{0};

  std::uint64_t framesDrawn = 0;
  std::uint64_t framesPresented = 0;
  std::uint64_t framesFailed = 0;
  std::uint64_t msSinceLastPresent = kNeverPresented;
  std::uint32_t state = 0;  // 0 well, 1 or 2 as the render thread reports its failure
};

}  // namespace zadaradud
