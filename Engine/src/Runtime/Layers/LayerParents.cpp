#include "Runtime/Layers/LayerParents.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <utility>
#include <vector>

#include "Runtime/Layers/IsInside.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Puppet/PoseMath.h"
#include "Scene/Puppet/WPPuppetLayer.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

constexpr Vector3f kUnscaled{1, 1, 1};

struct Placement {
  Vector3f translate, rotation, scale;
};

// Each layer that passes the picture on needs a target of its own, and there are only so many.
bool NestsTooDeeply(const SceneNode& node, const SceneNode& parent) {
  constexpr int kMostLevels = 3;
  int above = 0;
  for (const SceneNode* ancestor = &parent; ancestor; ancestor = ancestor->Parent())
    above += ancestor->drawFlags.passthrough;
  std::vector<std::pair<const SceneNode*, int>> pending{{&node, above}};
  while (!pending.empty()) {
    const auto [next, outer] = pending.back();
    pending.pop_back();
    const int levels = outer + next->drawFlags.passthrough;
    if (levels > kMostLevels) return true;
    for (const std::shared_ptr<SceneNode>& child : next->Children()) pending.emplace_back(child.get(), levels);
  }
  return false;
}

Matrix4d OnItsBone(const SceneNode& node, const Matrix4d& local) {
  return node.LocalPreTransform() ? *node.LocalPreTransform() * local : local;
}

Matrix4d WithoutScale(Matrix4d m) {
  for (int c = 0; c < 3; ++c) {
    const double length = std::hypot(m(0, c), m(1, c), m(2, c));
    for (int r = 0; r < 3 && length > 1e-12; ++r) m(r, c) /= length;
  }
  return m;
}

// The frame that a node's children are placed in, had none of their ancestors a scale.
Matrix4d UnscaledChildBase(const SceneNode* node) {
  Matrix4d base = Matrix4d::Identity();
  for (; node; node = node->Parent()) {
    if (node->ChildFrame()) {
      base = WithoutScale(*node->ChildFrame()) * base;
      continue;
    }
    base = OnItsBone(*node, SceneNode::LocalTransOf(node->Translate(), kUnscaled, node->Rotation())) * base;
    if (node->Absolute()) break;
  }
  return base;
}

// Where the node must stand under the parent to be seen where it is. Its origin is the one that scripts read and write.
std::optional<Placement> PlacementUnder(const SceneNode& parent, const SceneNode& node, const Vector3f& origin) {
  const auto frame = [&node](const Matrix4d& m) { return node.Absolute() ? Matrix4d::Identity() : m; };
  const Matrix4d before = frame(node.Parent()->ChildBase()), turnedBefore = frame(UnscaledChildBase(node.Parent()));
  const Matrix4d after = frame(parent.ChildBase()), turnedAfter = frame(UnscaledChildBase(&parent));
  if (std::abs(linalg::Determinant(after)) < 1e-12 || std::abs(linalg::Determinant(turnedAfter)) < 1e-12)
    return std::nullopt;

  const Matrix4d own = OnItsBone(node, SceneNode::LocalTransOf(origin, kUnscaled, node.Rotation()));
  const Matrix4d world = before * own;
  const Matrix4d local = linalg::Inverse(after) * world, turn = linalg::Inverse(turnedAfter) * turnedBefore * own;
  if (!linalg::AllFinite(local) || !linalg::AllFinite(turn)) return std::nullopt;

  Placement placement{
      Vector3d{local(0, 3), local(1, 3), local(2, 3)}.Cast<float>(), AnglesOf(linalg::Linear(turn)).Cast<float>(), {}};
  const Matrix4d axes = after * SceneNode::LocalTransOf({}, kUnscaled, placement.rotation);
  for (int i = 0; i < 3; ++i) {
    const double length = linalg::Norm(axes.Column(i));
    const double divisor = length > std::numeric_limits<float>::epsilon() ? length : 1;
    placement.scale[i] = static_cast<float>(linalg::Norm(world.Column(i)) * node.Scale()[i] / divisor);
  }
  return placement;
}

// A layer that shows what lies behind it passes its effects on to what hangs on it.
void GroupWithChildren(const Scene& scene, SceneNode& layer) {
  SceneCamera* const camera = scene.FindCamera(layer.camera);
  if (!camera || !camera->effectLayer || camera->compositeCamera || !layer.Parent()) return;
  const auto& siblings = layer.Parent()->Children();
  DrawSubtreeIntoEffects(*camera, *std::ranges::find(siblings, &layer, &std::shared_ptr<SceneNode>::get));
}

}  // namespace

bool LayerParents::SetNodeParent(std::string_view layer, std::string_view parentName, int attachment, bool keep) {
  const Scene* const scene = context_.scene;
  SceneNode* const node = context_.nodes->FindNode(layer);
  if (!scene || !node || !context_.runtimeLayers->Stays(*node)) return false;
  const std::string parentLayer = parentName.empty() ? std::string() : context_.nodes->ResolveLayerName(parentName);
  SceneNode* parent = parentName.empty() ? scene->sceneGraph.get() : context_.nodes->FindNode(parentLayer);
  if (!parent || !context_.runtimeLayers->Stays(*parent) || IsInside(parent, node)) return false;

  const WPPuppetLayer* const puppet = context_.puppets->FindPuppetLayer(parentLayer);
  auto bone = puppet ? puppet->attachmentBinding(attachment) : std::nullopt;
  IShaderValueUpdater* const updater = scene->shaderValueUpdater.get();
  if (bone && !updater) return false;
  if (parent == node->Parent() && (bone ? node->attachmentIndex == attachment : !node->LocalPreTransform()))
    return true;

  const bool fits = !NestsTooDeeply(*node, *parent);
  if (!fits) {
    parent = scene->sceneGraph.get();
    bone.reset();
  }
  std::optional<Placement> placement;
  if (keep && fits) {
    placement =
        bone ? Placement{{}, {}, node->Scale()} : PlacementUnder(*parent, *node, context_.layers->NodeTranslate(layer));
    if (!placement) return false;
  }

  const bool moves = parent != node->Parent();
  if (moves) parent->AppendChild(node->Parent()->RemoveChild(node));
  if (context_.flags->ShowsBackground(parentLayer)) GroupWithChildren(*scene, *parent);
  if (updater) updater->ForgetPuppetAttachment(node);
  node->attachmentIndex = -1;
  node->SetLocalPreTransform(std::nullopt);
  if (bone)
    updater->RegisterPuppetAttachments(*puppet,
                                       {{node, static_cast<std::uint32_t>(bone->bone), bone->placement, attachment}});
  if (placement) {
    context_.layers->SetNodeScale(layer, placement->scale);
    context_.layers->SetNodeRotation(layer, placement->rotation);
    context_.layers->SetNodeTranslate(layer, placement->translate);
  }
  if (moves) {
    context_.changes->MarkSceneGraphMutated("reparent");
    context_.changes->InvalidateVolumetricVisibility(node);
  }
  return fits;
}

}  // namespace zadaradud
