// Scenes of lights alone, without files.
#pragma once

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

// It shines along X until its node is turned.
inline SceneLight& AddLight(Scene& scene, LightKind kind, std::uint32_t flags, const Vector3f& place = {}) {
  return *scene.lights.emplace_back(
      std::make_unique<SceneLight>(SceneLight{.kind = kind,
                                              .radius = 10,
                                              .intensity = 1,
                                              .innerCone = 30,
                                              .outerCone = 45,
                                              .cascadeDistances = {10, 30, 100},
                                              .flags = flags,
                                              .node = std::make_shared<SceneNode>("", place)}));
}

// It looks along -Z.
inline SceneCamera& AddMainCamera(Scene& scene, const Vector3f& place) {
  const auto camera = scene.cameras["main"] = std::make_shared<SceneCamera>();
  camera->projection.perspective = true;
  camera->AttatchNode(std::make_shared<SceneNode>("", place));
  return *(scene.mainCamera = camera.get());
}

// As BuildVolumetrics would, with nodes that draw nothing.
inline SceneVolumetricLight& AddGlow(Scene& scene, SceneLight& light) {
  light.flags |= SceneLight::kCastVolumetrics;
  const auto node = [] { return std::make_shared<SceneNode>(); };
  scene.volumetricLights.push_back({&light, node(), node(), node(), light.Has(SceneLight::kCastShadow)});
  return scene.volumetricLights.back();
}

}  // namespace zadaradud
