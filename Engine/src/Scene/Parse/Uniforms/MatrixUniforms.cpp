#include "Scene/Parse/Uniforms/MatrixUniforms.h"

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

// Nearly every matrix that places something has the last row 0, 0, 0, 1, and then three rows are enough.
bool IsAffine(const Matrix4d& m) { return m(3, 0) == 0 && m(3, 1) == 0 && m(3, 2) == 0 && m(3, 3) == 1; }

Matrix4d Inverted(const Matrix4d& m) {
  if (!IsAffine(m)) return linalg::Inverse(m);
  const Vector3d x{m(0, 0), m(1, 0), m(2, 0)}, y{m(0, 1), m(1, 1), m(2, 1)}, z{m(0, 2), m(1, 2), m(2, 2)};
  const Vector3d origin{m(0, 3), m(1, 3), m(2, 3)};
  const Vector3d yz = linalg::Cross(y, z);
  const double scale = 1 / linalg::Dot(x, yz);
  const Vector3d a = yz * scale, b = linalg::Cross(z, x) * scale, c = linalg::Cross(x, y) * scale;
  return {a.x(),
          b.x(),
          c.x(),
          0,
          a.y(),
          b.y(),
          c.y(),
          0,
          a.z(),
          b.z(),
          c.z(),
          0,
          -linalg::Dot(a, origin),
          -linalg::Dot(b, origin),
          -linalg::Dot(c, origin),
          1};
}

// projection * model
Matrix4d Projected(const Matrix4d& projection, const Matrix4d& model) {
  if (!IsAffine(model)) return projection * model;
  Matrix4d m;
  for (int column = 0; column < 4; ++column) {
    const double x = model(0, column), y = model(1, column), z = model(2, column);
    for (int row = 0; row < 4; ++row)
      m(row, column) = projection(row, 0) * x + projection(row, 1) * y + projection(row, 2) * z;
  }
  for (int row = 0; row < 4; ++row) m(row, 3) += projection(row, 3);
  return m;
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
  Matrix4d model = draw.readsBackground     ? draw.node.WorldTrans()
                   : draw.camera.noParallax ? Matrix4d::Identity()
                                            : draw.node.RenderTrans();
  model(0, 3) += parallax.x();
  model(1, 3) += parallax.y();
  return model;
}

}  // namespace

const SceneCamera& ViewCamera(const UniformDraw& draw) {
  return draw.readsBackground && draw.scene.mainCamera ? *draw.scene.mainCamera : draw.camera;
}

const Matrix4d& ViewProjection(const UniformDraw& draw) {
  return ProjectionOf(draw.scene, ViewCamera(draw), draw.readsBackground || draw.inScene);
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
  draw.Send(BuiltIn::ModelViewProjectionMatrix, [&] { return Projected(viewProjection, model); });
  draw.Send(BuiltIn::ModelViewProjectionMatrixInverse, [&] { return Inverted(Projected(viewProjection, model)); });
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
  draw.Send(BuiltIn::EffectModelViewProjectionMatrix, [&] { return Projected(projection, effect); });
  draw.Send(BuiltIn::EffectModelViewProjectionMatrixInverse, [&] { return Inverted(Projected(projection, effect)); });
  if (!layer) return;
  draw.Send(BuiltIn::EffectTextureProjectionMatrix, [&] { return Projected(projection, texture); });
  draw.Send(BuiltIn::EffectTextureProjectionMatrixInverse, [&] { return Inverted(Projected(projection, texture)); });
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
