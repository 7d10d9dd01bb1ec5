#include "Scene/SceneCamera.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

std::shared_ptr<SceneNode> NodeAt(const Vector3f& translate, const Vector3f& rotation = {}) {
  return std::make_shared<SceneNode>("", translate, Vector3f{1, 1, 1}, rotation);
}

SceneCamera Perspective(const Vector3f& eye) {
  SceneCamera camera;
  camera.projection.perspective = true;
  camera.projection.aspect = 16.0 / 9;
  camera.AttatchNode(NodeAt(eye));
  return camera;
}

Vector3d Ndc(const SceneCamera& camera, const Vector3d& point) {
  const Vector4d p = camera.GetViewProjectionMatrix() * Vector4d{point[0], point[1], point[2], 1};
  return {p[0] / p[3], p[1] / p[3], p[2] / p[3]};
}

TEST(SceneCamera, MapsItsViewToClipSpace) {
  SceneCamera flat;
  flat.projection.width = 1920;
  flat.projection.height = 1080;
  flat.projection.nearZ = -5000;
  flat.projection.farZ = 5000;
  flat.AttatchNode(NodeAt({960, 540, 0}));
  EXPECT_TRUE(linalg::IsApprox(Ndc(flat, {1920, 1080, 5000}), {1, 1, 0}, 1e-12));
  EXPECT_NEAR(Ndc(flat, {0, 0, -5000})[2], 1, 1e-12);
  for (const double zoom : {0.0, -1.0, std::numeric_limits<double>::infinity()}) {
    flat.projection.zoom = zoom;  // counts as 1
    EXPECT_NEAR(Ndc(flat, {1920, 540, 0})[0], 1, 1e-12) << zoom;
  }
  flat.projection.zoom = 2;
  EXPECT_NEAR(Ndc(flat, {1440, 540, 0})[0], 1, 1e-12);

  const SceneCamera deep = Perspective({0, 0, 10});
  EXPECT_NEAR(Ndc(deep, {0, 0, 10 - deep.projection.nearZ})[2], 0, 1e-9);
  EXPECT_NEAR(Ndc(deep, {0, 0, 10 - 1001})[2], 1, 1e-9);  // a little behind the far plane that was asked for
}

TEST(SceneCamera, SeesTheSameInPerspectiveHoweverItsNodeIsScaled) {
  SceneCamera camera = Perspective({0, 0, 10});
  const Matrix4d before = camera.GetViewProjectionMatrix();
  SceneNode stretched("", {}, {0.01f, 3, 0.5f}, {0, 0.4f, 0});
  const auto node = std::make_shared<SceneNode>("", Vector3f{}, Vector3f{2, 2, 2});
  stretched.AppendChild(node);
  node->SetLocalPreTransform(linalg::Inverse(stretched.WorldTrans()) * linalg::Translation(Vector3d{0, 0, 10}));
  camera.AttatchNode(node);
  EXPECT_TRUE(linalg::IsApprox(camera.GetViewProjectionMatrix(), before, 1e-6));
  EXPECT_TRUE(linalg::IsApprox(camera.GetDirection(), {0, 0, -1}, 1e-6));

  node->SetLocalPreTransform(std::nullopt);  // now it is turned with what is stretched
  const Matrix3d axes = camera.GetAxes();
  EXPECT_TRUE(linalg::IsApprox(linalg::Transposed(axes) * axes, Matrix3d::Identity(), 1e-9));

  camera.projection.perspective = false;
  camera.AttatchNode(std::make_shared<SceneNode>("", Vector3f{}, Vector3f{2, 2, 2}));
  EXPECT_NEAR(Ndc(camera, {1, 0, -1})[0], 1, 1e-9) << "a flat view grows with its node";
}

TEST(SceneCamera, WorksItsMatricesOutOnlyAfterAChange) {
  SceneCamera camera = Perspective({0, 0, 10});
  const Matrix4d before = camera.GetViewProjectionMatrix();
  const double* const kept = camera.Refresh().viewProjection.data;
  EXPECT_EQ(camera.GetViewProjectionMatrix().data, kept);
  camera.Node()->SetTranslate({1, 0, 10});
  EXPECT_NE(camera.GetViewProjectionMatrix(), before);
  camera.Node()->SetTranslate({0, 0, 10});
  camera.offset = {0.5, 0, 0};
  EXPECT_NE(camera.GetViewProjectionMatrix(), before);
  camera.offset = {};
  EXPECT_EQ(camera.GetViewProjectionMatrix(), before);
}

