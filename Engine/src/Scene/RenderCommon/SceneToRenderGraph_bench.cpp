#include "Scene/RenderCommon/SceneToRenderGraph.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

std::shared_ptr<SceneMesh> Mesh(const std::string& texture) {
  auto mesh = std::make_shared<SceneMesh>(MeshUpdate::Static);
  mesh->submeshes->emplace_back();
  SceneMaterial material;
  material.name = "genericimage2";
  material.textures = {texture};
  material.shader = std::make_shared<SceneShader>();
  mesh->AddMaterial(std::move(material));
  return mesh;
}

// Picture layers, each with an effect of two passes.
std::unique_ptr<Scene> SceneOfLayers(int count) {
  auto scene = std::make_unique<Scene>();
  scene->sceneGraph = std::make_shared<SceneNode>("root");
  scene->renderTargets["_rt_default"];
  for (int i = 0; i < count; ++i) {
    const std::string name = "layer " + std::to_string(i);
    auto node = std::make_shared<SceneNode>(name);
    node->id = i + 1;
    node->AddMesh(Mesh(name + ".png"));
    node->SetCamera(name);
    auto layer = std::make_shared<SceneImageEffectLayer>("_rt_a" + name, "_rt_b" + name);
    auto effect = std::make_shared<SceneImageEffect>();
    for (const char* target : {"_rt_half", "_rt_default"}) {
      auto pass = std::make_shared<SceneNode>();
      pass->AddMesh(Mesh("_rt_a" + name));
      effect->passes.push_back({target, pass, false, "", {}});
    }
    layer->AddEffect(effect);
    auto camera = std::make_shared<SceneCamera>();
    camera->effectLayer = layer;
    scene->cameras[name] = camera;
    scene->sceneGraph->AppendChild(node);
  }
  return scene;
}

}  // namespace

// Scripts that toggle layers make a graph nearly every frame, so its cost has to grow with the scene and no faster. As
// in the scene host, the new graph takes the place of the one on show.
SIDE_BY_SIDE("graph") {
  const auto large = SceneOfLayers(1000), small = SceneOfLayers(100);
  std::unique_ptr<rg::RenderGraph> shownLarge, shownSmall;
  side_by_side::compare([&] { shownLarge = sceneToRenderGraph(*large); },
                        [&] {
                          for (int i = 0; i < 10; ++i) shownSmall = sceneToRenderGraph(*small);
                        });
}

}  // namespace zadaradud
