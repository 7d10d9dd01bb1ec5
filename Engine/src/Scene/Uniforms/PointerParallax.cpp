// Layers that move against the pointer, the nearer ones farther.
#include <cmath>
#include <numbers>

#include "Scene/BehindTarget.h"
#include "Scene/DrawnPlace.h"
#include "Scene/SceneCamera.h"
#include "Scene/Uniforms/DrawnWith.h"
#include "Scene/Uniforms/UniformGroups.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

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

// Of a layer with effects, that of the card that shows them.
const WPShaderValueData* WPShaderValueUpdater::ParallaxDataOf(const SceneNode& node) const {
  const UniformRecords::Node* const record = records_.FindNode(&node);
  if (!record) return nullptr;
  for (const SceneNode* follower : record->followers) {
    const UniformRecords::Node* const other = records_.FindNode(follower);
    if (const WPShaderValueData* data = other ? other->FirstData() : nullptr) return data;
  }
  return record->FirstData();
}

// The topmost layer of a tree decides for all below it. A group is none, unless a script gave it a depth.
inline Vector2f WPShaderValueUpdater::EffectiveParallaxDepth(const SceneNode& owner, const SceneNode& root,
                                                             const WPShaderValueData* data) const {
  if (data && CoversScreen(owner)) return data->parallaxDepth;
  if (root.parallaxDepthSet) return root.parallaxDepth;
  if (&root == &owner) return data ? data->parallaxDepth : Vector2f{};
  const SceneNode* decides = &root;
  if (!ParallaxDataOf(root)) {
    decides = &owner;
    for (const SceneNode* node = owner.Parent(); node != &root; node = node->Parent())
      if (node->parallaxDepthSet || ParallaxDataOf(*node)) decides = node;
  }
  return NodeParallaxDepth(decides);
}

Vector2f WPShaderValueUpdater::NodeParallaxDepth(const SceneNode* node) const {
  if (!node) return {};
  if (node->parallaxDepthSet) return node->parallaxDepth;
  const WPShaderValueData* const data = ParallaxDataOf(*node);
  return data ? data->parallaxDepth : Vector2f{};
}

bool WPShaderValueUpdater::SetNodeParallaxDepth(SceneNode* node, float x, float y) {
  if (!node || !std::isfinite(x) || !std::isfinite(y)) return false;
  const auto moves = [&] {
    const SceneNode& owner = OwnerOf(*node, records_.Find(node, 0).data);
    return !IsZero(EffectiveParallaxDepth(owner, ParallaxRoot(owner), ParallaxDataOf(owner)));
  };

  const bool before = moves();
  node->parallaxDepth = {x, y};
  node->parallaxDepthSet = true;
  if (!CoversScreen(*node)) SetRecordedDepth(*node, {x, y});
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

Vector3d WPShaderValueUpdater::ParallaxOffset(const SceneNode& owner, const WPShaderValueData* data,
                                              const Vector3d& eye) const {
  const SceneNode& root = ParallaxRoot(owner);
  const Vector2f depth = EffectiveParallaxDepth(owner, root, data);
  const Vector3d place = !orthographicParallax ? OriginOf(owner.WorldTrans()) + owner.drawOffset.Cast<double>()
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

// Of a draw that the current view sees.
Vector3d WPShaderValueUpdater::DrawParallax(const SceneNode& node, const WPShaderValueData* data,
                                            bool readsBackground) const {
  if (!data || !FollowsPointer()) return {};
  const SceneNode& owner = OwnerOf(node, data);
  if (!readsBackground && LeavesParallaxToFollowers(owner, data)) return {};
  return ParallaxOffset(owner, data, frame_.view.Eye());
}

// What moves as one with the layer. In scenes with depth that is what is drawn: the composition that the layer is drawn
// into, or itself, or the nearest layer above a light or a group.
const SceneNode* WPShaderValueUpdater::CarrierOf(const SceneNode& layer) const {
  const SceneNode* carrier = &layer;
  if (orthographicParallax) return carrier;
  while (carrier && !ParallaxDataOf(*carrier)) carrier = carrier->Parent();
  while (const SceneNode* const whole = carrier ? CompositionAround(scene_, *carrier) : nullptr) carrier = whole;
  return carrier;
}

Vector2d WPShaderValueUpdater::ParallaxOf(const SceneNode& layer) const {
  if (!FollowsPointer() || cameraParallaxAmount == 0 || !scene_.mainCamera) return {};
  const SceneNode* const carrier = CarrierOf(layer);
  if (!carrier) return {};
  const Vector3d eye = ViewerOf(*scene_.mainCamera, scene_).GetPosition();
  const Vector3d offset = ParallaxOffset(*carrier, ParallaxDataOf(*carrier), eye);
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
  if (!ReadsBackground(MaterialOf(node, pass)) && LeavesParallaxToFollowers(owner, record.data)) return std::nullopt;
  const Vector2f depth = EffectiveParallaxDepth(owner, ParallaxRoot(owner), record.data);
  return IsZero(depth) ? std::nullopt : std::optional(depth);
}

}  // namespace zadaradud
