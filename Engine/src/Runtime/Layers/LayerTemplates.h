// The layers that new ones are copied from, by the path of their model. Each is built outside the scene when it is
// first asked for, and lives as long as the scene. A path that failed is not tried again.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneNode;

// One spelling for each file: "models\\./a.json" is "models/a.json". Empty for no file.
std::string NormalizeTemplatePath(std::string_view path);

class LayerTemplates {
 public:
  // Builds the layer and registers it here; false when it can't.
  using Loader = std::function<bool(std::string_view path)>;

  struct LayerTemplate {
    std::string path;
    std::shared_ptr<SceneNode> node;
    Vector2f size;
  };

  // Who asks. What was shared as a workshop item finds its own files under their short paths.
  struct Creator {
    std::string_view name;
    std::string_view templatePath;  // that it was made from itself, if any
    std::string_view workshopId;    // of its script
  };

  void SetLoader(Loader loader);  // and gives the paths that failed another chance
  void Register(const std::string& normalPath, std::shared_ptr<SceneNode> node, const Vector2f& size);
  void ReportUnsupported(std::string_view path) { unsupported_.emplace(path); }

  const LayerTemplate* Choose(std::string_view path, const Creator& creator);  // null for none

 private:
  const LayerTemplate* FindOrLoad(const std::string& path, std::string_view creator);
  bool HasRoomFor(const std::string& path);
  bool Load(const std::string& path, std::string_view creator);

  Loader loader_;
  StringMap<LayerTemplate> templates_;
  std::vector<std::shared_ptr<SceneNode>> replaced_;  // the rest of the runtime still knows them by address
  StringSet loading_, failed_, unsupported_;
  bool limitReported_ = false;
};

}  // namespace zadaradud
