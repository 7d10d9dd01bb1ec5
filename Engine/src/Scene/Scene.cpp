#include "Scene/Scene.h"

#include "Fs/VFS.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IImageParser.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

Scene::Scene() : sceneGraph(std::make_shared<SceneNode>()) {}

Scene::~Scene() {
  // Scripts may still reach anything in the scene while they end.
  if (runtime) runtime->TearDownScripts();
}

SceneCamera* Scene::FindCamera(std::string_view name) const {
  const std::shared_ptr<SceneCamera>* camera = Find(cameras, name);
  return camera ? camera->get() : nullptr;
}

void Scene::FrameCanvas(double zoom, const Vector2f& offset) {
  SceneCamera* const global = FindCamera("global");
  if (!global) return;
  const Vector2f center{static_cast<float>(sceneSize[0]) * 0.5f + offset.x(),
                        static_cast<float>(sceneSize[1]) * 0.5f + offset.y()};
  const auto moveTo = [&center](const SceneCamera& camera) {
    if (SceneNode* node = camera.Node().get()) node->SetTranslate({center.x(), center.y(), node->Translate().z()});
  };

  global->projection.zoom = zoom;
  moveTo(*global);
  global->Update();
  if (SceneCamera* perspective = FindCamera("global_perspective")) {
    moveTo(*perspective);
    FitCanvasPerspective(*perspective, *global);
    perspective->Update();
  }
  UpdateLinkedCamera("global");
}

void Scene::UpdateLinkedCamera(std::string_view name) {
  const std::vector<std::string>* linked = Find(linkedCameras, name);
  const SceneCamera* source = FindCamera(name);
  if (!linked || !source) return;
  for (const std::string& other : *linked) {
    SceneCamera* camera = FindCamera(other);
    if (!camera || camera == source) continue;
    camera->projection = source->projection;
    camera->fixedPerspective = source->fixedPerspective;
    camera->eyeDepth = source->eyeDepth;
    camera->noParallax = source->noParallax;
    camera->keepDrawCamera = source->keepDrawCamera;
    camera->Update();
  }
}

std::string_view Scene::ResolveRenderTargetName(std::string_view name) const {
  const std::string* target = Find(renderTargetAliases, name);
  return target ? std::string_view(*target) : name;
}

SceneRenderTarget* Scene::FindRenderTarget(std::string_view name) {
  return Find(renderTargets, ResolveRenderTargetName(name));
}

const SceneRenderTarget* Scene::FindRenderTarget(std::string_view name) const {
  return Find(renderTargets, ResolveRenderTargetName(name));
}

}  // namespace zadaradud
