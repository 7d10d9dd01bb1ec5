// Turns the text of a wallpaper's scene document into a scene, on the calling thread.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "Project/RuntimeScalarValue.h"
#include "Scene/SceneQuality.h"
#include "Scene/WeUserOptions.h"

namespace zadaradud {

namespace audio {
class SoundManager;
}
namespace fs {
class VFS;
}
class Scene;

struct SceneParseRequest {
  std::string sceneId;                            // the wallpaper's folder name
  std::string sourcePath;                         // the project file, as configured
  const PropertyMap* propertyValues = nullptr;    // in force; null builds a scene without a runtime context
  const PropertyMap* propertyDefaults = nullptr;  // as the project declares them
  std::uint16_t packageVersion = 0;               // 0 without a package
  SceneQuality quality;
  std::string storageDirectory;  // where scripts keep what they store
  std::string storageScreenId;
  bool storageReadOnly = false;
  WeUserOptions userOptions;
  std::function<std::uint32_t(std::uint32_t)> sampleCountChooser;  // from samples wanted to samples had; may be empty
};

class WPSceneParser {
 public:
  virtual ~WPSceneParser() = default;

  // Null when the document can't be used at all; an object that can't be built is logged and left out.
  virtual std::shared_ptr<Scene> Parse(const SceneParseRequest& request, const std::string& text, fs::VFS& vfs,
                                       audio::SoundManager& sounds);
  std::shared_ptr<Scene> Parse(std::string_view sceneId, const std::string& text, fs::VFS& vfs,
                               audio::SoundManager& sounds);
};

}  // namespace zadaradud
