#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneMesh;

// Whether a drawn thing takes part in the planar reflection, and as what.
enum class ReflectionClass : std::uint8_t { None = 0, Image = 1, Model = 2, Particle = 3, Text = 4 };

// Marks a material without a shadow caster in SceneNode::shadowSlots.
inline constexpr std::uint32_t kNoShadowCasterSlot = 0xFFFFFFFF;

// One node of the scene tree: every layer, camera, light, sound and effect pass is one. It places itself relative to
// its parent and keeps its place in the world lazily: a change marks the subtree, and the matrix is worked out when
// somebody asks for it.
//
// Used by one thread at a time: the one that builds the scene, then the render thread. Held by shared pointers; the
// parent is not owned and forgets itself in its children when it goes.
class SceneNode {
 public:
  SceneNode() = default;
  explicit SceneNode(std::string name, const Vector3f& translate = {}, const Vector3f& scale = {1, 1, 1},
                     const Vector3f& rotation = {});
  ~SceneNode();
  SceneNode(const SceneNode&) = delete;
  SceneNode& operator=(const SceneNode&) = delete;

  // Translation * Rz * Ry * Rx * scale, with the angles in radians.
  static Matrix4d LocalTransOf(const Vector3f& translate, const Vector3f& scale, const Vector3f& rotation);

  const Vector3f& Translate() const { return translate_; }
  const Vector3f& Scale() const { return scale_; }
  const Vector3f& Rotation() const { return rotation_; }  // about X, Y and Z, in radians

  // All of them leave the node clean when the new value is next to equal to the old one.
  void SetTranslate(const Vector3f& translate);
  void SetScale(const Vector3f& scale);
  void SetRotation(const Vector3f& rotation);
  void SetTransformFromMatrix(const Matrix4d& m);

  // Takes its place in the world without the parent's.
  void SetAbsolute(bool absolute);
  bool Absolute() const { return absolute_; }
  // Comes before the node's own transform: the puppet bone that the node hangs on.
  void SetLocalPreTransform(const std::optional<Matrix4d>& m);
  const std::optional<Matrix4d>& LocalPreTransform() const;
  // Replaces the node's own transform in the frame that its children are placed in.
  void SetChildFrame(const std::optional<Matrix4d>& m);
  const std::optional<Matrix4d>& ChildFrame() const;

  Matrix4d GetLocalTrans() const;
  // Brings the matrices of the node, and first of its ancestors, up to date. The getters below do so by themselves.
  void UpdateTrans() const {
    if (dirty_) UpdateFromRoot();
  }
  const Matrix4d& WorldTrans() const {
    UpdateTrans();
    return worldTrans_;
  }
  const Matrix4d& ChildBase() const;  // the frame that the children are placed in
  // The place in the world moved by drawOffset: where the node is seen as long as the pointer moves nothing.
  Matrix4d ShownTrans() const;
  // What the node is drawn with: renderOverride, or where it is shown.
  Matrix4d RenderTrans() const { return renderOverride ? *renderOverride : ShownTrans(); }

  // Moves the node, and all below it that do not keep to the screen themselves, wherever they are drawn. Without an
  // offset it goes with its parent again.
  void KeepToScreen(const std::optional<Vector3f>& offset);
  bool KeepsToScreen() const { return keepsToScreen_; }

  // Marks the node and everything below it; costs nothing when it is marked already.
  void MarkTransDirty();
  bool TransDirty() const { return dirty_; }

  SceneNode* Parent() const { return parent_; }
  const std::vector<std::shared_ptr<SceneNode>>& Children() const { return children_; }  // in drawing order
  void AppendChild(std::shared_ptr<SceneNode> child);                                    // null is ignored
  // Puts the child before the one at index, or last.
  void InsertChild(std::size_t index, std::shared_ptr<SceneNode> child);
  // Takes the child out of this node and gives it back; null for a node that is no child of it.
  std::shared_ptr<SceneNode> RemoveChild(const SceneNode* child);
  // True when the node and all its ancestors are visible.
  bool VisibleInTree() const;

  void AddMesh(std::shared_ptr<SceneMesh> newMesh) { mesh = std::move(newMesh); }
  void SetCamera(std::string_view newCamera) {
    if (camera != newCamera) camera = newCamera;
  }

