#include <eigen3/Eigen/Dense>

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "Tests/SideBySide/Allocations.h"
#include "Tests/SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

constexpr std::size_t kDraws = 300;

// What the shaders read: each draw's values, one after the other as they are handed over.
using Blocks = std::vector<std::array<float, 72>>;

IShaderValueUpdater::SetUniform Into(float*& to) {
  return [&to](std::string_view, const ShaderValue& value) {
    value.CopyTo(to);
    to += value.size();
  };
}

// The scene as a person would hold it for Eigen.
struct Frame {
  Eigen::Matrix4d viewProjection;
  Eigen::Vector2d pointer, eye;
  float time;
};

// Where the layer stands, how it is seen, and the way back of both.
void HandOverWithEigen(const Frame& frame, const Matrix4d& world, const Vector2f& depth,
                       const IShaderValueUpdater::SetUniform& set) {
  using Matrix = Eigen::Matrix4d;
  static ShaderValue value;
  const auto hand = [&set](std::string_view name, const auto& floats) {
    value.Assign(std::span(floats.data(), static_cast<std::size_t>(floats.size())));
    set(name, value);
  };
  hand("g_Time", std::array{frame.time});
  hand("g_PointerPosition", Eigen::Vector2f(frame.pointer.cast<float>()));

  Matrix model(world.data);
  const Eigen::Vector2d pulled = (Eigen::Vector2d(0.5, -0.5) + frame.pointer.cwiseProduct(Eigen::Vector2d(-1, 1)))
                                     .cwiseProduct(Eigen::Vector2d(1920, 1080)) *
                                 0.5;
  const Eigen::Vector2d place = model.block<2, 1>(0, 3);
  model.block<2, 1>(0, 3) +=
      (place + pulled - frame.eye).cwiseProduct(Eigen::Vector2f(depth.data).cast<double>()) * 0.5;
  hand("g_ModelMatrix", Eigen::Matrix4f(model.cast<float>()));
  const Matrix projected = frame.viewProjection * model;
  hand("g_ModelViewProjectionMatrix", Eigen::Matrix4f(projected.cast<float>()));
  hand("g_ModelMatrixInverse", Eigen::Matrix4f(model.inverse().cast<float>()));
  hand("g_ModelViewProjectionMatrixInverse", Eigen::Matrix4f(projected.inverse().cast<float>()));
}

bool Agree(const Blocks& a, const Blocks& b) {
  for (std::size_t i = 0; i < kDraws; ++i)
    for (std::size_t k = 0; k < a[i].size(); ++k)
      if (std::abs(a[i][k] - b[i][k]) > 1e-5f * std::max(1.0f, std::abs(a[i][k]))) return false;
  return true;
}

// A frame of 300 layers that the pointer moves. Both sides give the same values to the same receiver.
SIDE_BY_SIDE("uniforms") {
  Scene scene;
  auto camera = std::make_shared<SceneCamera>();
  camera->projection = {.width = 1920, .height = 1080, .nearZ = -5000, .farZ = 5000};
  camera->AttatchNode(std::make_shared<SceneNode>("", Vector3f{960, 540, 0}));
  scene.cameras["global"] = camera;
  scene.mainCamera = camera.get();
  WPShaderValueUpdater updater(scene, std::chrono::system_clock::now);
  updater.cameraParallax = true;
  updater.cameraParallaxDelay = 0;
  updater.MouseInput(0.3, 0.8);
  updater.FrameBegin();

  std::vector<std::shared_ptr<SceneNode>> nodes;
  std::vector<Vector2f> depths;
  for (std::size_t i = 0; i < kDraws; ++i) {
    const auto& node = nodes.emplace_back(std::make_shared<SceneNode>("", Vector3f{float(i), 10, 0}));
    node->AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
    node->mesh->AddMaterial({});
    scene.sceneGraph->AppendChild(node);
    WPShaderValueData data;
    data.parallaxDepth = depths.emplace_back(Vector2f{0.1f, 0.2f} * float(i % 5 + 1));
    updater.SetNodeData(node.get(), data);
    updater.InitUniforms(node.get(),
                         {BuiltIn::ModelMatrix, BuiltIn::ModelMatrixInverse, BuiltIn::ModelViewProjectionMatrix,
                          BuiltIn::ModelViewProjectionMatrixInverse, BuiltIn::Time, BuiltIn::PointerPosition});
  }

  IShaderValueUpdater::Sprites sprites;
  Blocks ours(kDraws), theirs(kDraws);
  const auto frame = [&] {
    updater.BeginDraw();
    for (std::size_t i = 0; i < kDraws; ++i) {
      float* to = ours[i].data();
      updater.UpdateUniforms(nodes[i].get(), sprites, Into(to));
    }
    updater.EndDraw();
  };
  const auto frameWithEigen = [&] {
    const Frame shared{Eigen::Matrix4d(camera->GetViewProjectionMatrix().data), {0.3f, 0.8f}, {960, 540}, 0};
    for (std::size_t i = 0; i < kDraws; ++i) {
      float* to = theirs[i].data();
      HandOverWithEigen(shared, nodes[i]->WorldTrans(), depths[i], Into(to));
    }
  };
  frame();
  side_by_side::expectNoAllocations(frame);
  frameWithEigen();
  if (!Agree(ours, theirs)) throw std::runtime_error("the two sides do not do the same work");

  side_by_side::compare(
      [&] {
        for (int i = 0; i < 20; ++i) frame();
      },
      [&] {
        for (int i = 0; i < 20; ++i) frameWithEigen();
      },
      31);
}

}  // namespace
}  // namespace zadaradud
