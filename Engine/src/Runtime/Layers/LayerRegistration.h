// Takes a layer out of every record, and puts back what was there when building a layer fails half-way.
// Each part of the context that keeps something under a layer's name has a ForgetLayer, and a SaveLayer where a
// rollback brings it back.
#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <string_view>

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;
struct LayerRegistrationMemo;

// The lists of the context that only grow while layers are built.
enum class RuntimeList {
  ValueListeners,
  ScriptedValues,
  MaterialConstants,
  ScalarAnimations,
  OwnedValues,
};
using RuntimeListLengths = std::array<std::size_t, 5>;

class LayerRegistration {
 public:
  explicit LayerRegistration(SceneRuntimeContext& context) : context_(context) {}

  // The layer's scripts are ended first, by ForgetLayerScripts. The node itself stays the scene's.
  void UnregisterNode(std::string_view layer);

  // A memo holds until the next tick. The rollback does nothing unless the failed node is the one that bears the name.
  std::shared_ptr<const LayerRegistrationMemo> CaptureNodeRegistration(std::string_view layer) const;
  void RollbackNodeRegistration(std::string_view layer, SceneNode* failedNode,
                                std::shared_ptr<const LayerRegistrationMemo> memo);

  std::size_t RuntimeListLength(RuntimeList list) const;
  void TrimRuntimeLists(const RuntimeListLengths& lengths);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
