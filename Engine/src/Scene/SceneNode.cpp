#include "Scene/SceneNode.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zadaradud {
namespace {

const std::optional<Matrix4d> noFrame;

// frame * local for a local matrix whose last row is 0, 0, 0, 1, which saves a quarter of the work.
// Written straight to where it stays: a copy would have to wait for every number.
void Place(const Matrix4d& frame, const Matrix4d& local, Matrix4d& __restrict m) {
  for (int c = 0; c < 4; ++c) {
    const double x = local(0, c), y = local(1, c), z = local(2, c);
    for (int r = 0; r < 4; ++r) m(r, c) = frame(r, 0) * x + frame(r, 1) * y + frame(r, 2) * z;
  }
  for (int r = 0; r < 4; ++r) m(r, 3) += frame(r, 3);
}

float SquaredLength(float x, float y, float z) { return x * x + y * y + z * z; }

}  // namespace

bool Differs(const Vector3f& a, const Vector3f& b) {
  const float apart = SquaredLength(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
  return apart > 1e-12f * SquaredLength(a[0], a[1], a[2]) || apart > 1e-12f * SquaredLength(b[0], b[1], b[2]);
}

SceneNode::SceneNode(std::string nodeName, const Vector3f& translate, const Vector3f& scale, const Vector3f& rotation)
    : translate_(translate),
      scale_(scale),
      rotation_(rotation),
      turns_{TurnBy(rotation[0]), TurnBy(rotation[1]), TurnBy(rotation[2])},
      name(std::move(nodeName)) {}

SceneNode::~SceneNode() {
  // A tree may be deeper than the stack, so nodes that nobody else holds are emptied before they go.
  std::vector<std::shared_ptr<SceneNode>> released;
  const auto release = [&released](SceneNode& node) {
    for (std::shared_ptr<SceneNode>& child : node.children_) {
      if (child->parent_ == &node) child->parent_ = nullptr;
      if (child.use_count() == 1 && !child->children_.empty()) released.push_back(std::move(child));
    }
    node.children_.clear();
  };
  release(*this);
  while (!released.empty()) {
    const std::shared_ptr<SceneNode> node = std::move(released.back());
    released.pop_back();
    release(*node);
  }
}

SceneNode::Turn SceneNode::TurnBy(float angle) {
  if (angle == 0) return {};  // most nodes are not turned at all
  return {std::sin(static_cast<double>(angle)), std::cos(static_cast<double>(angle))};
}

Matrix4d SceneNode::LocalTransOf(const Vector3f& translate, const Vector3f& scale, const Vector3f& rotation) {
  return Compose(translate, scale, {TurnBy(rotation[0]), TurnBy(rotation[1]), TurnBy(rotation[2])});
}

inline Matrix4d SceneNode::Compose(const Vector3f& translate, const Vector3f& scale, const Turns& turns) {
  const auto& [x, y, z] = turns;
  const double sx = scale[0], sy = scale[1], sz = scale[2];
  return {y.cos * z.cos * sx,
          y.cos * z.sin * sx,
          -y.sin * sx,
          0,
          (y.sin * z.cos * x.sin - z.sin * x.cos) * sy,
          (y.sin * z.sin * x.sin + z.cos * x.cos) * sy,
          y.cos * x.sin * sy,
          0,
          (y.sin * z.cos * x.cos + x.sin * z.sin) * sz,
          (y.sin * z.sin * x.cos - z.cos * x.sin) * sz,
          y.cos * x.cos * sz,
          0,
          translate[0],
          translate[1],
          translate[2],
          1};
}

void SceneNode::SetTranslate(const Vector3f& translate) {
  if (!Differs(translate, translate_)) return;
  translate_ = translate;
  LocalChanged();
}

void SceneNode::SetScale(const Vector3f& scale) {
  if (!Differs(scale, scale_)) return;
  scale_ = scale;
  LocalChanged();
}

void SceneNode::SetRotation(const Vector3f& rotation) {
  if (!Differs(rotation, rotation_)) return;
  for (int axis = 0; axis < 3; ++axis)
    if (rotation[axis] != rotation_[axis]) turns_[axis] = TurnBy(rotation[axis]);
  rotation_ = rotation;
  LocalChanged();
}

void SceneNode::SetTransformFromMatrix(const Matrix4d& m) {
  double sx = linalg::Norm(linalg::Linear(m).Column(0));
  const double sy = linalg::Norm(linalg::Linear(m).Column(1));
  const double sz = linalg::Norm(linalg::Linear(m).Column(2));
  if (linalg::Determinant(linalg::Linear(m)) < 0) sx = -sx;
  const auto element = [&m](int row, int col, double scale, double fallback) {
    return std::abs(scale) > 1e-12 ? m(row, col) / scale : fallback;
  };

  const double r20 = element(2, 0, sx, 0);
  Vector3d rotation{0, std::asin(std::clamp(-r20, -1.0, 1.0)), 0};
  if (std::abs(r20) >= 0.999999999) {
    rotation[0] = std::atan2(-element(1, 2, sz, 0), element(1, 1, sy, 1));
  } else {
    rotation[0] = std::atan2(element(2, 1, sy, 0), element(2, 2, sz, 1));
    rotation[2] = std::atan2(element(1, 0, sx, 0), element(0, 0, sx, 1));
  }

  SetTranslate(Vector3d{m(0, 3), m(1, 3), m(2, 3)}.Cast<float>());
  SetScale(Vector3d{sx, sy, sz}.Cast<float>());
  SetRotation(rotation.Cast<float>());
}

void SceneNode::SetAbsolute(bool absolute) {
  if (absolute == absolute_) return;
  absolute_ = absolute;
  FollowDrawOffset();
  MarkTransDirty();
}

void SceneNode::SetLocalPreTransform(const std::optional<Matrix4d>& m) {
  if (m && !frames_) frames_ = std::make_unique<Frames>();
  if (frames_) frames_->localPreTransform = m;
  LocalChanged();
}

const std::optional<Matrix4d>& SceneNode::LocalPreTransform() const {
  return frames_ ? frames_->localPreTransform : noFrame;
}

void SceneNode::SetChildFrame(const std::optional<Matrix4d>& m) {
  if (m && !frames_) frames_ = std::make_unique<Frames>();
  if (frames_) frames_->child = m;
  MarkTransDirty();
}

const std::optional<Matrix4d>& SceneNode::ChildFrame() const { return frames_ ? frames_->child : noFrame; }

Matrix4d SceneNode::GetLocalTrans() const {
  const Matrix4d local = Compose(translate_, scale_, turns_);
  const std::optional<Matrix4d>& before = LocalPreTransform();
  return before ? *before * local : local;
}

const Matrix4d& SceneNode::ChildBase() const {
  UpdateTrans();
  return ChildFrame() ? frames_->childBase : worldTrans_;
}

Matrix4d SceneNode::ShownTrans() const {
  if (std::ranges::none_of(drawOffset.data, [](float v) { return std::abs(v) > 1e-5f; })) return WorldTrans();
  Matrix4d m = WorldTrans();
  for (int i = 0; i < 3; ++i) m(i, 3) += drawOffset[i];
  return m;
}

void SceneNode::KeepToScreen(const std::optional<Vector3f>& offset) {
  keepsToScreen_ = offset.has_value();
  drawOffset = offset.value_or(DrawOffsetFromAbove());
  for (const std::shared_ptr<SceneNode>& child : children_) child->FollowDrawOffset();
}

void SceneNode::FollowDrawOffset() {
  if (keepsToScreen_ || drawOffset == DrawOffsetFromAbove()) return;
  std::vector<SceneNode*> open{this};
  while (!open.empty()) {
    SceneNode& node = *open.back();
    open.pop_back();
    node.drawOffset = node.DrawOffsetFromAbove();
    for (const std::shared_ptr<SceneNode>& child : node.children_)
      if (!child->keepsToScreen_) open.push_back(child.get());
  }
}

void SceneNode::UpdateFromRoot() const {
  if (!parent_ || !parent_->dirty_) return Recompute();
  static thread_local std::vector<const SceneNode*> path;  // kept, so that frames allocate nothing
  for (const SceneNode* node = this; node && node->dirty_; node = node->parent_) path.push_back(node);
  for (; !path.empty(); path.pop_back()) path.back()->Recompute();
}

void SceneNode::Recompute() const {
  if (localDirty_) {
    local_ = Compose(translate_, scale_, turns_);
    if (const std::optional<Matrix4d>& before = LocalPreTransform()) local_ = *before * local_;
    localDirty_ = false;
  }
  const Matrix4d* frame = nullptr;
  if (parent_) frame = parent_->ChildFrame() ? &parent_->frames_->childBase : &parent_->worldTrans_;
  if (!frame || absolute_)
    worldTrans_ = local_;
  else if (LocalPreTransform())
    worldTrans_ = *frame * local_;
  else
    Place(*frame, local_, worldTrans_);
  if (const std::optional<Matrix4d>& child = ChildFrame()) frames_->childBase = frame ? *frame * *child : *child;
  dirty_ = false;
}

void SceneNode::LocalChanged() {
  localDirty_ = true;
  if (drawFlags.positionWatched && !drawFlags.positionChanged) {
    SceneNode* root = this;
    while (root->parent_) root = root->parent_;
    drawFlags.positionChanged = root->drawFlags.positionChanged = 1;
  }
  MarkTransDirty();
}

void SceneNode::MarkTransDirty() {
  // What lies below a marked node is marked as well, so the walk ends at the first one.
  if (dirty_) return;
  dirty_ = true;
  if (children_.empty()) return;
  // The walk mostly waits for memory. Level by level, what it reads next is on its way meanwhile.
  static thread_local std::vector<SceneNode*> kept;
  std::vector<SceneNode*>& parents = kept;
  parents.push_back(this);
  for (std::size_t i = 0; i < parents.size(); ++i) {
    const std::vector<std::shared_ptr<SceneNode>>& children = parents[i]->children_;
    for (const std::shared_ptr<SceneNode>& child : children) __builtin_prefetch(child.get());
    for (const std::shared_ptr<SceneNode>& child : children) {
      if (child->dirty_) continue;
      child->dirty_ = true;
      __builtin_prefetch(child->children_.data());
      if (!child->children_.empty()) parents.push_back(child.get());
    }
  }
  parents.clear();
}

void SceneNode::AppendChild(std::shared_ptr<SceneNode> child) { InsertChild(children_.size(), std::move(child)); }

void SceneNode::InsertChild(std::size_t index, std::shared_ptr<SceneNode> child) {
  if (!child) return;
  child->parent_ = this;
  child->MarkTransDirty();
  child->FollowDrawOffset();
  children_.insert(children_.begin() + static_cast<std::ptrdiff_t>(std::min(index, children_.size())),
                   std::move(child));
}

std::shared_ptr<SceneNode> SceneNode::RemoveChild(const SceneNode* child) {
  const auto it = std::ranges::find(children_, child, &std::shared_ptr<SceneNode>::get);
  if (it == children_.end()) return nullptr;
  std::shared_ptr<SceneNode> removed = std::move(*it);
  children_.erase(it);
  if (removed->parent_ == this) {
    removed->parent_ = nullptr;
    removed->MarkTransDirty();
  }
  return removed;
}

bool SceneNode::VisibleInTree() const {
  for (const SceneNode* node = this; node; node = node->parent_)
    if (!node->visible) return false;
  return true;
}

}  // namespace zadaradud
