// What the readers and builders of one build share without handing it around. Each thread has its own; a thread builds
// one scene, or one piece of a scene, at a time.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "Fs/VFS.h"
#include "Scene/Parse/Materials/PendingMetalTranslation.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/SceneMissingFile.h"

namespace zadaradud {

struct LayerObjectIndex;

// The object being built; -1 and "" between objects. See ParseObjectScope.
inline thread_local std::int32_t g_parse_object_id = -1;
inline thread_local std::string g_parse_object_name;

// What could not be found below "/assets/": each file once, with the first object that wanted it; at most 64.
inline thread_local std::vector<SceneMissingFile> g_missing_files;

// The document's objects, for textures that name a layer; null when there is no document.
inline thread_local const LayerObjectIndex* g_parse_layer_index = nullptr;

// Programs that wait for FlushPendingMetalTranslations, and what went wrong with others.
inline thread_local std::vector<PendingMetalTranslation> g_pending_metal_translations;
inline thread_local std::vector<std::string> g_shader_failures;

// Lives as long as the parser builds a scene: begins with all of the above empty, notes missing files, reads each
// document once, and leaves nothing behind, also when an exception ends the build. The thread's shader session is begun
// and ended beside it.
class ParseSession {
 public:
  ParseSession();
  ~ParseSession();
  ParseSession(const ParseSession&) = delete;
  ParseSession& operator=(const ParseSession&) = delete;

  static void ClearMissingFiles();

 private:
  const wpscene::AssetJsonCache documents_;
  const fs::MissingFileObserver missing_file_observer_;
  const fs::MissingFileObserver* const previousObserver_;
};

// Says which object is being built, so that missing files are put down to it.
class ParseObjectScope {
 public:
  ParseObjectScope(std::int32_t id, std::string name) {
    g_parse_object_id = id;
    g_parse_object_name = std::move(name);
  }
  ~ParseObjectScope() {
    g_parse_object_id = -1;
    g_parse_object_name.clear();
  }
  ParseObjectScope(const ParseObjectScope&) = delete;
  ParseObjectScope& operator=(const ParseObjectScope&) = delete;
};

}  // namespace zadaradud
