#include <eigen3/Eigen/Dense>

#include "Scene/Parse/WPShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Tests/SideBySide/Allocations.h"
#include "Tests/SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

// A frame of 300 moved layers: their built-in uniforms, beside the same matrices worked out with Eigen.
SIDE_BY_SIDE("uniforms") {
  constexpr std::size_t kDraws = 300;
  Scene scene;
  auto camera = std::make_shared<SceneCamera>();
  camera->projection = {.width = 1920, .height = 1080, .nearZ = -5000, .farZ = 5000};
  camera->AttatchNode(std::make_shared<SceneNode>("", Vector3f{960, 540, 0}));
  scene.cameras["global"] = camera;
  scene.mainCamera = camera.get();
  WPShaderValueUpdater updater(scene, std::chrono::system_clock::now);
  updater.cameraParallax = true;

  std::vector<std::shared_ptr<SceneNode>> nodes;
  for (std::size_t i = 0; i < kDraws; ++i) {
    const SceneNode& node = *nodes.emplace_back(std::make_shared<SceneNode>("", Vector3f{float(i), 10, 0}));
    nodes.back()->AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
    nodes.back()->mesh->AddMaterial({});
    scene.sceneGraph->AppendChild(nodes.back());
    WPShaderValueData data;
    data.parallaxDepth = {0.5f, 0.5f};
    updater.SetNodeData(nodes.back().get(), data);
    updater.InitUniforms(nodes.back().get(), [](std::string_view name) {
      return name == "g_ModelMatrix" || name == "g_ModelMatrixInverse" || name == "g_ModelViewProjectionMatrix" ||
             name == "g_ModelViewProjectionMatrixInverse" || name == "g_Time" || name == "g_PointerPosition";
    });
    side_by_side::keep(node);
  }

  IShaderValueUpdater::Sprites sprites;
  std::vector<std::array<float, 72>> blocks(kDraws);
  const auto frame = [&] {
    updater.BeginDraw();
    for (std::size_t i = 0; i < kDraws; ++i) {
      float* to = blocks[i].data();
      updater.UpdateUniforms(nodes[i].get(), sprites, [&to](std::string_view, const ShaderValue& value) {
        to = std::copy(value.data(), value.data() + value.size(), to);
      });
    }
    updater.EndDraw();
  };
  frame();
  side_by_side::expectNoAllocations(frame);

  const Eigen::Matrix4d viewProjection = Eigen::Map<const Eigen::Matrix4d>(camera->GetViewProjectionMatrix().data);
  const auto withEigen = [&] {
    for (std::size_t i = 0; i < kDraws; ++i) {
      Eigen::Matrix4d model = Eigen::Map<const Eigen::Matrix4d>(nodes[i]->WorldTrans().data);
      model(0, 3) += (model(0, 3) - 960) * 0.25;
      model(1, 3) += (model(1, 3) - 540) * 0.25;
      const Eigen::Matrix4d whole = viewProjection * model;
      const auto store = [&](std::size_t at, const Eigen::Matrix4d& m) {
        Eigen::Map<Eigen::Matrix4f>(blocks[i].data() + at) = m.cast<float>();
      };
      store(0, model);
      store(16, model.inverse());
      store(32, whole);
      store(48, whole.inverse());
    }
  };
  side_by_side::compare(
      [&] {
        for (int i = 0; i < 20; ++i) frame();
      },
      [&] {
        for (int i = 0; i < 20; ++i) {
          withEigen();
          side_by_side::keep(blocks);
        }
      },
      31);
}

}  // namespace
}  // namespace zadaradud
