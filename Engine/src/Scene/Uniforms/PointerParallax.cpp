// Layers that move against the pointer, the nearer ones farther.
#include <cmath>
#include <numbers>

#include "Scene/SceneCamera.h"
#include "Scene/Uniforms/DrawnWith.h"
#include "Scene/Uniforms/UniformGroups.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

const SceneNode& OwnerOf(const SceneNode& node, const WPShaderValueData* data) {
  return data && data->ownerNode ? *data->ownerNode : node;
}

// Its children have a frame of their own, and it does not follow its parent.
bool StandsAlone(const SceneNode& node) { return node.Absolute() && node.ChildFrame(); }

Vector3d OriginOf(const Matrix4d& m) { return {m(0, 3), m(1, 3), m(2, 3)}; }

// How much of the world the picture shows at a distance from the eye.
Vector2d ViewAt(double distance, const SceneCamera::Projection& projection) {
  const double height = 2 * distance * std::tan(projection.fov / 2 * std::numbers::pi / 180);
  return {projection.aspect * height, height};
}

bool IsZero(const Vector2f& v) { return v.x() == 0 && v.y() == 0; }

}  // namespace

// Effects' passes follow the layer instead, whose picture they draw.
inline bool WPShaderValueUpdater::LeavesParallaxToFollowers(const SceneNode& owner,
                                                            const WPShaderValueData* data) const {
  if (!data || data->ownerNode || !IsZero(data->parallaxDepth)) return false;
  const UniformRecords::Node* const record = records_.FindNode(&owner);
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

inline const SceneNode& WPShaderValueUpdater::ParallaxRoot(const SceneNode& owner) const {
  if (!orthographicParallax || owner.Absolute()) return owner;
  const SceneNode* top = &owner;
  while (top->Parent() && top->Parent() != scene_.sceneGraph.get()) top = top->Parent();
  return *top;
}

inline Vector2f WPShaderValueUpdater::EffectiveParallaxDepth(const SceneNode& owner, const SceneNode& root,
                                                             const WPShaderValueData* data, bool forPicking) const {
  if (data && StandsAlone(owner)) return data->parallaxDepth;
  if (!forPicking && LeavesParallaxToFollowers(owner, data)) return {};
  if (root.parallaxDepthSet) return root.parallaxDepth;
  if (&root != &owner && KnowsParallaxOf(root)) return NodeParallaxDepth(&root);
  if (forPicking && (!data || !data->ownerNode)) return NodeParallaxDepth(&owner);
  if (owner.parallaxDepthSet) return owner.parallaxDepth;
  return data ? data->parallaxDepth : Vector2f{};
}

bool WPShaderValueUpdater::KnowsParallaxOf(const SceneNode& node) const {
  const UniformRecords::Node* const record = records_.FindNode(&node);
  return record && (!record->followers.empty() || records_.Find(&node, 0).data);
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
    const SceneNode& root = ParallaxRoot(*node);
    if (root.parallaxDepthSet || KnowsParallaxOf(root)) return !IsZero(NodeParallaxDepth(&root));
    const WPShaderValueData* const data = records_.Find(node, 0).data;
    const SceneNode& owner = OwnerOf(*node, data);
    return !IsZero(EffectiveParallaxDepth(owner, ParallaxRoot(owner), data, true));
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

inline Vector3d WPShaderValueUpdater::DrawParallaxOffset(const SceneNode& node, const Vector3d& eye,
                                                         const WPShaderValueData* data, bool forPicking) const {
  const SceneNode& owner = OwnerOf(node, data);
  const SceneNode& root = ParallaxRoot(owner);
  const Vector2f depth = EffectiveParallaxDepth(owner, root, data, forPicking);
  const Vector3d place = !orthographicParallax ? OriginOf(node.RenderTrans())
                         : &root != &owner     ? OriginOf(root.ChildBase())
                                               : OriginOf(root.WorldTrans());
  // A scene with depth is no canvas of so many pixels: its things would fly out of sight.
  const Vector2d canvas = orthographicParallax || !scene_.mainCamera
                              ? Vector2d{double(scene_.canvasSize[0]), double(scene_.canvasSize[1])}
                              : ViewAt(linalg::Norm(place - eye), scene_.mainCamera->projection);
  const Vector2d away{0.5 - frame_.smoothedPointer.x(), frame_.smoothedPointer.y() - 0.5};
  Vector3d offset;
  for (int i = 0; i < 2; ++i) {
    const double pulled = away[i] * canvas[i] * cameraParallaxMouseInfluence;
    offset[i] = (place[i] + pulled - eye[i]) * depth[i] * cameraParallaxAmount;
  }
  return offset;
}

// A hidden layer may still be drawn, into a picture of its own.
inline bool WPShaderValueUpdater::IsSceneParallaxDraw(const SceneNode& owner) {
  return owner.VisibleInTree() || owner.hasLayerComposite;
}

// For picking.
inline void WPShaderValueUpdater::KeepParallaxOffset(SceneNode& node, const WPShaderValueData* data,
                                                     bool readsBackground, const Vector3d& offset) const {
  SceneNode& owner = data && data->ownerNode ? *data->ownerNode : node;
  if (!IsSceneParallaxDraw(owner) || (!readsBackground && LeavesParallaxToFollowers(owner, data))) return;
  for (int i = 0; i < 2; ++i) owner.parallaxOffset[i] = static_cast<float>(offset[i]);
}

Vector3d WPShaderValueUpdater::MoveWithPointer(SceneNode& node, const Vector3d& eye, const WPShaderValueData* data,
                                               bool readsBackground) const {
  if (!data || !FollowsPointer()) return {};
  const Vector3d offset = DrawParallaxOffset(node, eye, data, readsBackground);
  KeepParallaxOffset(node, data, readsBackground, offset);
  return offset;
}

void WPShaderValueUpdater::SceneDrawWithoutUniforms(SceneNode* node, std::uint32_t pass, std::string_view cameraName) {
  if (!node || !FollowsPointer()) return;
  const std::string_view name = cameraName.empty() ? std::string_view(node->camera) : cameraName;
  const SceneCamera* const camera = CameraNamed(scene_, name);
  if (!camera || name == "effect" || !IsInScene(*node, *camera)) return;
  MoveWithPointer(*node, ViewerOf(*camera, scene_).GetPosition(), records_.Find(node, pass).data,
                  ReadsBackground(MaterialOf(*node, pass)));
}

Matrix4d WPShaderValueUpdater::ModelForProjection(const SceneNode* node, const SceneCamera&) const {
  Matrix4d model = node->WorldTrans();
  for (int i = 0; i < 3; ++i) model(i, 3) += node->drawOffset[i] + (i < 2 ? node->parallaxOffset[i] : 0);
  return model;
}

Vector2d WPShaderValueUpdater::CursorParallaxOffset(const SceneNode* node, const SceneCamera& camera) const {
  if (!node || !FollowsPointer() || cameraParallaxAmount == 0) return {};
  // With effects, a layer is drawn into a picture of its own. The card that shows it kept how far it was moved.
  if (!orthographicParallax && node->renderOverride) return node->parallaxOffset.Cast<double>();
  const WPShaderValueData* const data = records_.Find(node, 0).data;
  if (!data) return {};
  const SceneCamera& view = camera.noParallax && scene_.mainCamera ? *scene_.mainCamera : camera;
  const Vector3d offset = DrawParallaxOffset(*node, view.GetPosition(), data, true);
  return {offset.x(), offset.y()};
}

std::optional<Vector2f> WPShaderValueUpdater::ParallaxMovesDraw(const SceneNode& node, std::uint32_t pass,
                                                                std::string_view cameraName,
                                                                const UniformRecords::Draw& record) const {
  if (!FollowsPointer() || cameraParallaxAmount == 0 || !record.data || !record.info) return std::nullopt;
  if (!record.info->HasAny(uniforms::kPlace)) return std::nullopt;
  const std::string_view name = cameraName.empty() ? std::string_view(node.camera) : cameraName;
  const SceneCamera* const camera = CameraNamed(scene_, name);
  if (!camera || name == "effect" || camera->noParallax) return std::nullopt;
  const SceneNode& owner = OwnerOf(node, record.data);
  const bool readsBackground = ReadsBackground(MaterialOf(node, pass));
  const Vector2f depth = EffectiveParallaxDepth(owner, ParallaxRoot(owner), record.data, readsBackground);
  return IsZero(depth) ? std::nullopt : std::optional(depth);
}

}  // namespace zadaradud
