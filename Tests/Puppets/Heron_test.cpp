// The example, Examples/heron.
#include <gmock/gmock.h>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Puppet/PoseMath.h"
#include "Tests/Puppets/Stage.h"

namespace puppets {
namespace {

const std::string kHeron = ZORVANE_TESTS "/../Examples/heron";

TEST(Heron, PlaysWithoutAComplaintAndCarriesItsLantern) {
  zadaradud::testing::LogCapture log;
  wallpapers::Player player(
      {.source = kHeron + "/project.json", .width = 192, .height = 108, .choices = R"({"curiosity": 0})"});
  const wallpapers::Picture picture = player.picture(2);
  ASSERT_EQ(picture.width, 192) << player.problem();
  EXPECT_THAT(log.Take(), ::testing::Each(::testing::StartsWith("0 ")));
  const std::uint8_t *const lantern = picture.at(95, 30), *const wing = picture.at(126, 52);
  EXPECT_GT(lantern[0], 240);
  EXPECT_GT(lantern[0], lantern[2] + 40);
  EXPECT_GT(wing[2], wing[0] + 20);
}

TEST(Heron, BreathesBlinksBowsAndLetsPlumeAndLanternSwing) {
  Stage stage;
  stage.wallpaper.vfs.Mount("/assets", fs::CreatePhysicalFs(kHeron, false));
  stage.document = json::parse(zadaradud::testing::ReadFile(kHeron + "/scene.json"));
  const LayerTransforms& layers = *stage.Load().runtime->layers;
  const WPPuppetLayer heron = stage.Puppet("Heron"), lantern = stage.Puppet("Lantern");
  const auto bone = [&](const char* name) { return PositionOf(heron.modelBones()[heron.boneIndex(name)]); };

  const struct {
    const char* what;
    std::function<double()> measure;
    double least, most;  // by how much it changes
  } motions[] = {
      {"breath", [&] { return heron.blendShapeWeight(0).value(); }, 0.99, 1.01},
      {"lid", [&] { return heron.localBones()[heron.boneIndex("lid")](1, 3); }, 22, 24},
      {"lantern", [&] { return layers.NodeTransformMatrix(stage.LayerName("Lantern"))(0, 3); }, 60, 200},
      {"its swing", [&] { return lantern.modelBones()[0](1, 0); }, 0.02, 0.6},
      {"plume", [&] { return (bone("plume 5") - bone("plume")).y(); }, 40, 200},
  };
  std::vector<std::vector<double>> seen(std::size(motions));
  for (int frame = 0; frame < 600; ++frame, stage.Advance(1 / 30.0))
    for (std::size_t i = 0; i < seen.size(); ++i) seen[i].push_back(motions[i].measure());
  for (std::size_t i = 0; i < seen.size(); ++i) {
    const auto [low, high] = std::ranges::minmax(seen[i]);
    EXPECT_GE(high - low, motions[i].least) << motions[i].what;
    EXPECT_LE(high - low, motions[i].most) << motions[i].what;
  }
}

}  // namespace
}  // namespace puppets
