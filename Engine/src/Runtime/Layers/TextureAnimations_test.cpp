#include "Runtime/Layers/TextureAnimations.h"

#include <cmath>

#include "Runtime/TestRuntime.h"

namespace zadaradud {
namespace {

using TextureAnimationsTest = testing::RuntimeTest;

TEST_F(TextureAnimationsTest, TheFirstSheetOfALayerIsDescribed) {
  SceneNode& node = AddLayer("layer");
  EXPECT_FALSE(runtime.sprites->NodeTextureAnimation("layer"));
  node.AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
  node.mesh->AddMaterial({.textures = {"unknown", "still", "sheet"}});
  scene.textures["still"];
  scene.textures["sheet"].sprite.frames = {{.frameTime = 0.5f}, {.frameTime = INFINITY}, {.frameTime = 1}};
  const std::optional<TextureAnimationInfo> info = runtime.sprites->NodeTextureAnimation("layer");
  ASSERT_TRUE(info);
  EXPECT_EQ(std::tie(info->texture, info->frameCount, info->duration, info->fps), std::tuple("sheet", 3u, 1.5, 2.0));
}

TEST_F(TextureAnimationsTest, CommandsWaitInTheNode) {
  const SceneNode& node = AddLayer("layer");
  TextureAnimations& sprites = *runtime.sprites;
  EXPECT_TRUE(sprites.SetNodeTextureAnimationRate("layer", 1));
  EXPECT_FALSE(node.spriteControlled || sprites.SetNodeTextureFrame("layer", NAN));

  EXPECT_TRUE(sprites.PauseNodeTextureAnimation("layer") && sprites.PauseNodeTextureAnimation("layer"));
  EXPECT_TRUE(node.spriteCommandSerial == 1 && node.spriteCommandHold);
  sprites.SetNodeTextureFrame("layer", 7.9);
  EXPECT_EQ(sprites.NodeTextureAnimationFrame("layer"), 7);
  EXPECT_FALSE(sprites.NodeTextureAnimationPlaying("layer"));

  sprites.JoinNodeTextureAnimation("layer");
  EXPECT_TRUE(sprites.NodeTextureAnimationPlaying("layer"));
  sprites.SetNodeTextureFrame("layer", -1e20);
  EXPECT_EQ(sprites.NodeTextureAnimationFrame("layer"), -9e15);
  EXPECT_TRUE(node.spriteControlled && sprites.NodeTextureAnimationPlaying("layer"));
  sprites.StopNodeTextureAnimation("layer");
  EXPECT_EQ(sprites.NodeTextureAnimationFrame("layer"), 0);
  EXPECT_FALSE(sprites.NodeTextureAnimationPlaying("layer"));
}

}  // namespace
}  // namespace zadaradud
