// The road from a wallpaper's path to a scene that is ready to be drawn.
#pragma once

#include <memory>
#include <string>

#include "Fs/VFS.h"
#include "Project/RuntimeScalarValue.h"
#include "Project/SceneSourceResolver.h"
#include "Scene/Host/SceneHostRecords.h"
#include "Scene/Parse/WPSceneParser.h"
#include "Scene/SceneQuality.h"
#include "Scene/WeUserOptions.h"

namespace zadaradud {

namespace audio {
class SoundManager;
}
class Scene;

// All that a load depends on.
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

// A wallpaper whose files are open, with what the parser takes. Stays where it is: the request refers to it.
struct OpenedScene {
  OpenedScene() = default;
  OpenedScene(const OpenedScene&) = delete;
  OpenedScene& operator=(const OpenedScene&) = delete;

  std::unique_ptr<fs::VFS> files;
  std::string document;
  PropertyMap propertyDefaults, propertyValues;
  SceneParseRequest request;
};

// The steps between the two ends of a load: from the resolved paths of a source to a scene that can be parsed.
bool OpenScene(const SceneLoadSettings& settings, const SceneSourcePaths& paths, OpenedScene& scene,
               std::string& error);

}  // namespace zadaradud
