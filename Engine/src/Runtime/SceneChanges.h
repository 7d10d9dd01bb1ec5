// What changed since the render thread last looked, so that it knows whether to build its render graph anew.
#pragma once

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;

class SceneChanges {
 public:
  explicit SceneChanges(SceneRuntimeContext& context) : context_(context) {}

  // The reason is a fixed text that names the change, such as "create-layer".
  void MarkSceneGraphMutated(const char* reason);
  void MarkRenderTargetsResized(const char* reason);
  bool ConsumeSceneGraphMutationFlag();
  bool SceneGraphMutated() const { return sceneGraphMutated_; }
  bool ConsumeRenderTargetResizeFlag();

  void InvalidateShadowTopology();      // a light changed
  void InvalidateShadowVisibility();    // a layer was shown or hidden
  void InvalidateShadowCasters();       // a layer began or ceased to cast one
  void InvalidateVolumetricTopology();  // a light that fills the fog changed
  void InvalidateVolumetricVisibility(const SceneNode* node);
  void RequestShownLayerGraph();  // a layer shows that the render graph was built without

 private:
  void MarkShadowsStale(const char* reason);

  SceneRuntimeContext& context_;
  bool sceneGraphMutated_ = false;
  bool renderTargetsResized_ = false;
};

}  // namespace zadaradud
