#include "Scene/Parse/MatrixUniforms.h"

#include <algorithm>

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

constexpr WPUniformInfo kModelUniforms{BuiltIn::ModelMatrixInverse,
                                       BuiltIn::ModelMatrix,
                                       BuiltIn::AltModelMatrix,
                                       BuiltIn::AltNormalModelMatrix,
                                       BuiltIn::AltViewProjectionMatrix,
                                       BuiltIn::ModelViewProjectionMatrix,
                                       BuiltIn::ModelViewProjectionMatrixInverse,
                                       BuiltIn::NormalModelMatrix};
constexpr WPUniformInfo kProjectedLayerUniforms{
    BuiltIn::EffectTextureProjectionMatrix, BuiltIn::EffectTextureProjectionMatrixInverse,
    BuiltIn::EffectModelViewProjectionMatrix, BuiltIn::EffectModelViewProjectionMatrixInverse};
constexpr WPUniformInfo kLayerUniforms{BuiltIn::LayerModelMatrix,
                                       BuiltIn::EffectModelMatrix,
                                       BuiltIn::EffectTextureProjectionMatrix,
                                       BuiltIn::EffectTextureProjectionMatrixInverse,
                                       BuiltIn::EffectModelViewProjectionMatrix,
                                       BuiltIn::EffectModelViewProjectionMatrixInverse};

bool IsAffine(const Matrix4d& m) { return m(3, 0) == 0 && m(3, 1) == 0 && m(3, 2) == 0 && m(3, 3) == 1; }

// Nearly every model matrix is affine, and then three rows are enough.
Matrix4d Inverted(const Matrix4d& m) {
  if (!IsAffine(m)) return linalg::Inverse(m);
  const Matrix3d turn = linalg::Inverse(linalg::Linear(m));
  const Vector3d origin = -(turn * Vector3d{m(0, 3), m(1, 3), m(2, 3)});
  Matrix4d inverse = Matrix4d::Identity();
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) inverse(row, column) = turn(row, column);
    inverse(row, 3) = origin[row];
  }
  return inverse;
}

Matrix4d ScaledColumns(Matrix4d m, const Vector2d& scale) {
  for (int row = 0; row < 4; ++row) {
    m(row, 0) *= scale.x();
    m(row, 1) *= scale.y();
  }
  return m;
}

// Three columns of unit length, each filled up to four floats as shaders lay them out.
ShaderValue NormalMatrix(const Matrix4d& model) {
  std::array<float, 12> columns{};
  for (int i = 0; i < 3; ++i) {
    const Vector3d axis = linalg::Normalized(Vector3d{model(0, i), model(1, i), model(2, i)});
    for (int row = 0; row < 3; ++row) columns[i * 4 + row] = static_cast<float>(axis[row]);
  }
  return ShaderValue(columns);
}

const Matrix4d& ProjectionOf(const Scene& scene, const SceneCamera& camera, bool windowed) {
  return windowed && scene.framed ? camera.GetRasterViewProjectionMatrix(scene.rasterWindow, scene.rasterWindowStamp)
                                  : camera.GetViewProjectionMatrix();
}

Matrix4d ModelOf(const UniformDraw& draw, const Vector2d& parallax) {
  Matrix4d model = Matrix4d::Identity();
  if (draw.ReadsBackground())
    model = draw.node.WorldTrans();
  else if (!draw.camera.noParallax)
    model = draw.node.RenderTrans();
  model(0, 3) += parallax.x();
  model(1, 3) += parallax.y();
  return model;
}

}  // namespace

const SceneCamera& ViewCamera(const UniformDraw& draw) {
  return draw.ReadsBackground() && draw.scene.mainCamera ? *draw.scene.mainCamera : draw.camera;
}

Matrix4d ViewProjection(const UniformDraw& draw) {
  return ProjectionOf(draw.scene, ViewCamera(draw), draw.ReadsBackground() || draw.InScene());
}

