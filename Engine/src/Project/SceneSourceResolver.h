// The first steps of loading a scene: from the source that the host names to the files and properties of a wallpaper.
//
//   ResolveSceneSourcePaths -> MountSceneFileSpace -> read "/assets/" + sceneEntry -> ReadSceneProperties -> parse
//
// On failure each returns false with a sentence for the user in `error`.
#pragma once

#include <cstdint>
#include <string>

#include "Fs/VFS.h"
#include "Project/ProjectManifest.h"
#include "Project/RuntimeScalarValue.h"

namespace zadaradud {

struct SceneSourcePaths {
  std::string packagePath;  // the archive that would hold the scene; often there is none
  std::string sceneEntry;   // the scene document, below "/assets/"
  std::string folder;
  std::string folderName;  // identifies the scene
};

struct SceneSourceResolution {
  enum class Status : std::int32_t { Resolved = 0, NotAScene = 1 };

  Status status = Status::Resolved;
  ProjectManifest manifest;
  SceneSourcePaths paths;  // empty when the project is not a scene
};

// The source is a wallpaper's "project.json", or any other file of it that is named like the scene.
bool ResolveSceneSourcePaths(const std::string& source, SceneSourceResolution* out, std::string* error = nullptr);
// The same for callers that can use nothing but a scene.
bool ResolveSceneSourcePaths(const std::string& source, SceneSourcePaths* out, std::string* error = nullptr);

// Mounts the wallpaper's folder, and over it its package if there is a valid one, at "/assets".
bool MountSceneSource(fs::VFS& vfs, const SceneSourcePaths& paths, std::string* error = nullptr);

// Mounts all that a scene reads: the shared assets, over them the wallpaper, and the cache folder at "/cache". A cache
// folder that can't be used, or an empty one, is left out.
bool MountSceneFileSpace(fs::VFS& vfs, const std::string& sharedAssets, const SceneSourcePaths& paths,
                         const std::string& cacheFolder, std::string* error);

// The number of a package's format; 0 when there is no package or no number.
std::uint16_t ReadPackageVersion(const std::string& packagePath);

// The project's own properties, and the same with the saved choices (a JSON object, or empty) applied.
bool ReadSceneProperties(const std::string& projectFile, const std::string& savedChoices,
                         PropertyMap* projectProperties, PropertyMap* properties, std::string* error);

}  // namespace zadaradud
