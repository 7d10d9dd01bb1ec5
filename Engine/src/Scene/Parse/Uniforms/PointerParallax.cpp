// Layers that move against the pointer, the nearer ones farther.
#include <cmath>

#include "Scene/Parse/WPShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

const SceneNode& OwnerOf(const SceneNode& node, const WPShaderValueData* data) {
  return data && data->ownerNode ? *data->ownerNode : node;
}

// Its children have a frame of their own, and it does not follow its parent.
bool StandsAlone(const SceneNode& node) { return node.Absolute() && node.ChildFrame(); }

Vector2d OriginOf(const Matrix4d& m) { return {m(0, 3), m(1, 3)}; }

bool IsZero(const Vector2f& v) { return v.x() == 0 && v.y() == 0; }

}  // namespace

// Effects' passes follow the owner instead, whose picture they draw.
bool WPShaderValueUpdater::LeavesParallaxToFollowers(const SceneNode& node, const WPShaderValueData* data) const {
  if (!data || data->ownerNode || !IsZero(data->parallaxDepth)) return false;
  const UniformRecords::Node* const record = records_.FindNode(&node);
  return record && !record->followers.empty();
}

bool WPShaderValueUpdater::FollowsPointer() const {
  return cameraParallax && userMouseParallax_ && cameraParallaxMouseInfluence != 0;
}

Vector2f WPShaderValueUpdater::ParallaxPosition() const {
  if (!cameraParallax || !userMouseParallax_) return {0.5f, 0.5f};
  const Vector2f moved = (frame_.smoothedPointer - Vector2f{0.5f, 0.5f}) * cameraParallaxMouseInfluence;
  return {0.5f + moved.x(), 0.5f - moved.y()};
}

const SceneNode& WPShaderValueUpdater::ParallaxRoot(const SceneNode& node, const WPShaderValueData* data) const {
  const SceneNode* top = &OwnerOf(node, data);
  if (top->Absolute()) return *top;
  while (top->Parent() && top->Parent() != scene_.sceneGraph.get()) top = top->Parent();
  return *top;
}

Vector2f WPShaderValueUpdater::EffectiveParallaxDepth(const SceneNode& node, const WPShaderValueData* data,
                                                      bool forPicking) const {
  const SceneNode& owner = OwnerOf(node, data);
  if (data && StandsAlone(owner)) return data->parallaxDepth;
  if (!forPicking && LeavesParallaxToFollowers(node, data)) return {};
  const SceneNode& source = orthographicParallax ? ParallaxRoot(node, data) : owner;
  if (source.parallaxDepthSet) return source.parallaxDepth;
  if (&source != &owner && KnowsParallaxOf(source)) return NodeParallaxDepth(&source);
  if (forPicking && (!data || !data->ownerNode)) return NodeParallaxDepth(&owner);
  if (owner.parallaxDepthSet) return owner.parallaxDepth;
  return data ? data->parallaxDepth : Vector2f{};
}

bool WPShaderValueUpdater::KnowsParallaxOf(const SceneNode& node) const {
  const UniformRecords::Node* const record = records_.FindNode(&node);
  if (!record) return false;
  const UniformRecords::Pass* const first = record->Find(0);
  return !record->followers.empty() || (first && first->data);
}

Vector2f WPShaderValueUpdater::NodeParallaxDepth(const SceneNode* node) const {
  if (!node) return {};
  if (node->parallaxDepthSet) return node->parallaxDepth;
  const UniformRecords::Node* const record = records_.FindNode(node);
  if (!record) return {};
  for (const SceneNode* follower : record->followers) {
    const UniformRecords::Node* const other = records_.FindNode(follower);
    if (const WPShaderValueData* data = other ? other->FirstData() : nullptr) return data->parallaxDepth;
  }
  const WPShaderValueData* const data = record->FirstData();
  return data ? data->parallaxDepth : Vector2f{};
}

bool WPShaderValueUpdater::SetNodeParallaxDepth(SceneNode* node, float x, float y) {
  if (!node || !std::isfinite(x) || !std::isfinite(y)) return false;
  const auto moves = [&] {
    const SceneNode& target = orthographicParallax ? ParallaxRoot(*node, nullptr) : *node;
    if (target.parallaxDepthSet || KnowsParallaxOf(target)) return !IsZero(NodeParallaxDepth(&target));
    const UniformRecords::Node* const record = records_.FindNode(node);
    const UniformRecords::Pass* const first = record ? record->Find(0) : nullptr;
    return !IsZero(EffectiveParallaxDepth(*node, first && first->data ? &*first->data : nullptr, true));
  };

  const bool before = moves();
  node->parallaxDepth = {x, y};
  node->parallaxDepthSet = true;
  if (!StandsAlone(*node)) SetRecordedDepth(*node, {x, y});
  return moves() != before;
}

