// For tests of the built-in uniforms: a scene seen by a perspective camera, and what its draws are given.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud::testing {

inline WPUniformInfo Declared(std::initializer_list<std::string_view> names) {
  return UniformInfoOf([&](std::string_view name) { return std::ranges::find(names, name) != names.end(); });
}

class UniformTest : public ::testing::Test {
 protected:
  using Values = std::map<std::string, std::vector<float>>;

  UniformTest() {
    scene.shaderValueUpdater.reset(&updater);
    AddCamera("global", {960, 540, 1000}).projection.perspective = true;
    scene.mainCamera = scene.FindCamera("global");
    AddCamera("effect", {});
  }

  SceneCamera& AddCamera(const std::string& name, const Vector3f& at) {
    auto camera = std::make_shared<SceneCamera>();
    camera->projection = {.aspect = 16.0 / 9, .width = 1920, .height = 1080, .nearZ = 1, .farZ = 5000};
    camera->AttatchNode(std::make_shared<SceneNode>("", at));
    return *(scene.cameras[name] = std::move(camera));
  }

  // A node that is drawn, with all built-in uniforms declared.
  std::shared_ptr<SceneNode> AddLayer(const Vector3f& translate, const WPShaderValueData& data = {},
                                      SceneNode* parent = nullptr) {
    auto node = std::make_shared<SceneNode>("", translate);
    node->AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
    node->mesh->AddMaterial({});
    (parent ? parent : scene.sceneGraph.get())->AppendChild(node);
    updater.SetNodeData(node.get(), data);
    updater.InitUniforms(node.get(), UniformInfoOf([](std::string_view) { return true; }));
    return node;
  }

  Values Draw(SceneNode& node) {
    Values values;
    updater.UpdateUniforms(&node, sprites, [&](std::string_view name, const ShaderValue& value) {
      values[std::string(name)] = {value.data(), value.data() + value.size()};
    });
    return values;
  }

  void BeginFrameWithPointerAt(double x, double y) {
    updater.MouseInput(x, y);
    updater.FrameBegin();
  }

  Scene scene;
  std::chrono::system_clock::time_point now;
  WPShaderValueUpdater& updater = *new WPShaderValueUpdater(scene, [this] { return now; });  // the scene's
  IShaderValueUpdater::Sprites sprites;
};

}  // namespace zadaradud::testing
