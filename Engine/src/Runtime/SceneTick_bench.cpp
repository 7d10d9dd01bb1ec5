#include <eigen3/Eigen/Geometry>

#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/NodeVec3Animation.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Tests/SideBySide/Allocations.h"
#include "Tests/SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

std::unique_ptr<DynamicValue> Live(const Vector3f& value) { return std::make_unique<DynamicValue>(value); }

// Every layer is bound in all that it has, and anchored to a corner; every tenth swings.
std::unique_ptr<Scene> SceneOf(int layers) {
  auto scene = std::make_unique<Scene>();
  scene->runtime = std::make_unique<SceneRuntimeContext>(SceneRuntimeBootstrap{});
  SceneRuntimeContext& context = *scene->runtime;
  context.AttachScene(scene.get());
  for (int i = 0; i < layers; ++i) {
    const std::string name = "a layer with a name of usual length, number " + std::to_string(i);
    const auto node = std::make_shared<SceneNode>(name);
    scene->sceneGraph->AppendChild(node);

    std::shared_ptr<NodeVec3Animation> swing;
    if (i % 10 == 0) {
      const ScalarAnimation curve{
          .fps = 30, .mode = ScalarAnimationMode::Mirror, .keyframes = {{0, 0, {}, {}}, {60, 1, {}, {}}}};
      swing = std::make_shared<NodeVec3Animation>();
      swing->clock = context.clocks->RegisterScalarAnimation(name, curve);
      swing->lanes[2] = curve;
    }
    context.nodeBindings->RegisterNodeVisibility(name, node.get(), std::make_unique<DynamicValue>(true));
    context.nodeBindings->RegisterNodeTranslate(name, node.get(), Live({1, 2, 3}), nullptr);
    context.nodeBindings->RegisterNodeScale(name, node.get(), Live({2, 2, 2}), nullptr);
    context.nodeBindings->RegisterNodeRotation(name, node.get(), Live({0, 0, 1}), swing);
    context.layers->RegisterNodeSize(name, {100, 50});
    context.nodes->FindLayer(name)->alignment.anchorText = "topleft";
  }
  return scene;
}

// A frame of a thousand layers beside ten frames of a hundred: the cost of a layer must not grow with their number.
SIDE_BY_SIDE("tick") {
  const std::unique_ptr<Scene> large = SceneOf(1000), small = SceneOf(100);
  const auto frame = [&] { large->runtime->Tick(1 / 60.0); };
  frame();
  side_by_side::expectNoAllocations(frame);
  side_by_side::compare(
      [&] {
        for (int i = 0; i < 10; ++i) frame();
      },
      [&] {
        for (int i = 0; i < 100; ++i) small->runtime->Tick(1 / 60.0);
      },
      101);
}

// A frame beside composing every layer's matrix anew in a plain loop, with the same tenth swinging.
SIDE_BY_SIDE("node-bindings") {
  const std::unique_ptr<Scene> scene = SceneOf(1000);
  struct PlainLayer {
    Eigen::Vector3d origin{1, 2, 3}, scale{2, 2, 2}, angles{0, 0, 1};
    Eigen::Affine3d world;
  };
  std::vector<PlainLayer> plain(1000);
  double time = 0;
  side_by_side::compare(
      [&] {
        scene->runtime->Tick(1 / 60.0);
        for (const std::shared_ptr<SceneNode>& node : scene->sceneGraph->Children())
          side_by_side::keep(node->WorldTrans());
      },
      [&] {
        time += 1 / 60.0;
        for (std::size_t i = 0; i < plain.size(); ++i) {
          PlainLayer& layer = plain[i];
          if (i % 10 == 0) layer.angles.z() = time;
          const Eigen::Quaterniond turn = Eigen::AngleAxisd(layer.angles.z(), Eigen::Vector3d::UnitZ()) *
                                          Eigen::AngleAxisd(layer.angles.y(), Eigen::Vector3d::UnitY()) *
                                          Eigen::AngleAxisd(layer.angles.x(), Eigen::Vector3d::UnitX());
          const Eigen::Vector3d toCentre(100 * layer.scale.x() / 2, -50 * layer.scale.y() / 2, 0);
          layer.world = Eigen::Translation3d(layer.origin + turn * toCentre) * turn * Eigen::Scaling(layer.scale);
          side_by_side::keep(layer.world);
        }
      },
      101);
}

}  // namespace
}  // namespace zadaradud
