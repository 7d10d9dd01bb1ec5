#include "Scene/Scene.h"

#include <gtest/gtest.h>

#include "Fs/VFS.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IImageParser.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Scripting/IScriptEngine.h"

namespace zadaradud {
namespace {

std::shared_ptr<SceneCamera> AddCamera(Scene& scene, const char* name) {
  auto camera = std::make_shared<SceneCamera>();
  camera->AttatchNode(std::make_shared<SceneNode>(name));
  scene.cameras[name] = camera;
  return camera;
}

TEST(Scene, FramesItsCanvas) {
  Scene scene;
  scene.FrameCanvas(2, {});  // without cameras there is nothing to frame
  const auto global = AddCamera(scene, "global"), perspective = AddCamera(scene, "global_perspective"),
             twin = AddCamera(scene, "twin");
  global->projection.height = 1080;
  perspective->projection.perspective = true;
  scene.linkedCameras["global"] = {"twin", "global", "missing"};

  scene.FrameCanvas(2, {10, -20});
  EXPECT_EQ(global->Node()->Translate(), (Vector3f{970, 520, 0}));
  EXPECT_EQ(global->projection.zoom, 2);
  EXPECT_EQ(perspective->Node()->Translate().x(), 970);
  EXPECT_NEAR(perspective->Node()->Translate().z(), 651.9, 0.1);
  EXPECT_EQ(twin->projection, global->projection);
  EXPECT_EQ(twin->Node()->Translate(), Vector3f{});

  scene.FrameCanvas(2, {10, -20});
  EXPECT_FALSE(global->Node()->TransDirty());
  EXPECT_FALSE(perspective->Node()->TransDirty());

  perspective->fixedPerspective = true;
  scene.FrameCanvas(1, {});
  EXPECT_EQ(perspective->Node()->Translate().x(), 960);
  EXPECT_NEAR(perspective->Node()->Translate().z(), 651.9, 0.1);
}

TEST(Scene, FollowsOneAliasToARenderTarget) {
  Scene scene;
  scene.renderTargets["_rt_a"].width = 1;
  scene.renderTargets["_rt_b"].width = 2;
  scene.renderTargetAliases = {{"_alias_a", "_rt_a"}, {"_alias_b", "_alias_a"}, {"_rt_b", "_rt_a"}};
  EXPECT_EQ(scene.FindRenderTarget("_alias_a")->width, 1);
  EXPECT_EQ(scene.FindRenderTarget("_rt_b")->width, 1);
  EXPECT_EQ(scene.FindRenderTarget("_alias_b"), nullptr);
  EXPECT_EQ(scene.ResolveRenderTargetName("_rt_c"), "_rt_c");
}

// Notes whether the scene still stood when its scripts were ended.
struct Storage : ISceneScriptStorage {
  explicit Storage(std::function<void()> flush) : flush(std::move(flush)) {}
  void Configure(const std::filesystem::path&, std::string, bool) override {}
  void Refresh() override {}
  std::optional<std::string_view> Get(bool, std::string_view) const override { return std::nullopt; }
  bool Set(bool, std::string_view, std::string_view) override { return false; }
  bool Delete(bool, std::string_view) override { return false; }
  void Clear(bool) override {}
  void FlushIfDue(double) override {}
  void FlushNow() override { flush(); }
  std::function<void()> flush;
};

TEST(Scene, EndsItsScriptsBeforeAnythingElseGoes) {
  auto scene = std::make_unique<Scene>();
  std::weak_ptr<SceneNode> root = scene->sceneGraph;
  int whole = 0, flushes = 0;
  SceneRuntimeBootstrap bootstrap;
  bootstrap.scriptStorage = std::make_unique<Storage>([&] {
    ++flushes;
    whole += !root.expired();
  });
  scene->runtime = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
  scene->runtime->AttachScene(scene.get());
  const std::weak_ptr<const void> alive = scene->runtime->livenessToken();
  EXPECT_FALSE(alive.expired());
  scene.reset();
  EXPECT_GE(flushes, 1);
  EXPECT_EQ(whole, flushes);
  EXPECT_TRUE(alive.expired());
  EXPECT_TRUE(root.expired());
}

}  // namespace
}  // namespace zadaradud
