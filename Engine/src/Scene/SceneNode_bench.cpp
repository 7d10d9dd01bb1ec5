#include "Scene/SceneNode.h"

#include <eigen3/Eigen/Geometry>
#include <random>

#include "Tests/SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

constexpr std::size_t nodeCount = 10'000;
constexpr std::size_t movedCount = nodeCount / 10;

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

// A frame in which a tenth of the nodes moves and turns, and all of them are drawn.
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

  float ourStep = 0, theirStep = 0;
  side_by_side::compare(
      [&] {
        ourStep += 0.01f;
        for (const std::size_t i : moved) {
          nodes[i]->SetTranslate({ourStep, 1, 2});
          nodes[i]->SetRotation({0.5f, ourStep, 0.25f});
        }
        for (const std::shared_ptr<SceneNode>& node : nodes) side_by_side::keep(node->WorldTrans());
      },
      [&] {
        theirStep += 0.01f;
        for (const std::size_t i : moved) {
          plain[i].translate = {theirStep, 1, 2};
          plain[i].rotation = {0.5, theirStep, 0.25};
          plain[i].Compose();
        }
        for (const std::size_t i : touched) plain[i].world = plain[plain[i].parent].world * plain[i].local;
        for (const PlainNode& node : plain) side_by_side::keep(node.world);
      },
      101);
}

}  // namespace
}  // namespace zadaradud
