// Where a layer is drawn now. Its node tells where it stands in the world, for scripts and for what hangs on it. On the
// way to the screen it may keep to a side of that, and the pointer moves it. Whoever has to meet what is seen asks
// here: clicks, lamps, sparks, effects.
//
// A layer that covers the screen stands there, and not in the world: a camera of its own shows it, whatever the scene's
// camera does, and neither fog nor a mirror reaches it. What hangs on it stands in the world again.
#pragma once

#include <string_view>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

class SceneCamera;

inline constexpr std::string_view kScreenCamera = "fullscreen";
inline bool CoversScreen(const SceneNode& layer) { return layer.Absolute() && layer.ChildFrame(); }

struct DrawnPlace {
  Matrix4d matrix;                      // from the layer to the world
  const SceneCamera* camera = nullptr;  // that shows it there; null when the scene has none of that name
};

// What a composition shows of a layer lies in the composition's plane.
DrawnPlace DrawnPlaceOf(const Scene& scene, const SceneNode& layer);

// The same in the picture that lies behind the layer: within a composition, that is what the composition holds.
DrawnPlace PlaceBeforeBackground(const Scene& scene, const SceneNode& layer);

// Where the world is that one sees there. For a layer that covers the screen this is the canvas; in a scene with depth,
// a plane as far away as what its camera looks at.
Matrix4d PlaceInWorld(const Scene& scene, const SceneNode& layer);

// How a composition's camera has to see the layer, for the composition to show it where it is drawn.
Matrix4d PlaceInComposition(const Scene& scene, const SceneNode& layer, const SceneNode& composition);

// How far a layer is drawn from its place in the world. That is all there is to say of one outside of compositions.
inline Vector3d DrawnAside(const Scene& scene, const SceneNode& layer) {
  const Vector2d moved = scene.shaderValueUpdater ? scene.shaderValueUpdater->ParallaxOf(layer) : Vector2d{};
  Vector3d aside = layer.drawOffset.Cast<double>();
  if (moved != Vector2d{}) aside += {moved.x(), moved.y(), 0};
  return aside;
}

// The camera that shows the layer, or the result of its effects: those are drawn flat into a chain, by a camera that
// nobody sees through.
const SceneCamera* CameraShowing(const Scene& scene, const SceneNode& layer);
std::string_view NameOfCameraShowing(const Scene& scene, const SceneNode& layer);  // empty for the main one

// How far away the scene's camera was made to look; 0 in a flat scene.
double DistanceLookedAt(const Scene& scene);

// Without depth, as a flat view along the Z axis sees it. The third axis stays, so that there is a way back.
Matrix4d Flattened(Matrix4d m);

// Whether the layers below the node are drawn into the node's own picture.
bool IsComposition(const Scene& scene, const SceneNode& node);

// The nearest one above the layer that moves all it shows as a whole. One that covers the screen shows each layer as if
// it were not there, and one whose picture is for others leaves them where they are.
const SceneNode* CompositionAround(const Scene& scene, const SceneNode& layer);

}  // namespace zadaradud
