#include "Scene/SceneNode.h"

#include <gtest/gtest.h>

#include <eigen3/Eigen/Geometry>
#include <numbers>
#include <random>

#include "Scene/SceneMesh.h"

namespace zadaradud {
namespace {

constexpr float pi = std::numbers::pi_v<float>;

// The same tree, worked out from its definition every time, without any state that could be out of date.
Eigen::Matrix4d Own(const SceneNode& node) {
  const auto vector = [](const Vector3f& v) { return Eigen::Vector3d(v[0], v[1], v[2]); };
  Eigen::Affine3d m =
      Eigen::Translation3d(vector(node.Translate())) * Eigen::AngleAxisd(node.Rotation()[2], Eigen::Vector3d::UnitZ()) *
      Eigen::AngleAxisd(node.Rotation()[1], Eigen::Vector3d::UnitY()) *
      Eigen::AngleAxisd(node.Rotation()[0], Eigen::Vector3d::UnitX()) * Eigen::Scaling(vector(node.Scale()));
  if (!node.LocalPreTransform()) return m.matrix();
  return Eigen::Map<const Eigen::Matrix4d>(node.LocalPreTransform()->data) * m.matrix();
}

Eigen::Matrix4d Frame(const SceneNode* node);

Eigen::Matrix4d World(const SceneNode& node) {
  return node.Absolute() ? Own(node) : Eigen::Matrix4d(Frame(node.Parent()) * Own(node));
}

Eigen::Matrix4d Frame(const SceneNode* node) {
  if (!node) return Eigen::Matrix4d::Identity();
  if (!node->ChildFrame()) return World(*node);
  return Frame(node->Parent()) * Eigen::Map<const Eigen::Matrix4d>(node->ChildFrame()->data);
}

TEST(SceneNode, RandomEditsOfALargeTreeKeepEveryPlaceRight) {
  std::mt19937 engine(1);
  const auto index = [&engine](std::size_t n) { return std::uniform_int_distribution<std::size_t>(0, n - 1)(engine); };
  const auto vector = [&engine](float low, float high) {
    std::uniform_real_distribution<float> number(low, high);
    return Vector3f{number(engine), number(engine), number(engine)};
  };
  const auto matrix = [&] { return SceneNode::LocalTransOf(vector(-5, 5), vector(0.5f, 2), vector(-pi, pi)); };

  std::vector<std::shared_ptr<SceneNode>> nodes{std::make_shared<SceneNode>()};
  while (nodes.size() < 10'000) {
    nodes.push_back(std::make_shared<SceneNode>("", vector(-10, 10), vector(0.8f, 1.2f), vector(-pi, pi)));
    nodes[index(nodes.size() - 1)]->AppendChild(nodes.back());
  }

  for (int round = 0; round < 20; ++round) {
    for (int edit = 0; edit < 500; ++edit) {
      SceneNode& node = *nodes[index(nodes.size())];
      switch (index(8)) {
        case 0:
          node.SetTranslate(vector(-10, 10));
          break;
        case 1:
          node.SetScale(vector(0.8f, 1.2f));
          break;
        case 2:
          node.SetRotation(vector(-pi, pi));
          break;
        case 3:
          node.SetAbsolute(!node.Absolute());
          break;
        case 4:
          node.SetLocalPreTransform(node.LocalPreTransform() ? std::nullopt : std::optional(matrix()));
          break;
        case 5:
          node.SetChildFrame(node.ChildFrame() ? std::nullopt : std::optional(matrix()));
          break;
        case 6:
          node.WorldTrans();
          break;  // leaves some of the tree clean between the edits
        case 7: {
          const std::shared_ptr<SceneNode>& parent = nodes[index(nodes.size())];
          bool below = false;
          for (const SceneNode* n = parent.get(); n; n = n->Parent()) below |= n == &node;
          if (below || !node.Parent()) break;
          parent->AppendChild(node.Parent()->RemoveChild(&node));
          break;
        }
      }
    }
    for (const std::shared_ptr<SceneNode>& node : nodes) {
      const Eigen::Matrix4d expected = World(*node);
      ASSERT_TRUE(Eigen::Map<const Eigen::Matrix4d>(node->WorldTrans().data).isApprox(expected, 1e-9));
    }
  }
}

TEST(SceneNode, ATreeDeeperThanTheStackCanBeMovedReadAndDestroyed) {
  auto root = std::make_shared<SceneNode>();
  SceneNode* deepest = root.get();
  for (int i = 0; i < 100'000; ++i) {
    auto child = std::make_shared<SceneNode>("", Vector3f{1, 0, 0});
    SceneNode* const next = child.get();
    deepest->AppendChild(std::move(child));
    deepest = next;
  }
  EXPECT_EQ(deepest->WorldTrans()(0, 3), 100'000);
  root->SetTranslate({0, 7, 0});
  EXPECT_TRUE(deepest->TransDirty());
  EXPECT_EQ(deepest->WorldTrans()(1, 3), 7);
  root.reset();
}

TEST(SceneNode, EqualValuesLeaveItClean) {
  SceneNode node("", {3, 4, 0}, {2, 2, 2}, {1, 0, 0});
  node.drawFlags.positionWatched = 1;
  node.UpdateTrans();
  node.SetTranslate({3, 4, 0});
  node.SetTranslate({3.000001f, 4, 0});  // within a millionth of the vector's length
  node.SetScale({2, 2, 2});
  node.SetRotation({1, 0, 0});
  EXPECT_FALSE(node.TransDirty());
  EXPECT_FALSE(node.drawFlags.positionChanged);
  node.SetRotation({});
  EXPECT_TRUE(node.TransDirty());
}

TEST(SceneNode, AWatchedNodeTellsTheRootThatItMoved) {
  const auto root = std::make_shared<SceneNode>(), middle = std::make_shared<SceneNode>(),
             leaf = std::make_shared<SceneNode>();
  root->AppendChild(middle);
  middle->AppendChild(leaf);
  leaf->SetTranslate({1, 0, 0});
  EXPECT_FALSE(root->drawFlags.positionChanged);

  leaf->drawFlags.positionWatched = 1;
  leaf->SetTranslate({2, 0, 0});
  EXPECT_TRUE(leaf->drawFlags.positionChanged);
  EXPECT_FALSE(middle->drawFlags.positionChanged);
  EXPECT_TRUE(root->drawFlags.positionChanged);

  root->drawFlags.positionChanged = 0;  // the leaf has told already
  leaf->SetTranslate({3, 0, 0});
  EXPECT_FALSE(root->drawFlags.positionChanged);
  leaf->drawFlags.positionChanged = 0;
  leaf->SetScale({2, 2, 2});
  EXPECT_TRUE(root->drawFlags.positionChanged) << "what hangs on it moved";
}

TEST(SceneNode, TakesItsTransformFromAMatrix) {
  const struct {
    const char* name;
    Vector3f translate, scale, rotation;
    bool mirrored = false;
  } cases[] = {
      {"turned about all axes", {1, 2, 3}, {2, 3, 4}, {0.3f, -0.4f, 0.5f}},
      {"mirrored", {0, 0, 0}, {-2, 1, 1}, {0.1f, 0.2f, 0.3f}},
      {"upright about Y", {0, 0, 0}, {1, 1, 1}, {0.25f, pi / 2, 0}},
      {"flat", {5, 6, 7}, {1, 1, 0}, {0, 0, 0.5f}},
  };
  for (const auto& c : cases) {
    const Matrix4d wanted = SceneNode::LocalTransOf(c.translate, c.scale, c.rotation);
    SceneNode node;
    node.SetTransformFromMatrix(wanted);
    EXPECT_TRUE(linalg::IsApprox(node.WorldTrans(), wanted, 1e-6)) << c.name;
    EXPECT_EQ(node.Scale()[0] < 0, c.scale[0] < 0) << c.name;
  }
  SceneNode empty;
  empty.SetTransformFromMatrix(Matrix4d());
  EXPECT_EQ(empty.Scale(), Vector3f{});
  EXPECT_EQ(empty.Rotation(), Vector3f{});
}

TEST(SceneNode, IsDrawnWhereItsOverrideOrOffsetSays) {
  SceneNode node("", {1, 2, 3});
  node.drawOffset = {10, 0, 0};
  EXPECT_EQ(node.RenderTrans()(0, 3), 11);
  EXPECT_EQ(node.WorldTrans()(0, 3), 1);
  node.renderOverride = Matrix4d::Identity();
  EXPECT_EQ(node.RenderTrans(), Matrix4d::Identity());
}

TEST(SceneNode, WhatHangsOnATextThatKeepsToTheScreenGoesWithIt) {
  SceneNode clock;
  const auto icon = std::make_shared<SceneNode>(), shadow = std::make_shared<SceneNode>(),
             other = std::make_shared<SceneNode>(), screen = std::make_shared<SceneNode>();
  icon->AppendChild(shadow);
  clock.AppendChild(icon);
  clock.KeepToScreen(Vector3f{10, 0, 0});
  EXPECT_EQ(shadow->ShownTrans()(0, 3), 10);
  EXPECT_EQ(shadow->WorldTrans()(0, 3), 0) << "for scripts";

  icon->AppendChild(other);
  other->KeepToScreen(Vector3f{0, 7, 0});
  screen->SetAbsolute(true);
  icon->AppendChild(screen);
  clock.KeepToScreen(Vector3f{20, 0, 0});
  EXPECT_EQ(shadow->drawOffset, (Vector3f{20, 0, 0}));
  EXPECT_EQ(other->drawOffset, (Vector3f{0, 7, 0})) << "has a side of its own";
  EXPECT_EQ(screen->drawOffset, Vector3f{}) << "covers the screen anyway";
  other->KeepToScreen(std::nullopt);
  EXPECT_EQ(other->drawOffset, (Vector3f{20, 0, 0}));
  SceneNode elsewhere;
  elsewhere.AppendChild(clock.RemoveChild(icon.get()));
  EXPECT_EQ(shadow->drawOffset, Vector3f{});
}

TEST(SceneNode, ChildrenOutliveTheirParent) {
  auto parent = std::make_shared<SceneNode>();
  const auto child = std::make_shared<SceneNode>(), grandchild = std::make_shared<SceneNode>();
  parent->AppendChild(child);
  parent->AppendChild(nullptr);
  child->AppendChild(grandchild);
  EXPECT_EQ(parent->Children().size(), 1u);
  parent.reset();
  EXPECT_EQ(child->Parent(), nullptr);
  EXPECT_EQ(grandchild->Parent(), child.get());
}

}  // namespace
}  // namespace zadaradud
