#include "Api/CapabilityProbe.h"

#include <cstdlib>
#include <cstring>
#include <exception>
#include <memory>
#include <nlohmann/json.hpp>
#include <utility>

#include "Api/LastError.h"
#include "Audio/SoundManager.h"
#include "Fs/VFS.h"
#include "Project/SceneSourceResolver.h"
#include "Scene/Host/SceneLoading.h"
#include "Scene/MetalRender/Passes/SupportChecks.h"
#include "Scene/Parse/WPSceneParser.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

SceneCapabilityProbeResult Unreadable(std::string reason) { return {std::move(reason), {}, {}}; }

SceneCapabilityProbeResult Probe(const SceneCapabilityProbeRequest& request) {
  std::string error;
  SceneSourceResolution resolution;
  if (!ResolveSceneSourcePaths(request.projectFile, &resolution, &error))
    return Unreadable("the scene source cannot be resolved: " + error);
  if (resolution.status != SceneSourceResolution::Status::Resolved) return Unreadable("the project is not a scene");

  const SceneSourcePaths& paths = resolution.paths;
  fs::VFS files;
  if (!MountSceneFileSpace(files, request.sharedAssetsFolder, paths, request.cacheFolder, &error))
    return Unreadable(error);
  const auto stream = files.Open("/assets/" + paths.sceneEntry);
  const std::string document = stream ? stream->ReadAllStr() : std::string();
  if (document.empty()) return Unreadable("the scene file is missing or empty: " + paths.sceneEntry);
  PropertyMap defaults, values;
  const std::string project = ProjectFileOf(request.projectFile);
  if (!project.empty() && !ReadSceneProperties(project, request.savedChoicesJson, &defaults, &values, &error))
    return Unreadable(error);

  SceneParseRequest parse;
  parse.sceneId = paths.folderName;
  parse.sourcePath = request.projectFile;
  parse.propertyValues = &values;
  parse.propertyDefaults = &defaults;
  parse.packageVersion = ReadPackageVersion(paths.packagePath);
  audio::SoundManager sounds(audio::SoundManager::OutputBackend::Null);
  const std::shared_ptr<Scene> scene = WPSceneParser().Parse(parse, document, files, sounds);
  if (!scene) return Unreadable("the parse produced no scene");
  return {{}, metal::EvaluateMetalSupport(*scene), scene->missingFiles};
}

}  // namespace

SceneCapabilityProbeResult ProbeSceneCapability(const SceneCapabilityProbeRequest& request) {
  try {
    return Probe(request);
  } catch (const std::exception& exception) {
    return Unreadable(std::string("reading the scene failed: ") + exception.what());
  }
}

std::string SceneCapabilityProbeJson(const SceneCapabilityProbeResult& result) {
  nlohmann::json missing = nlohmann::json::array();
  for (const SceneMissingFile& file : result.missingFiles)
    missing.push_back({{"layer", file.layer}, {"object_id", file.objectId}, {"path", file.path}});
  const nlohmann::json answer{{"failure_reason", result.selection.reason},
                              {"failure_stage", InWords(result.selection.failureStage)},
                              {"missing_files", std::move(missing)},
                              {"read_error", result.readError}};
  return answer.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

}  // namespace zadaradud

int tev_scene_capability_probe(const char* project_file, const char* assets_folder, const char* cache_folder,
                               const char* saved_choices_json, char** out) {
  using namespace zadaradud;
  using namespace zadaradud::api;
  return Report([&] {
    if (!out) return Fail("the output pointer is NULL");
    *out = nullptr;
    if (IsEmpty(project_file)) return Fail("the project file is empty");
    if (IsEmpty(assets_folder)) return Fail("the shared assets folder is empty");
    const std::string answer = SceneCapabilityProbeJson(ProbeSceneCapability(
        {project_file, assets_folder, TextOrEmpty(cache_folder), TextOrEmpty(saved_choices_json)}));
    *out = strdup(answer.c_str());
    return *out ? 0 : Fail("the probe's answer could not be allocated");
  });
}
