// The road from a wallpaper's path to a scene that is ready to be drawn.
#pragma once

#include <memory>
#include <string>

#include "Scene/Host/SceneHostRecords.h"
#include "Scene/SceneQuality.h"
#include "Scene/WeUserOptions.h"

namespace zadaradud {

namespace audio {
class SoundManager;
}
class Scene;

// All that a load depends on. Kept by the main handler, and copied nowhere.
struct SceneLoadSettings {
  std::string source;
  std::string assetsPath;
  std::string cachePath;
  std::string savedChoices;  // a JSON object of property names and values; empty for none
  SceneQuality quality;
  SceneScriptStorageConfig storage;
  WeUserOptions userOptions;
};

// Finds, reads and parses the wallpaper, on the calling thread. Null when there is no scene, with the rest of the
// sentence "scene not loaded, ..." in `error`. Whatever goes wrong within a wallpaper ends here.
std::shared_ptr<Scene> LoadScene(const SceneLoadSettings& settings, audio::SoundManager& sounds, std::string& error);

// The project file that holds the properties of a source: the source itself, or the one in its folder. Empty for none.
std::string ProjectFileOf(const std::string& source);

}  // namespace zadaradud