TEST(SceneCamera, DrawsAPartOfThePicture) {
  SceneCamera camera = Perspective({0, 0, 10});
  std::array<double, 4> window{1, 1, 0, 0};
  EXPECT_EQ(camera.GetRasterViewProjectionMatrix(window, 1), camera.GetViewProjectionMatrix());
  window = {2, 2, -1, 0};  // the right half, at twice the size
  EXPECT_EQ(camera.GetRasterViewProjectionMatrix(window, 1), camera.GetViewProjectionMatrix());  // not told yet
  const Matrix4d m = camera.GetRasterViewProjectionMatrix(window, 2);
  const Vector4d whole = camera.GetViewProjectionMatrix() * Vector4d{1, 2, 3, 1};
  const Vector4d part = m * Vector4d{1, 2, 3, 1};
  EXPECT_NEAR(part[0] / part[3], 2 * whole[0] / whole[3] - 1, 1e-12);
  EXPECT_NEAR(part[1] / part[3], 2 * whole[1] / whole[3], 1e-12);
  camera.SetViewProjectionOverride(Matrix4d::Identity());
  EXPECT_EQ(camera.GetRasterViewProjectionMatrix(window, 3), Matrix4d::Identity());
}

TEST(SceneCamera, FitsThePerspectiveViewToTheCanvas) {
  SceneCamera ortho;
  ortho.projection.width = 1920;
  ortho.projection.height = 1080;
  SceneCamera camera = Perspective({960, 540, 0});
  FitCanvasPerspective(camera, ortho);
  EXPECT_NEAR(camera.Node()->Translate().z(), 1303.7, 0.1);
  EXPECT_EQ(camera.projection.farZ, 15000);
  EXPECT_NEAR(Ndc(camera, {1920, 1080, 0})[0], 1, 1e-4);
  EXPECT_NEAR(Ndc(camera, {1920, 1080, 0})[1], 1, 1e-4);
  ortho.projection.zoom = 0.5;
  FitCanvasPerspective(camera, ortho);
  EXPECT_NEAR(camera.Node()->Translate().z(), 2607.4, 0.2);

  camera.fixedPerspective = true;
  ortho.projection.zoom = 1;
  FitCanvasPerspective(camera, ortho);
  EXPECT_NEAR(camera.Node()->Translate().z(), 2607.4, 0.2);
}

TEST(SceneCamera, FindsThePointAtADistance) {
  const SceneCamera camera = Perspective({3, 2, 40});
  const std::optional<Vector3d> point = UnprojectNdcAtDepth(camera, 0.5, -0.25, 12);
  ASSERT_TRUE(point);
  EXPECT_NEAR(point->z(), 28, 1e-12);
  const Vector3d shown = Ndc(camera, *point);
  EXPECT_NEAR(shown[0], 0.5, 1e-12);
  EXPECT_NEAR(shown[1], -0.25, 1e-12);
  EXPECT_FALSE(UnprojectNdcAtDepth(camera, 0, 0, -1));
  EXPECT_FALSE(UnprojectNdcAtDepth(SceneCamera(), 0, 0, 1));
}

TEST(SceneCamera, ACopyKeepsItsOwnDistance) {
  SceneCamera camera = Perspective({0, 0, 10});
  camera.projection.viewDistance = 2000;
  camera.projection.fov = 60;
  const SceneCamera copy = camera;
  EXPECT_EQ(copy.projection.viewDistance, 0);
  EXPECT_EQ(copy.projection.fov, 60);
  EXPECT_EQ(copy.Node(), camera.Node());
  // From further away, but magnified: what lies at the eye's old place looks the same.
  EXPECT_NE(copy.GetViewProjectionMatrix(), camera.GetViewProjectionMatrix());
}

TEST(SceneCamera, KeepsItsNodeWhenGivenNone) {
  SceneCamera camera = Perspective({0, 0, 10});
  camera.AttatchNode(nullptr);
  EXPECT_EQ(camera.GetPosition(), (Vector3d{0, 0, 10}));
  EXPECT_EQ(SceneCamera().GetDirection(), (Vector3d{0, 0, -1}));
  EXPECT_EQ(SceneCamera().GetAxes(), Matrix3d::Identity());
}

}  // namespace
}  // namespace zadaradud
