#include "Scene/Parse/Layers/PassthroughCards.h"

#include <gmock/gmock.h>

#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::FloatEq;
using ::testing::Pointwise;

std::vector<float> Attribute(const SceneMesh& mesh, std::size_t offset, std::size_t count) {
  std::vector<float> values;
  const std::span<const float> floats = mesh.submeshes->front().vertexArrays.front().Data();
  for (std::size_t vertex = 0; vertex < 4; ++vertex)
    for (std::size_t i = 0; i < count; ++i) values.push_back(floats[vertex * 8 + offset + i]);
  return values;
}

TEST(PassthroughCards, ShowThePartOfTheCanvasThatTheyCover) {
  Scene scene;
  Matrix4d world = Matrix4d::Identity();
  world(0, 3) = 50;
  world(1, 3) = 100;
  const PassthroughCardShape shape{50, 100, 100, 200, true};
  const auto mesh = MakeQuadMesh({}, {}, MeshUpdate::Dynamic);
  LayOutPassthroughCard(*mesh, shape, world, scene);
  EXPECT_THAT(Attribute(*mesh, 0, 3), ElementsAre(-1, -1, 0, -1, 1, 0, 1, -1, 0, 1, 1, 0));
  EXPECT_THAT(Attribute(*mesh, 4, 2), ElementsAre(0, 1, 0, 0, 1, 1, 1, 0));

  // Only the middle of the scene is drawn, twice as large.
  scene.framed = true;
  scene.rasterWindow = {0.5, 0.5, 0, 0};
  LayOutPassthroughCard(*mesh, shape, world, scene);
  EXPECT_THAT(Attribute(*mesh, 4, 2), ElementsAre(0.25, 0.75, 0.25, 0.25, 0.75, 0.75, 0.75, 0.25));
}

TEST(PassthroughCards, ShowWhatTheCameraSeesBehindThem) {
  Scene scene;
  SceneCamera camera;
  camera.projection = {.width = 100, .height = 200, .nearZ = -1, .farZ = 1, .zoom = 2};
  camera.AttatchNode(std::make_shared<SceneNode>("", Vector3f{50, 100, 0}));
  scene.mainCamera = &camera;
  Matrix4d world = Matrix4d::Identity();
  world(0, 3) = 50;
  world(1, 3) = 100;
  PassthroughCardShape shape{12.5f, 25, 100, 200, true, true};
  const auto mesh = MakeQuadMesh({}, {}, MeshUpdate::Dynamic);
  LayOutPassthroughCard(*mesh, shape, world, scene);
  EXPECT_THAT(Attribute(*mesh, 4, 2), ElementsAre(0.25, 0.75, 0.25, 0.25, 0.75, 0.75, 0.75, 0.25));

  // From one unit away, a view of a right angle is two units wide.
  camera.projection = {.perspective = true, .fov = 90, .nearZ = 0.1, .farZ = 10};
  camera.Node()->SetTranslate({0, 0, 1});
  shape.halfWidth = shape.halfHeight = 0.5f;
  LayOutPassthroughCard(*mesh, shape, Matrix4d::Identity(), scene);
  EXPECT_THAT(Attribute(*mesh, 4, 2), Pointwise(FloatEq(), {0.25f, 0.75f, 0.25f, 0.25f, 0.75f, 0.75f, 0.75f, 0.25f}));
}

}  // namespace
}  // namespace zadaradud
