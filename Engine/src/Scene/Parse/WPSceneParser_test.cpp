#include "Scene/Parse/WPSceneParser.h"

#include <gmock/gmock.h>

#include "Fs/PhysicalFs.h"
#include "Fs/VFS.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Utils/Testing.h"

namespace zadaradud::audio {
class SoundManager {};
}  // namespace zadaradud::audio

namespace zadaradud {
namespace {

TEST(WPSceneParser, ReadsTheExample) {
  const std::string folder = ZORVANE_TESTS "/../Examples/northern-lake";
  fs::VFS vfs;
  vfs.Mount("/assets", fs::CreatePhysicalFs(ZORVANE_TESTS "/../Assets", false));
  vfs.Mount("/assets", fs::CreatePhysicalFs(folder, false));
  std::ifstream file(folder + "/scene.json");
  const std::string text{std::istreambuf_iterator<char>(file), {}};
  audio::SoundManager sounds;
  PropertyMap properties{{"mist", RuntimeScalarValue::Bool(false)}};
  SceneParseRequest request;
  request.sceneId = "northern-lake";
  request.propertyValues = &properties;
  const auto scene = WPSceneParser().Parse(request, text, vfs, sounds);
  ASSERT_TRUE(scene);
  std::vector<std::string> names;
  for (const auto& node : scene->sceneGraph->Children()) names.push_back(node->name);
  EXPECT_THAT(
      names, ::testing::ElementsAre("", "", "", "", "Sky", "Far mountains", "Near mountains", "Pines", "Lake", "Mist"));
  EXPECT_FALSE(scene->sceneGraph->Children().back()->visible);
}

}  // namespace
}  // namespace zadaradud
