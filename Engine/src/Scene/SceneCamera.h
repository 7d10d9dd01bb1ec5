#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneImageEffectLayer;
class SceneNode;

// Turns the place of a node and some settings into the matrices that a draw needs. Looks along the negative Z axis of
// its node; what it sees lies between -1 and 1 in x and y, and between 0 (near) and 1 (far) in depth. In perspective, a
// scaled node sees what others see: only flat views grow with their nodes.
// The matrices are kept until the node or a setting changes.
class SceneCamera {
 public:
  // What is copied from a camera to those linked with it.
  struct Projection {
    bool perspective = false;
    double aspect = 1.0;               // width over height
    double fov = 45.0;                 // from top to bottom, in degrees
    double width = 1.0, height = 1.0;  // of the orthographic view, in scene units
    double nearZ = 0.01f;
    double farZ = 1000.0;
    double zoom = 1.0;            // orthographic
    double viewDistance = 0;      // above 0 a perspective camera stands back by this much and magnifies
    double viewDistanceBias = 0;  // taken off the distance that it stands back

    friend bool operator==(const Projection&, const Projection&) = default;
  };

  // The matrices, and all they were computed from.
  struct Cache {
    bool valid = false;
    Matrix4d world;
    Vector3d offset;
    Projection projection;
    Matrix4d view;
    Matrix4d viewProjection;
  };

  SceneCamera() = default;
  // A copy keeps its own view distance.
  SceneCamera(const SceneCamera& other);
  SceneCamera& operator=(const SceneCamera& other);

  const Cache& Refresh() const;
  void Update() const { Refresh(); }

  Matrix4d NodeModel() const;
  Vector3d GetPosition() const;
  // As long as 1 and at right angles, however the node is scaled.
  Vector3d GetDirection() const { return -GetAxes().Column(2); }
  Vector3d GetUp() const { return GetAxes().Column(1); }
  Vector3d GetRight() const { return GetAxes().Column(0); }
  Matrix3d GetAxes() const;  // columns: right, up, and back (+Z)
  const Matrix4d& GetViewMatrix() const;
  const Matrix4d& GetViewProjectionMatrix() const;
  // For drawing only a part of the picture: window is scale x, scale y, offset x, offset y in clip space, and stamp
  // changes whenever the window does.
  const Matrix4d& GetRasterViewProjectionMatrix(const std::array<double, 4>& window, std::uint64_t stamp) const;
  void SetViewProjectionOverride(const std::optional<Matrix4d>& m);

  void AttatchNode(std::shared_ptr<SceneNode> node);
  const std::shared_ptr<SceneNode>& Node() const { return node_; }

  Vector3d offset;  // moves the eye in the world: camera shake
  Projection projection;
  bool fixedPerspective = false;  // a camera object drives it, so FitCanvasPerspective leaves it alone
  bool eyeDepth = false;          // shaders see how far away the eye is; otherwise a fixed distance
  bool noParallax = false;        // nothing drawn through it follows the pointer
  bool keepDrawCamera = false;    // layers drawn into this camera's chain keep their own cameras
  bool compositeCamera = false;   // draws a layer's whole subtree into the layer's chain of effects
  std::shared_ptr<SceneImageEffectLayer> effectLayer;  // the layer whose chain starts with what this camera draws

 private:
  struct Raster {
    const void* window = nullptr;
    std::uint64_t stamp = 0;
    bool valid = false;
    Matrix4d matrix = Matrix4d::Identity();
  };

  std::shared_ptr<SceneNode> node_;
  std::optional<Matrix4d> viewProjectionOverride_;
  mutable Cache cache_;
  mutable Raster raster_;
};

// Has the camera of a layer's effects draw the layer's whole subtree into them. The node is the layer's.
void DrawSubtreeIntoEffects(SceneCamera& camera, std::shared_ptr<SceneNode> layer);

// Places a perspective camera so that the canvas of the orthographic one fills its view. The caller refreshes it.
void FitCanvasPerspective(SceneCamera& perspective, const SceneCamera& ortho);

// The point in the world under a point of the camera's picture, at a distance from a perspective camera; x and y from
// -1 to 1.
std::optional<Vector3d> UnprojectNdcAtDepth(const SceneCamera& camera, double x, double y, double depth);

}  // namespace zadaradud
