#include "Scene/Host/SceneLoading.h"

#include <exception>
#include <filesystem>
#include <set>
#include <string_view>
#include <thread>
#include <utility>

#include "Audio/SoundManager.h"
#include "Fs/IBinaryStream.h"
#include "Project/ProjectManifest.h"
#include "Project/ProjectProperties.h"
#include "Scene/MetalRender/MetalRender.h"
#include "Scene/Parse/Shaders/StoredProgram.h"
#include "Scene/Scene.h"
#include "Shader/FallbackProgram.h"
#include "Utils/Log.h"
#include "Utils/RefusalDetail.h"

namespace zadaradud {
namespace {

std::string ReadDocument(fs::VFS& files, const std::string& path) {
  const auto stream = files.Open(path);
  return stream ? stream->ReadAllStr() : std::string();
}

// The project file that holds the properties: the source itself, or the one beside it. Empty for none.
std::string ProjectFileOf(const std::string& source) {
  const std::filesystem::path path(source);
  if (path.filename() == "project.json") return source;
  const std::filesystem::path project = path.parent_path() / "project.json";
  std::error_code error;
  return std::filesystem::is_regular_file(project, error) ? project.string() : std::string();
}

std::string NamesOf(const PropertyMap& properties) {
  std::set<std::string_view> names;
  for (const auto& [name, value] : properties) names.insert(name);
  std::string text;
  for (const std::string_view name : names) text.append(text.empty() ? "" : ", ").append(name);
  return text.empty() ? "none" : text;
}

// Otherwise a choice whose name is misspelt would change nothing and say nothing.
void TellOfUnknownProperties(const PropertyMap& defaults, const PropertyMap& values) {
  for (const auto& [name, value] : values)
    if (!defaults.contains(name))
      ZLOG_INFO("the wallpaper has no property %s; it has %s", name.c_str(), NamesOf(defaults).c_str());
}

void TellOfChoicesWithoutProject(const std::string& savedChoices) {
  PropertyMap choices;
  if (ParseFlatProjectPropertyOverrideJson(savedChoices, &choices, nullptr)) TellOfUnknownProperties({}, choices);
}

bool WasShownBefore(const std::string& cachePath, std::string_view sceneId) {
  std::error_code ignored;
  return std::filesystem::is_directory(cachePath + "/" + StoredProgramFolder(sceneId), ignored);
}

std::shared_ptr<Scene> Load(const SceneLoadSettings& settings, audio::SoundManager& sounds, std::string& error) {
  SceneSourceResolution resolution;
  if (!ResolveSceneSourcePaths(settings.source, &resolution, &error)) {
    error = "the source cannot be resolved: " + error;
    return nullptr;
  }
  if (resolution.status != SceneSourceResolution::Status::Resolved) {
    error = std::string("the project is not a scene (") + ToString(resolution.manifest.type) + ")";
    return nullptr;
  }
  // The translator starts slowly, beside the reading of the first files. Only new wallpapers need it.
  std::jthread warmUp;
  if (!WasShownBefore(settings.cachePath, resolution.paths.folderName)) warmUp = shader::WarmUpTranslator();
  OpenedScene opened;
  if (!OpenScene(settings, resolution.paths, opened, error)) return nullptr;
  opened.request.sampleCountChooser = metal::MetalRender::SelectSampleCountForDevice;

  sounds.UnMountAll();
  std::shared_ptr<Scene> scene = WPSceneParser().Parse(opened.request, opened.document, *opened.files, sounds);
  if (!scene) {
    LogRefusalDetail(resolution.paths.sceneEntry);
    error = "the parse produced no scene: " + settings.source;
    return nullptr;
  }
  scene->sourcePath = settings.source;
  scene->vfs = std::move(opened.files);
  return scene;
}

}  // namespace

std::shared_ptr<Scene> LoadScene(const SceneLoadSettings& settings, audio::SoundManager& sounds, std::string& error) {
  try {
    return Load(settings, sounds, error);
  } catch (const std::exception& exception) {
    error = std::string("building it failed: ") + exception.what();
  } catch (...) {
    error = "building it failed";
  }
  return nullptr;
}

bool OpenScene(const SceneLoadSettings& settings, const SceneSourcePaths& paths, OpenedScene& scene,
               std::string& error) {
  scene.files = std::make_unique<fs::VFS>();
  if (!MountSceneFileSpace(*scene.files, settings.assetsPath, paths, settings.cachePath, &error)) return false;
  scene.document = ReadDocument(*scene.files, "/assets/" + paths.sceneEntry);
  if (scene.document.empty()) {
    error = "the scene file is missing or empty: " + paths.sceneEntry;
    return false;
  }
  const std::string project = ProjectFileOf(settings.source);
  if (project.empty() && !settings.savedChoices.empty()) TellOfChoicesWithoutProject(settings.savedChoices);
  if (!project.empty() &&
      !ReadSceneProperties(project, settings.savedChoices, &scene.propertyDefaults, &scene.propertyValues, &error))
    return false;
  TellOfUnknownProperties(scene.propertyDefaults, scene.propertyValues);

  SceneParseRequest& request = scene.request;
  request.sceneId = paths.folderName;
  request.sourcePath = settings.source;
  request.propertyValues = &scene.propertyValues;
  request.propertyDefaults = &scene.propertyDefaults;
  request.packageVersion = ReadPackageVersion(paths.packagePath);
  request.quality = settings.quality;
  request.storageDirectory = settings.storage.directory;
  request.storageScreenId = settings.storage.screenKey;
  request.storageReadOnly = settings.storage.readOnly;
  request.userOptions = settings.userOptions;
  return true;
}

}  // namespace zadaradud
