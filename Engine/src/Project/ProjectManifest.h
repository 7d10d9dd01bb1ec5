// What kind of wallpaper a folder holds, from its "project.json".
#pragma once

#include <cstdint>
#include <string>

namespace zadaradud {

enum class ZadaradudProjectType : std::int32_t { Scene = 0, Video = 1, Web = 2, Unknown = 3 };

// "scene", "video", "web" or "unknown".
const char* ToString(ZadaradudProjectType type);

struct ProjectManifest {
  ZadaradudProjectType type = ZadaradudProjectType::Unknown;
  std::string file;        // what to show: a scene, a clip, a page; may be empty
  std::string workshopId;  // may be empty
};

// False when there is no such file or it can't be used: that is logged, and told in `error` when given. The output is
// written only on success.
bool ParseProjectManifest(const std::string& path, ProjectManifest* output, std::string* error = nullptr);

}  // namespace zadaradud
