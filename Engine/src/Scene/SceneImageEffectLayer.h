#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Scene/SceneImageEffect.h"
#include "Scene/SceneMesh.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

// The part of a layer's plane that the picture of its effects covers.
struct EffectArea {
  Vector2f centre, size;
};

// The chain of effects of one layer. The layer draws itself into the first of two targets; each effect reads one and
// writes the other, and the last pass draws into the layer's destination. Reached through the camera that the layer's
// node is drawn with. Built with the layer, then used by the render thread alone.
class SceneImageEffectLayer {
 public:
  SceneImageEffectLayer(std::string firstTarget, std::string secondTarget);

  void AddEffect(std::shared_ptr<SceneImageEffect> effect) { effects_.push_back(std::move(effect)); }
  std::size_t EffectCount() const { return effects_.size(); }
  const std::shared_ptr<SceneImageEffect>& GetEffect(std::size_t index) const { return effects_.at(index); }

  const std::string& FirstTarget() const { return firstTarget_; }
  const std::string& SecondTarget() const { return secondTarget_; }
  SceneMesh& FinalMesh() const { return *finalMesh_; }  // the geometry of the final draw
  SceneNode& FinalNode() const { return *finalNode_; }  // the place of the final draw
  // The pass node that does the final draw after the last resolution; null when no pass does.
  SceneNode* ResolvedFinalRenderNode() const { return resolvedFinalRenderNode_; }

  void SetFinalBlend(BlendMode blend) { finalBlend_ = blend; }
  void SetFinalMeshDynamic(MeshUpdate mode);

  bool ShowsEffects() const;  // any at all, besides what closes the chain

  // Whether the layer has taken on a colour or opacity, or has lost it, since the last resolution or question. Says so
  // once: a hidden layer may not be resolved for long.
  bool TakeTintChange() {
    const bool coloured = IsColoured();
    return std::exchange(coloured_, coloured) != coloured;
  }

  // Before every build of the render graph: wires the effects that are active now to the two targets and to the
  // destination, and sets up every pass node with the quad and the camera. Repeating it changes nothing.
  void ResolveEffect(const SceneMesh& quad, std::string_view camera);

  std::vector<std::shared_ptr<SceneNode>> extraNodes;  // drawn into the first target after the layer itself
  std::vector<std::string> buffers;            // targets that its effects declared, used or not; others may share them
  std::string finalCamera;                     // draws the result
  EffectArea area;                             // follows the layer's size
  bool bypassed = false;                       // the layer is drawn directly, without the chain
  bool onlyEffects = false;                    // the layer has nothing else to show: it passes on what lies behind it
  std::optional<bool> finalDepthTestOverride;  // wins over the pair
  std::optional<std::pair<bool, bool>> finalDepthOverride;  // depth test and depth write of the final material

 private:
  void RestoreAuthoredNames();
  bool IsColoured() const;  // and needs a step for that, unless an effect sees to it
  void ChooseActiveEffects();
  // The last pass that writes the output of its effect, if any does.
  SceneImageEffectNode* WireActiveEffects(const SceneMesh& quad, std::string_view camera);
  void MakeFinalDraw(SceneImageEffectNode& pass);

  std::string firstTarget_;
  std::string secondTarget_;
  std::vector<std::shared_ptr<SceneImageEffect>> effects_;
  std::unique_ptr<SceneMesh> finalMesh_;
  std::unique_ptr<SceneNode> finalNode_;
  BlendMode finalBlend_ = BlendMode::Normal;
  SceneNode* resolvedFinalRenderNode_ = nullptr;
  bool coloured_ = false;
  bool warnedMissingMaterial_ = false;
};

}  // namespace zadaradud