void SendCameraMatrices(const UniformDraw& draw, const Matrix4d& viewProjection) {
  draw.Send(BuiltIn::ViewProjectionMatrix, viewProjection);
  draw.Send(BuiltIn::ViewportViewProjectionMatrices, [&] {
    std::array<float, 96> matrices;
    const Matrix4f first = viewProjection.Cast<float>(), other = Matrix4f::Identity();
    auto end = std::ranges::copy(first.data, matrices.begin()).out;
    while (end != matrices.end()) end = std::ranges::copy(other.data, end).out;
    return ShaderValue(matrices);
  });
}

void SendModelMatrices(const UniformDraw& draw, const Matrix4d& viewProjection, const Vector2d& parallax) {
  if (!draw.info.HasAny(kModelUniforms)) return;
  const Matrix4d model = ModelOf(draw, parallax);
  draw.Send(BuiltIn::ModelMatrix, model);
  draw.Send(BuiltIn::AltModelMatrix,
            [&] { return draw.data ? ScaledColumns(model, draw.data->altModelScale.Cast<double>()) : model; });
  draw.Send(BuiltIn::AltNormalModelMatrix, [&] { return NormalMatrix(model); });
  draw.Send(BuiltIn::NormalModelMatrix, [&] { return NormalMatrix(model); });
  draw.Send(BuiltIn::AltViewProjectionMatrix, viewProjection);
  draw.Send(BuiltIn::ModelMatrixInverse, [&] { return Inverted(model); });
  draw.Send(BuiltIn::ModelViewProjectionMatrix, [&] { return viewProjection * model; });
  draw.Send(BuiltIn::ModelViewProjectionMatrixInverse, [&] { return Inverted(viewProjection * model); });
}

void SendLayerMatrices(const UniformDraw& draw) {
  if (!draw.info.HasAny(kLayerUniforms)) return;
  const SceneNode* const layer = draw.data ? draw.data->layerNode : nullptr;
  const SceneNode& place = layer ? *layer : draw.node;
  const Matrix4d& world = place.WorldTrans();
  Matrix4d drawn = world;
  for (int row = 0; row < 3; ++row) drawn(row, 3) += place.drawOffset[row];
  const Vector2d textureScale = draw.data ? draw.data->effectTextureScale.Cast<double>() * 0.5 : Vector2d{1, 1};
  const Matrix4d texture = ScaledColumns(drawn, textureScale);
  const Matrix4d& effect = layer && draw.node.camera == "effect" ? texture : drawn;

  draw.Send(BuiltIn::LayerModelMatrix, world);
  draw.Send(BuiltIn::EffectModelMatrix, effect);
  if (!draw.scene.mainCamera || !draw.info.HasAny(kProjectedLayerUniforms)) return;

  const Matrix4d& projection = ProjectionOf(draw.scene, *draw.scene.mainCamera, true);
  draw.Send(BuiltIn::EffectModelViewProjectionMatrix, [&] { return projection * effect; });
  draw.Send(BuiltIn::EffectModelViewProjectionMatrixInverse, [&] { return Inverted(projection * effect); });
  if (!layer) return;
  draw.Send(BuiltIn::EffectTextureProjectionMatrix, [&] { return projection * texture; });
  draw.Send(BuiltIn::EffectTextureProjectionMatrixInverse, [&] { return Inverted(projection * texture); });
}

void SendVolumetricLight(const UniformDraw& draw) {
  const SceneVolumetricLight* const light = draw.data ? draw.data->volumetricLight : nullptr;
  if (!light) return;
  draw.Send(BuiltIn::AltViewProjectionMatrix, light->volumeMatrix);
  draw.Send(BuiltIn::AltModelMatrix, light->lightMatrix);
  draw.Send(BuiltIn::EffectModelMatrix, light->inverseCamera);
  for (std::size_t i = 0; i < light->renderVars.size(); ++i)
    draw.Send(static_cast<BuiltIn>(static_cast<std::size_t>(BuiltIn::RenderVar0) + i),
              ShaderValue(light->renderVars[i]));
}

}  // namespace zadaradud
