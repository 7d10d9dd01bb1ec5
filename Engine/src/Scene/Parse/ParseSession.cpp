#include "Scene/Parse/ParseSession.h"

#include <algorithm>
#include <string_view>

namespace zadaradud {
namespace {

void NoteMissingFile(std::string_view path) {
  constexpr std::string_view kAssets = "/assets/";
  constexpr std::size_t kMostFiles = 64;
  if (!path.starts_with(kAssets) || path == kAssets) return;
  path.remove_prefix(kAssets.size());

  const auto known = std::find_if(g_missing_files.begin(), g_missing_files.end(),
                                  [&](const SceneMissingFile& file) { return file.path == path; });
  if (known == g_missing_files.end()) {
    if (g_missing_files.size() < kMostFiles)
      g_missing_files.push_back({g_parse_object_name, g_parse_object_id, std::string(path)});
  } else if (known->objectId < 0 && g_parse_object_id >= 0) {
    known->objectId = g_parse_object_id;
    known->layer = g_parse_object_name;
  }
}

void ForgetBuild() {
  g_pending_metal_translations.clear();
  g_shader_failures.clear();
  g_parse_layer_index = nullptr;
  ParseSession::ClearMissingFiles();
}

}  // namespace

ParseSession::ParseSession() : missing_file_observer_(NoteMissingFile), previousObserver_(fs::t_missing_file_observer) {
  ForgetBuild();
  fs::t_missing_file_observer = &missing_file_observer_;
}

ParseSession::~ParseSession() {
  fs::t_missing_file_observer = previousObserver_;
  ForgetBuild();
}

void ParseSession::ClearMissingFiles() {
  g_missing_files.clear();
  g_parse_object_id = -1;
  g_parse_object_name.clear();
}

}  // namespace zadaradud
