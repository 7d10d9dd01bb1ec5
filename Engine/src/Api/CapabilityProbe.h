// Whether a wallpaper could be shown, and what it misses: loads it as if to play it, silently and without a surface.
#pragma once

#include <string>
#include <vector>

#include "Scene/SceneBackendSelection.h"
#include "Scene/SceneMissingFile.h"

namespace zadaradud {

struct SceneCapabilityProbeRequest {
  std::string projectFile;
  std::string sharedAssetsFolder;
  std::string cacheFolder;       // empty: no cache
  std::string savedChoicesJson;  // an object of names and values, or empty
};

struct SceneCapabilityProbeResult {
  std::string readError;  // why there is no scene to judge
  SceneBackendSelection selection;
  std::vector<SceneMissingFile> missingFiles;
};

// On the calling thread. Probes on several threads do not get in each other's way.
SceneCapabilityProbeResult ProbeSceneCapability(const SceneCapabilityProbeRequest& request);

std::string SceneCapabilityProbeJson(const SceneCapabilityProbeResult& result);

}  // namespace zadaradud
