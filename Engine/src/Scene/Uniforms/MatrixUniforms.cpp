#include "Scene/Uniforms/MatrixUniforms.h"

#include <algorithm>
#include <array>

#include "Scene/BehindTarget.h"
#include "Scene/DrawnPlace.h"
#include "Scene/ProjectionOf.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/DrawnWith.h"
#include "Scene/Uniforms/UniformFrame.h"
#include "Scene/Uniforms/UniformGroups.h"

namespace zadaradud {
namespace {

Matrix4d ScaledColumns(Matrix4d m, const Vector2d& scale) {
  for (int row = 0; row < 4; ++row) {
    m(row, 0) *= scale.x();
    m(row, 1) *= scale.y();
  }
  return m;
}

// Three columns of unit length, each filled up to four floats as shaders lay them out.
linalg::Matrix<float, 4, 3> NormalMatrix(const Matrix4d& model) {
  linalg::Matrix<float, 4, 3> normals;
  for (int column = 0; column < 3; ++column) {
    const Vector3d axis = linalg::Normalized(Vector3d{model(0, column), model(1, column), model(2, column)});
    for (int row = 0; row < 3; ++row) normals(row, column) = static_cast<float>(axis[row]);
  }
  return normals;
}

constexpr Matrix4d kUnmoved = Matrix4d::Identity();

const SceneNode& LayerOf(const UniformDraw& draw) { return OwnerOf(draw.node, draw.data); }

// Calls `send` with where the draw stands before the pointer moves it. For most nodes that takes no copy.
void SendAtRest(const UniformDraw& draw, void (*send)(const UniformDraw&, const Matrix4d&)) {
  const SceneNode& node = draw.node;
  if (draw.camera.compositeCamera && CoversScreen(LayerOf(draw)))
    return send(draw, PlaceInComposition(draw.scene, LayerOf(draw), *draw.camera.Node()));
  if (draw.readsBackground) return send(draw, node.ShownTrans());
  if (draw.camera.noParallax) return send(draw, kUnmoved);
  if (node.renderOverride || node.drawOffset != Vector3f{}) return send(draw, node.RenderTrans());
  send(draw, node.WorldTrans());
}

// Then lights shine on what is seen there, and not on where the layer's node stands.
bool ShownOverWorld(const UniformDraw& draw) {
  return CoversScreen(LayerOf(draw)) && !draw.readsBackground && IsInScene(draw.node, draw.camera);
}

Matrix4d Moved(Matrix4d m, const Vector3d& by) {
  for (int i = 0; i < 2; ++i) m(i, 3) += by[i];
  return m;
}

// All four are worked out at once: that costs less than asking which are wanted and then waiting for the divisions.
void SendFlatPlace(const UniformDraw& draw, FlatTransform model, const FlatTransform& projection) {
  model.origin += FlatTransform::Pair{draw.parallax.x(), draw.parallax.y()};
  const FlatTransform projected = projection * model;
  const Matrix4f toWorld = model.AsMatrix(), toPicture = projected.AsMatrix();
  const Matrix4f fromWorld = Inverse(model).AsMatrix(), fromPicture = Inverse(projected).AsMatrix();
  draw.Send(BuiltIn::ModelMatrix, toWorld);
  draw.Send(BuiltIn::ModelViewProjectionMatrix, toPicture);
  draw.Send(BuiltIn::ModelMatrixInverse, fromWorld);
  draw.Send(BuiltIn::ModelViewProjectionMatrixInverse, fromPicture);
}

void SendPlace(const UniformDraw& draw, const Matrix4d& rest) {
  const CameraView& view = draw.frame.view;
  if (view.Flat())
    if (const auto flat = FlatTransform::Of(rest)) return SendFlatPlace(draw, *flat, *view.Flat());

  const Matrix4d model = Moved(rest, draw.parallax);
  draw.Send(BuiltIn::ModelMatrix, model);
  // The inverses come last and side by side: the processor works on both at once.
  const Matrix4d projected = draw.info.HasAny(uniforms::kProjectedModel) ? view.Projection() * model : model;
  draw.Send(BuiltIn::ModelViewProjectionMatrix, projected);
  draw.Send(BuiltIn::ModelMatrixInverse, [&] { return linalg::Inverse(model); });
  draw.Send(BuiltIn::ModelViewProjectionMatrixInverse, [&] { return linalg::Inverse(projected); });
}

void SendPlaceForLighting(const UniformDraw& draw, const Matrix4d& rest) {
  const Matrix4d model = Moved(rest, draw.parallax);
  draw.Send(BuiltIn::AltModelMatrix,
            [&] { return draw.data ? ScaledColumns(model, draw.data->altModelScale.Cast<double>()) : model; });
  draw.Send(BuiltIn::AltNormalModelMatrix, [&] { return NormalMatrix(model); });
  draw.Send(BuiltIn::NormalModelMatrix, [&] { return NormalMatrix(model); });
}

// A layer's own draw is told where it stands on the flat canvas, whatever perspective shows it: its card may have no
// other place than that.
DrawnPlace PlaceOnCanvas(const Scene& scene, const SceneNode& layer) {
  const SceneCamera* const own = scene.FindCamera(layer.camera);
  const SceneCamera* const shows =
      own && (own->effectLayer || CoversScreen(layer)) ? CameraShowing(scene, layer) : nullptr;
  return {layer.ShownTrans(), shows && !shows->projection.perspective ? shows : scene.mainCamera};
}

// Where a shader that is told of the layer has to look for it.
DrawnPlace PlaceToldTo(const UniformDraw& draw, const SceneNode* layer) {
  if (layer) return DrawnPlaceOf(draw.scene, *layer);
  return LooksBehind(draw.material) ? PlaceBeforeBackground(draw.scene, draw.node)
                                    : PlaceOnCanvas(draw.scene, draw.node);
}

// From the picture that effects work on, from -1 to 1, to the layer.
Matrix4d OverArea(Matrix4d m, const EffectArea& area) {
  const Vector2d centre = area.centre.Cast<double>(), half = area.size.Cast<double>() * 0.5;
  m.SetColumn(3, m.Column(3) + m.Column(0) * centre.x() + m.Column(1) * centre.y());
  return ScaledColumns(m, half);
}

// Effects look for the point of their layer that lies under a point of the screen, and know nothing of its depth. Where
// the layer is seen at a slant, or in perspective, depth has no part in the way there and back.
Matrix4d WithinPlane(const Matrix4d& m) { return FlatTransform::Of(m) ? m : Flattened(m); }

// Of all the views that a shader may draw at once, we have one.
std::array<float, 96> Viewports(const Matrix4d& viewProjection) {
  std::array<float, 96> matrices;
  const Matrix4f first = viewProjection.Cast<float>(), other = Matrix4f::Identity();
  auto end = std::ranges::copy(first.data, matrices.begin()).out;
  while (end != matrices.end()) end = std::ranges::copy(other.data, end).out;
  return matrices;
}

}  // namespace

void SendView(const UniformDraw& draw) {
  const Matrix4d& projection = draw.frame.view.Projection();
  draw.Send(BuiltIn::ViewProjectionMatrix, projection);
  draw.Send(BuiltIn::ViewportViewProjectionMatrices, [&] { return Viewports(projection); });
  draw.Send(BuiltIn::AltViewProjectionMatrix, projection);
}

void SendModel(const UniformDraw& draw) {
  SendAtRest(draw, SendPlace);
  if (!ShownOverWorld(draw)) return;
  const Matrix4d world = PlaceInWorld(draw.scene, LayerOf(draw));
  draw.Send(BuiltIn::ModelMatrix, world);
  draw.Send(BuiltIn::ModelMatrixInverse, [&] { return linalg::Inverse(world); });
}

void SendModelForLighting(const UniformDraw& draw) {
  if (ShownOverWorld(draw)) return SendPlaceForLighting(draw, PlaceInWorld(draw.scene, LayerOf(draw)));
  SendAtRest(draw, SendPlaceForLighting);
}

void SendLayer(const UniformDraw& draw) {
  const SceneNode* const layer = draw.data ? draw.data->layerNode : nullptr;
  const DrawnPlace place = PlaceToldTo(draw, layer);
  const Matrix4d texture =
      layer && draw.data->effectArea ? OverArea(place.matrix, *draw.data->effectArea) : place.matrix;
  const Matrix4d& effect = draw.node.camera == "effect" ? texture : place.matrix;

  draw.Send(BuiltIn::LayerModelMatrix, (layer ? *layer : draw.node).WorldTrans());
  draw.Send(BuiltIn::EffectModelMatrix, effect);
  if (!place.camera || !draw.info.HasAny(uniforms::kProjectedLayer)) return;

  const Matrix4d& view = ProjectionOf(*place.camera, draw.scene, !place.camera->compositeCamera);
  const auto projected = [&](const Matrix4d& from) { return layer ? WithinPlane(view * from) : view * from; };
  draw.Send(BuiltIn::EffectModelViewProjectionMatrix, [&] { return projected(effect); });
  draw.Send(BuiltIn::EffectModelViewProjectionMatrixInverse, [&] { return linalg::Inverse(projected(effect)); });
  if (!layer) return;
  draw.Send(BuiltIn::EffectTextureProjectionMatrix, [&] { return projected(texture); });
  draw.Send(BuiltIn::EffectTextureProjectionMatrixInverse, [&] { return linalg::Inverse(projected(texture)); });
}

void SendVolumetricLight(const UniformDraw& draw) {
  if (!draw.data || !draw.data->volumetricLight) return;
  const SceneVolumetricLight& light = *draw.data->volumetricLight;
  draw.Send(BuiltIn::AltViewProjectionMatrix, light.volumeMatrix);
  draw.Send(BuiltIn::AltModelMatrix, light.lightMatrix);
  draw.Send(BuiltIn::EffectModelMatrix, light.inverseCamera);
  for (std::size_t i = 0; i < light.renderVars.size(); ++i)
    draw.Send(static_cast<BuiltIn>(static_cast<std::size_t>(BuiltIn::RenderVar0) + i), light.renderVars[i]);
}

}  // namespace zadaradud