 private:
  // What few nodes have, apart from what every moved node is read for.
  struct Frames {
    std::optional<Matrix4d> localPreTransform;
    std::optional<Matrix4d> child;
    Matrix4d childBase;  // the child frame's place in the world
  };

  // Sine and cosine of an angle. They are worked out when the angle changes, not when the node moves.
  struct Turn {
    double sin = 0;
    double cos = 1;
  };
  using Turns = std::array<Turn, 3>;
  static Turn TurnBy(float angle);
  static Matrix4d Compose(const Vector3f& translate, const Vector3f& scale, const Turns& turns);

  void UpdateFromRoot() const;
  void Recompute() const;
  void LocalChanged();
  Vector3f DrawOffsetFromAbove() const { return parent_ && !absolute_ ? parent_->drawOffset : Vector3f{}; }
  void FollowDrawOffset();

  // What a frame reads of every moved node lies together.
  mutable bool dirty_ = true;
  mutable bool localDirty_ = true;
  bool absolute_ = false;
  bool keepsToScreen_ = false;

 public:
  struct DrawFlags {
    std::uint8_t sortClass : 2 = 0;        // 0 not sorted, 1 sorted by depth, 2 after all that are sorted
    std::uint8_t positionWatched : 1 = 0;  // the draw order depends on where the node is, or what hangs on it
    std::uint8_t positionChanged : 1 = 0;  // it moved since the last sort; set on the root of the tree as well
    std::uint8_t passthrough : 1 = 0;      // counts towards how deep layers may be nested
  } drawFlags;

 private:
  SceneNode* parent_ = nullptr;
  std::vector<std::shared_ptr<SceneNode>> children_;
  std::unique_ptr<Frames> frames_;  // null without any
  Vector3f translate_;
  Vector3f scale_{1, 1, 1};
  Vector3f rotation_;
  Turns turns_;
  mutable Matrix4d local_ = Matrix4d::Identity();
  mutable Matrix4d worldTrans_ = Matrix4d::Identity();

 public:
  bool visible = true;             // with its subtree; VisibleInTree asks the ancestors too
  bool suppressOwnDraw = false;    // not drawn itself; its chain of effects starts from a cleared input
  bool compositeOnly = false;      // drawn into layer composites, never into the scene's output
  bool hasLayerComposite = false;  // has a composite target of its own, so it draws even while hidden
  bool noCopyBackground = false;   // its effects do not see what lies behind the layer
  bool omitWhileHidden = true;     // a hidden subtree is left out of the render graph; off once a script may show it
  bool updateWhileHidden = false;  // its particles go on while it is hidden
  bool castShadow = false;
  ReflectionClass reflectionClass = ReflectionClass::None;
  bool excludedFromReflection = false;

  std::int32_t id = 0;  // the layer's object id; 0 for none
  std::string name;     // what the runtime context looks nodes up by
  std::string camera;   // the scene camera that draws it; empty for the scene's main camera
  std::shared_ptr<SceneMesh> mesh;

  std::optional<Matrix4d> renderOverride;  // drawn with this, wherever the node is
  Vector3f drawOffset;                     // how far a text that keeps to the screen moves it; see KeepToScreen
  Vector2f parallaxDepth{1, 1};
  bool parallaxDepthSet = false;           // given by the layer, so it does not follow its passes
  std::int32_t attachmentIndex = -1;       // the puppet attachment that it hangs on
  std::vector<std::uint32_t> shadowSlots;  // per material its shadow caster's index in the mesh; empty for none

  // The layer's sprite sheet, as scripts command it and the shader value updater reports back.
  bool spriteControlled = false;  // plays by itself instead of by the scene's clock
  bool spritePlaying = true;
  bool spriteCommandHold = false;         // the command: stay at the frame, or go to spriteCommandFrame
  std::uint64_t spriteCommandSerial = 0;  // raised by every command
  std::int64_t spriteCommandFrame = 0;
  std::uint64_t spriteAppliedSerial = 0;  // the last command that was carried out
  double spriteRate = 1;
  double spriteFrame = 0;
  bool spriteFrameKnown = false;
};

// Whether a new translation, scale or rotation is worth writing: repeated updates with the same value are not.
bool Differs(const Vector3f& a, const Vector3f& b);

}  // namespace zadaradud
