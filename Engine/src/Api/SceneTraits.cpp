#include <nlohmann/json.hpp>
#include <string>

#include "Api/LastError.h"
#include "Fs/VFS.h"
#include "Project/SceneSourceResolver.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Json.h"

using namespace zadaradud;
using namespace zadaradud::api;

namespace {

bool FollowsPointer(const nlohmann::json& document) {
  const nlohmann::json& general = wpscene::Member(document, "general");
  const auto setting = [&](const char* name) { return wpscene::UnwrapSetting(wpscene::Member(general, name)); };
  const nlohmann::json influence = setting("cameraparallaxmouseinfluence");
  return setting("cameraparallax") == true && influence.is_number() && influence != 0;
}

}  // namespace

int tev_read_scene_traits(const char* project_path, tev_scene_traits* out) {
  return Report([&] {
    if (IsEmpty(project_path)) return Fail("the project path is NULL or empty");
    if (!out) return Fail("the scene traits are NULL");
    std::string error;
    SceneSourceResolution resolution;
    if (!ResolveSceneSourcePaths(project_path, &resolution, &error))
      return Fail("the project cannot be resolved: ", error);
    if (resolution.status != SceneSourceResolution::Status::Resolved) return Fail("the project is not a scene");
    fs::VFS files;
    if (!MountSceneSource(files, resolution.paths, &error)) return Fail("the scene cannot be mounted: ", error);

    const auto stream = files.Open("/assets/" + resolution.paths.sceneEntry);
    nlohmann::json document;
    const bool read = stream && ParseJsonStrictly(stream->ReadAllStr(), document).empty();
    if (!read || !document.is_object()) return Fail("the scene file is not a JSON object");
    out->pointer_parallax = FollowsPointer(document);
    return 0;
  });
}
