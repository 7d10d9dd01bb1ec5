#include <eigen3/Eigen/Geometry>
#include <random>

#include "Runtime/DynamicValue.h"
#include "Runtime/Settings/ScalarAnimation.h"
#include "Scene/SceneNode.h"
#include "Tests/SideBySide/Allocations.h"
#include "Tests/SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

constexpr std::size_t nodeCount = 10'000;
constexpr std::size_t valueCount = 10'000;
constexpr std::size_t movedCount = nodeCount / 10;  // each by a curve of its own

// The tree as a bare array would hold it: parents before children, and for each frame the nodes that it touches.
struct PlainNode {
  std::size_t parent = 0;
  Eigen::Vector3d translate, scale, rotation;
  Eigen::Affine3d local, world;

  void Compose() {
    local = Eigen::Translation3d(translate) * Eigen::AngleAxisd(rotation.z(), Eigen::Vector3d::UnitZ()) *
            Eigen::AngleAxisd(rotation.y(), Eigen::Vector3d::UnitY()) *
            Eigen::AngleAxisd(rotation.x(), Eigen::Vector3d::UnitX()) * Eigen::Scaling(scale);
  }
};

// A frame in which every live value is assigned anew, curves move and turn a tenth of the nodes, and all of them are
// drawn. Beside it stands the matrix work alone.
SIDE_BY_SIDE("scene-graph") {
  std::mt19937 engine(3);
  std::uniform_real_distribution<float> number(0.1f, 1);
  const auto vector = [&] { return Vector3f{number(engine), number(engine), number(engine)}; };

  std::vector<std::shared_ptr<SceneNode>> nodes;
  std::vector<PlainNode> plain(nodeCount);
  for (std::size_t i = 0; i < nodeCount; ++i) {
    const Vector3f translate = vector(), scale = vector(), rotation = vector();
    nodes.push_back(std::make_shared<SceneNode>("", translate, scale, rotation));
    plain[i].parent = i == 0 ? 0 : engine() % i;
    plain[i].translate = {translate[0], translate[1], translate[2]};
    plain[i].scale = {scale[0], scale[1], scale[2]};
    plain[i].rotation = {rotation[0], rotation[1], rotation[2]};
    plain[i].Compose();
    plain[i].world = i == 0 ? plain[i].local : plain[plain[i].parent].world * plain[i].local;
    if (i > 0) nodes[plain[i].parent]->AppendChild(nodes[i]);
  }

  std::vector<std::size_t> moved(movedCount), touched;
  std::vector<bool> changed(nodeCount);
  for (std::size_t& i : moved) changed[i = engine() % (nodeCount - 1) + 1] = true;
  for (std::size_t i = 1; i < nodeCount; ++i) {
    if (changed[plain[i].parent]) changed[i] = true;
    if (changed[i]) touched.push_back(i);
  }

  // Every second curve is bent by handles.
  std::vector<ScalarAnimationPlayback> curves;
  std::vector<DynamicValue> values(valueCount);
  for (std::size_t i = 0; i < movedCount; ++i) {
    const ScalarAnimationKeyframe::Handle back{-8, 0.5, i % 2 == 0}, front{12, -0.5, i % 2 == 0};
    ScalarAnimation curve{.fps = 30, .mode = ScalarAnimationMode::Loop};
    for (int key = 0; key < 6; ++key) curve.keyframes.push_back({key * 30.0, number(engine), back, front});
    curves.emplace_back(std::move(curve));
    curves[i].frame = number(engine) * 150;
    values[i].listen([node = nodes[moved[i]].get()](const DynamicValue& value) {
      node->SetTranslate({value.getFloat(), 1, 2});
      node->SetRotation({0.5f, value.getFloat(), 0.25f});
    });
  }

  const auto frame = [&] {
    for (std::size_t i = 0; i < movedCount; ++i) {
      curves[i].Advance(1 / 60.0);
      values[i].update(curves[i].Value());
    }
    for (std::size_t i = movedCount; i < valueCount; ++i) values[i].update(0.5f);
    for (const std::shared_ptr<SceneNode>& node : nodes) side_by_side::keep(node->WorldTrans());
  };
  for (int i = 0; i < 10; ++i) frame();  // the first ones make room for the walks down the tree
  side_by_side::expectNoAllocations(frame);

  float step = 0;
  side_by_side::compare(
      frame,
      [&] {
        step += 0.01f;
        for (const std::size_t i : moved) {
          plain[i].translate = {step, 1, 2};
          plain[i].rotation = {0.5, step, 0.25};
          plain[i].Compose();
        }
        for (const std::size_t i : touched) plain[i].world = plain[plain[i].parent].world * plain[i].local;
        for (const PlainNode& node : plain) side_by_side::keep(node.world);
      },
      101);
}

}  // namespace
}  // namespace zadaradud
