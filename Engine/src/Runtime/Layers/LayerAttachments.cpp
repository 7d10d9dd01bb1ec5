// Where the attachments of a puppet are: in the world, and in the texture of another layer.
#include <cmath>
#include <limits>

#include "Runtime/Layers/LayerParents.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/DrawnPlace.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Puppet/WPPuppetLayer.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

constexpr double kFloatEpsilon = std::numeric_limits<float>::epsilon();

std::optional<Vector3d> Divided(const Vector4d& v) {
  if (!linalg::AllFinite(v) || std::abs(v.w()) < 1e-12) return std::nullopt;
  return Vector3d{v.x() / v.w(), v.y() / v.w(), v.z() / v.w()};
}

// The point of a layer's plane that lies behind a point of the clip space.
std::optional<Vector2d> PointBehind(const Vector4d& clip, const Matrix4d& clipToLayer, const Matrix4d& layerPlace) {
  const std::optional<Vector3d> seen = Divided(clip);
  if (!seen) return std::nullopt;
  const std::optional<Vector3d> from = Divided(clipToLayer * Vector4d{seen->x(), seen->y(), 0, 1});
  const std::optional<Vector3d> to = Divided(clipToLayer * Vector4d{seen->x(), seen->y(), 1, 1});
  if (!from || !to) return std::nullopt;
  const Vector3d ray = *to - *from;
  const double length = linalg::Norm(linalg::Linear(layerPlace) * ray);
  if (!(length > 0) || !(std::abs(ray.z()) > length * kFloatEpsilon)) return std::nullopt;  // seen edge-on
  const Vector3d hit = *from - ray * (from->z() / ray.z());
  return Vector2d{hit.x(), hit.y()};
}

}  // namespace

int LayerParents::NodeAttachmentIndex(std::string_view layer, std::string_view attachment) const {
  const WPPuppetLayer* const puppet = context_.puppets->FindPuppetLayer(layer);
  return puppet ? puppet->attachmentIndex(attachment) : -1;
}

Matrix4d LayerParents::NodeAttachmentMatrix(std::string_view layer, int attachment) const {
  const Matrix4d world = context_.layers->NodeTransformMatrix(layer);
  WPPuppetLayer* const puppet = context_.puppets->FindPuppetLayer(layer);
  if (!puppet) return world;
  if (puppet->simulates()) puppet->setLayerWorld(world);
  puppet->genFrame(context_.scene ? context_.scene->runTime : 0);
  const std::optional<Matrix4f> inModel = puppet->attachmentTransform(attachment);
  return inModel ? world * inModel->Cast<double>() : world;
}

std::optional<Matrix3d> LayerParents::AttachmentToTexture(std::string_view textureLayer, std::string_view puppetLayer,
                                                          int attachment) const {
  const Scene* const scene = context_.scene;
  const SceneNode* const texture = context_.nodes->FindNode(textureLayer);
  const SceneNode* const puppet = context_.nodes->FindNode(puppetLayer);
  const Vector2d size = context_.layers->NodeSize(textureLayer).Cast<double>();
  if (!scene || !scene->mainCamera || !texture || !puppet || !(size.x() > 0 && size.y() > 0)) return std::nullopt;
  const DrawnPlace shownTexture = DrawnPlaceOf(*scene, *texture), shownPuppet = DrawnPlaceOf(*scene, *puppet);
  if (!shownTexture.camera || !shownPuppet.camera) return std::nullopt;

  const Matrix4d toPuppet = linalg::Inverse(puppet->WorldTrans()) * NodeAttachmentMatrix(puppetLayer, attachment);
  const Matrix4d toClip = shownPuppet.camera->GetViewProjectionMatrix() * shownPuppet.matrix * toPuppet;
  const auto toTexture =
      linalg::InverseIfInvertible(shownTexture.camera->GetViewProjectionMatrix() * shownTexture.matrix);

  // What can't be followed counts as the layer's middle.
  const auto alongX = [&](double distance) {
    const Vector4d clip = toClip * Vector4d{distance, 0, 0, 1};
    const Vector2d p = toTexture ? PointBehind(clip, *toTexture, shownTexture.matrix).value_or(Vector2d{}) : Vector2d{};
    return Vector2d{(p.x() - 0.5) / size.x() + 0.5, 0.5 - (p.y() - 0.5) / size.y()};
  };
  const Vector2d at = alongX(0), way = alongX(100) - at;
  const Vector2d direction = linalg::Norm(way) > kFloatEpsilon ? linalg::Normalized(way) : Vector2d{};
  return Matrix3d{direction.x(), direction.y(), 0, direction.y(), -direction.x(), 0, at.x(), at.y(), 1};
}

void LayerParents::RefreshPuppetAttachments(const WPPuppetLayer& puppet) {
  if (context_.scene && context_.scene->shaderValueUpdater)
    context_.scene->shaderValueUpdater->RefreshPuppetAttachments(puppet);
}

}  // namespace zadaradud
