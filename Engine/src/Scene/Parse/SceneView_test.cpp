#include <gtest/gtest.h>

#include "Audio/SoundManager.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/WPSceneParser.h"
#include "Scene/Parse/wpscene/TestAssets.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

TEST(SceneView, TheLastReadableDocumentOfCameraPathsIsFlown) {
  const auto flight = [](const char* x) {
    return std::string(R"({"paths": [{"duration": 5, "transforms": [{"eye": ")") + x + R"( 0 0", "center": ")" + x +
           R"( 0 -1"}]}]})";
  };
  testing::TestAssets assets({{"first.json", flight("10")}, {"last.json", flight("20")}, {"torn.json", "{"}});
  fs::VFS vfs;
  vfs.Mount("/assets", fs::CreatePhysicalFs(assets.folder().string(), false));
  PropertyMap properties;
  SceneParseRequest request;
  request.propertyValues = &properties;
  audio::SoundManager sounds(audio::SoundManager::OutputBackend::Null);
  const std::shared_ptr<Scene> scene = WPSceneParser().Parse(
      request, R"({"objects": [], "camera": {"paths": ["first.json", "", "last.json", "torn.json", "none.json"]}})",
      vfs, sounds);
  ASSERT_TRUE(scene);
  ASSERT_TRUE(scene->runtime->runtimeCamera->GlobalCameraPathsActive());
  scene->runtime->Tick(0.1);
  EXPECT_EQ(scene->mainCamera->Node()->Translate().x(), 960 + 20);
}

}  // namespace
}  // namespace zadaradud
