// The passes of one kind of bloom while they are put together.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Scene/Parse/PostProcessing/SceneTargetChanges.h"
#include "Scene/ScenePostProcess.h"
#include "Shader/ShaderValue.h"

namespace zadaradud {

struct BloomBindings;
struct ParseContext;
struct SceneMaterial;

// Unless it is installed, it takes back everything that it changed in the scene when it goes.
class BloomChain {
 public:
  using Constants = std::vector<std::pair<std::string, ShaderValue>>;

  explicit BloomChain(ParseContext& chainContext) : ctx(chainContext) {}
  ~BloomChain() { RunUndo(undo_); }
  BloomChain(const BloomChain&) = delete;
  BloomChain& operator=(const BloomChain&) = delete;

  // The size is a factor of the scene's picture.
  void addTarget(const std::string& name, double factor, SizeRounding rounding = SizeRounding::Nearest);
  // Gives the pass's material; null when it doesn't load.
  std::shared_ptr<SceneMaterial> addPass(const std::string& material, const std::vector<std::string>& inputs,
                                         const std::string& output, float texelStep = 0,
                                         const Constants& constants = {});
  // The last pass draws here; the result becomes the scene's picture.
  static constexpr const char* kCombined = "_rt_bloom_combine";
  void showCombined();

  void install(std::string name, BloomBindings* bindings);

  ParseContext& ctx;

 private:
  ScenePostProcess process_;
  UndoList undo_;
  PreviousTargets previous_;
};

}  // namespace zadaradud