void WPShaderValueUpdater::SetRecordedDepth(SceneNode& node, const Vector2f& depth) {
  const auto set = [&depth](UniformRecords::Node& record) {
    for (UniformRecords::Pass& pass : record.passes)
      if (pass.data) pass.data->parallaxDepth = depth;
  };
  UniformRecords::Node* const record = records_.FindNode(&node);
  if (record && !record->followers.empty()) {
    for (const SceneNode* follower : record->followers)
      if (UniformRecords::Node* other = records_.FindNode(follower)) set(*other);
  } else if (record && record->HasData()) {
    set(*record);
  } else if (node.mesh) {
    WPShaderValueData data;
    data.parallaxDepth = depth;
    records_.SetData(&node, 0, data);
  }
}

Vector2d WPShaderValueUpdater::DrawParallaxOffset(const SceneNode& node, const SceneCamera& camera,
                                                  const WPShaderValueData* data, bool forPicking) const {
  const SceneNode& owner = OwnerOf(node, data);
  const SceneNode& reference = orthographicParallax ? ParallaxRoot(node, data) : node;
  const Vector2d place = !orthographicParallax                            ? OriginOf(node.RenderTrans())
                         : &reference != &owner && reference.ChildFrame() ? OriginOf(reference.ChildBase())
                                                                          : OriginOf(reference.WorldTrans());

  const SceneNode& deep = orthographicParallax ? reference : owner;
  const bool ownRules = StandsAlone(owner) || (!forPicking && LeavesParallaxToFollowers(node, data));
  const Vector2f depth =
      deep.parallaxDepthSet && !ownRules ? deep.parallaxDepth : EffectiveParallaxDepth(node, data, forPicking);

  const Vector3d eye = camera.GetPosition();
  const double influence = cameraParallaxMouseInfluence, amount = cameraParallaxAmount;
  const double right = (0.5 - frame_.smoothedPointer.x()) * scene_.canvasSize[0] * influence;
  const double up = -(0.5 - frame_.smoothedPointer.y()) * scene_.canvasSize[1] * influence;
  return {(place.x() + right - eye.x()) * depth.x() * amount, (place.y() + up - eye.y()) * depth.y() * amount};
}

bool WPShaderValueUpdater::IsSceneParallaxDraw(const SceneNode& node, const SceneCamera& camera,
                                               const WPShaderValueData* data) const {
  if (camera.noParallax || node.camera == "effect") return false;
  const SceneNode& owner = OwnerOf(node, data);
  return owner.VisibleInTree() || owner.hasLayerComposite;
}

void WPShaderValueUpdater::KeepParallaxOffset(SceneNode& node, const SceneCamera& camera, const WPShaderValueData* data,
                                              bool readsBackground, const Vector2d& offset) const {
  if (!IsSceneParallaxDraw(node, camera, data)) return;
  if (!readsBackground && LeavesParallaxToFollowers(node, data)) return;
  SceneNode& owner = data && data->ownerNode ? *data->ownerNode : node;
  owner.parallaxOffset = offset.Cast<float>();
}

void WPShaderValueUpdater::SceneDrawWithoutUniforms(SceneNode* node, std::uint32_t pass, std::string_view cameraName) {
  if (!node || !FollowsPointer()) return;
  const std::string_view name = cameraName.empty() ? std::string_view(node->camera) : cameraName;
  const SceneCamera* const camera = CameraNamed(name);
  const WPShaderValueData* const data = records_.Find(node, pass).data;
  if (!camera || !data || name == "effect") return;
  const SceneMaterial* const material = MaterialOf(*node, pass);
  const bool readsBackground = material && ReadsBackground(*material);
  KeepParallaxOffset(*node, *camera, data, readsBackground, DrawParallaxOffset(*node, *camera, data, readsBackground));
}

Matrix4d WPShaderValueUpdater::ModelForProjection(SceneNode* node, const SceneCamera&) {
  Matrix4d model = node->WorldTrans();
  for (int i = 0; i < 3; ++i) model(i, 3) += node->drawOffset[i] + (i < 2 ? node->parallaxOffset[i] : 0);
  return model;
}

Vector2d WPShaderValueUpdater::CursorParallaxOffset(SceneNode* node, const SceneCamera& camera) {
  if (!node || !orthographicParallax || !FollowsPointer() || cameraParallaxAmount == 0) return {};
  const UniformRecords::Node* const record = records_.FindNode(node);
  const UniformRecords::Pass* const first = record ? record->Find(0) : nullptr;
  if (!first || !first->data) return {};
  const SceneCamera& view = camera.noParallax && scene_.mainCamera ? *scene_.mainCamera : camera;
  return DrawParallaxOffset(*node, view, &*first->data, true);
}

}  // namespace zadaradud
