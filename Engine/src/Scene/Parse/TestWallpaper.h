// Scenes for tests: from a wallpaper's folder, or from a document that uses the files of one.
#pragma once

#include <memory>
#include <string>

#include "Audio/SoundManager.h"
#include "Fs/PhysicalFs.h"
#include "Fs/VFS.h"
#include "Scene/Parse/WPSceneParser.h"
#include "Scene/Scene.h"
#include "Utils/Testing.h"

namespace zadaradud::testing {

struct TestWallpaper {
  explicit TestWallpaper(const std::string& wallpaper) : folder(wallpaper) {
    vfs.Mount("/assets", fs::CreatePhysicalFs(ZORVANE_TESTS "/../Assets", false));
    vfs.Mount("/assets", fs::CreatePhysicalFs(folder, false));
    request.propertyValues = &properties;
  }

  std::shared_ptr<Scene> Parse(const std::string& document) {
    return WPSceneParser().Parse(request, document, vfs, sounds);
  }
  std::shared_ptr<Scene> Parse() { return Parse(ReadFile(folder + "/scene.json")); }

  std::string folder;
  fs::VFS vfs;
  PropertyMap properties;
  SceneParseRequest request;
  audio::SoundManager sounds{audio::SoundManager::OutputBackend::Null};
};

}  // namespace zadaradud::testing
