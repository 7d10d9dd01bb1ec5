#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Scene/Parse/PostProcessing/SceneTargetChanges.h"
#include "Scene/ScenePostProcess.h"
#include "Shader/ShaderValue.h"

namespace zadaradud {

struct ParseContext;
struct SceneMaterial;

// One step of post-processing, such as bloom, while its passes are put together. Unless it is installed, it takes back
// everything that it changed in the scene when it goes.
class PostProcessChain {
 public:
  using Constants = std::vector<std::pair<std::string, ShaderValue>>;
  using Combos = std::map<std::string, int>;

  explicit PostProcessChain(ParseContext& context) : ctx(context) {}
  ~PostProcessChain() { RunUndo(undo_); }
  PostProcessChain(const PostProcessChain&) = delete;
  PostProcessChain& operator=(const PostProcessChain&) = delete;

  // The size is a factor of the scene's picture.
  void addTarget(const std::string& name, double factor, SizeRounding rounding = SizeRounding::Nearest);
  // Gives the pass's material; null when it doesn't load.
  std::shared_ptr<SceneMaterial> addPass(const std::string& material, const std::vector<std::string>& inputs,
                                         const std::string& output, float texelStep = 0,
                                         const Constants& constants = {}, const Combos& combos = {});
  // What the passes drew there becomes the scene's picture.
  void show(const std::string& target);

  // Appends the step to those of the scene. Gives the targets that it added or replaced, as they were before.
  PreviousTargets install(std::string name);

  ParseContext& ctx;

 private:
  ScenePostProcess process_;
  UndoList undo_;
  PreviousTargets previous_;
};

}  // namespace zadaradud
