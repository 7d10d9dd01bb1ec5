#include "Api/CapabilityProbe.h"

#include <cstdlib>
#include <cstring>
#include <exception>
#include <memory>
#include <nlohmann/json.hpp>
#include <utility>

#include "Api/LastError.h"
#include "Audio/SoundManager.h"
#include "Scene/Host/SceneLoading.h"
#include "Scene/MetalRender/Passes/SupportChecks.h"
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

  SceneLoadSettings settings;
  settings.source = request.projectFile;
  settings.assetsPath = request.sharedAssetsFolder;
  settings.cachePath = request.cacheFolder;
  settings.savedChoices = request.savedChoicesJson;
  OpenedScene opened;
  if (!OpenScene(settings, resolution.paths, opened, error)) return Unreadable(error);
  audio::SoundManager sounds(audio::SoundManager::OutputBackend::Null);
  const std::shared_ptr<Scene> scene = WPSceneParser().Parse(opened.request, opened.document, *opened.files, sounds);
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
