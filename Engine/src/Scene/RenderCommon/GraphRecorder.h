// What every stage of a render graph's build records its passes through.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/RenderGraph/RenderGraph.h"

namespace zadaradud {

class Scene;

// Keeps the passes in the order in which they were recorded, and notes for each the layer that it belongs to.
class GraphRecorder {
 public:
  explicit GraphRecorder(Scene& scene) : scene_(scene) {}

  // The target behind an alias; while the reflection is recorded, its picture in place of the scene's.
  std::string resolve(std::string_view name) const;

  struct Draw {
    std::size_t pass = 0;
    rg::TexNode* written = nullptr;
  };
  // Names are taken as they are. The description's owner and view are filled in here.
  Draw addDraw(std::string_view name, rg::DrawPass::Desc desc);
  void clearTarget(const std::string& name, bool transparent);
  // Reads the given version of the source, or its latest one. Returns the version that it writes.
  rg::TexNode* addCopy(const std::string& source, const std::string& destination, rg::TexNode* version = nullptr);

  // Copies one target to another, by the names that scenes use. Onto itself there is nothing to copy.
  void copyTarget(std::string_view source, std::string_view destination);

  // The version that stands for what a target holds when the frame starts.
  rg::TexNode* startingVersion(const std::string& target);
  void readAlso(std::size_t pass, rg::TexNode* version);

  // Notes a layer whose passes keep together when layers are drawn in order.
  void enterOwner(SceneNode* owner);

  // Logs a problem, the same one only once for each build.
  void report(const std::string& problem);

  std::unique_ptr<rg::RenderGraph> graph = std::make_unique<rg::RenderGraph>();
  struct Recorded {
    std::size_t pass = 0;
    SceneNode* owner = nullptr;
    bool reflection = false;
  };
  std::vector<Recorded> passes;
  std::vector<SceneNode*> mainOwners, reflectionOwners;  // each once, in the order of their first pass
  SceneNode* currentOwner = nullptr;
  bool reflectionMode = false;
  bool outputWritten = false;  // in the view that is being recorded

 private:
  rg::TexNode* write(rg::PassNode* pass, const std::string& target);
  void record(rg::PassNode* pass, const std::string& target);

  Scene& scene_;
  std::unordered_set<SceneNode*> seenMainOwners_, seenReflectionOwners_;
  std::unordered_set<std::string> reported_;
};

}  // namespace zadaradud
