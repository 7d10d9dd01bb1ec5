#include "Scene/MetalRender/MetalRender.h"

#include <gmock/gmock.h>

#include <cmath>

#include "Scene/Host/SceneHostRecords.h"
#include "Scene/MetalRender/TestSurface.h"
#include "Scene/RenderCommon/SceneToRenderGraph.h"
#include "Scene/SceneCamera.h"
#include "Utils/Testing.h"

namespace zadaradud::metal {
namespace {

using testing::LogCapture;
using testing::ReadFile;
using testing::TemporaryFolder;
using testing::TestPicture;
using testing::TestScene;
using testing::TestSurface;

// Colours and transparency in gentle waves.
TestPicture Waves(std::int32_t width, std::int32_t height, double phase, bool transparent) {
  TestPicture picture{width, height, {}};
  const auto wave = [](double at) { return std::uint8_t(std::lround(127.5 + 127.5 * std::sin(at))); };
  for (std::int32_t y = 0; y < height; ++y) {
    for (std::int32_t x = 0; x < width; ++x) {
      for (const double at : {phase + x * 0.21, phase + y * 0.17, phase + (x + y) * 0.13})
        picture.rgba.push_back(wave(at));
      picture.rgba.push_back(transparent ? wave(phase * 2 + x * 0.3 - y * 0.2) : 255);
    }
  }
  return picture;
}

std::string Save(const TemporaryFolder& folder, const std::string& name, const TestPicture& picture) {
  const std::string file =
      folder.Write(name, {reinterpret_cast<const char*>(picture.rgba.data()), picture.rgba.size()});
  return "-size " + std::to_string(picture.width) + "x" + std::to_string(picture.height) + " -depth 8 rgba:" + file;
}

// Of the colours; a screen shows no transparency.
int LargestDifference(const TestPicture& picture, const std::string& expected) {
  if (picture.rgba.size() != expected.size()) return 256;
  int largest = 0;
  for (std::size_t i = 0; i < expected.size(); ++i) {
    if (i % 4 != 3) largest = std::max(largest, std::abs(int(picture.rgba[i]) - int(std::uint8_t(expected[i]))));
  }
  return largest;
}

TEST(MetalRender, AStillSceneIsTheCompositionOfItsPictures) {
  const TemporaryFolder folder;
  TestScene scene(64, 48);
  scene.scene.borderColor = {0.2f, 0.4f, 0.6f};
  const TestPicture back = Waves(64, 48, 0, false), left = Waves(30, 40, 1, true), right = Waves(40, 20, 2, true);
  scene.addImage("back", back);
  scene.addImage("left", left);
  scene.addImage("right", right);
  scene.addLayer("back", 0, 0, 64, 48);
  scene.addLayer("left", 2, 5, 30, 40);
  scene.addLayer("right", 20, 22, 40, 20, BlendMode::Translucent, 0.5f);
  const std::string composed = folder.path() / "composed.miff";
  ASSERT_EQ(std::system(("convert " + Save(folder, "back", back) + " " + Save(folder, "left", left) +
                         " -geometry +2+5 -composite \\( " + Save(folder, "right", right) +
                         " -channel A -evaluate multiply 0.5 +channel \\) -geometry +20+22 -composite " + composed)
                            .c_str()),
            0);

  // Where the picture lies on the surface.
  struct Place {
    int x, y, width, height;
  };
  const struct {
    std::uint16_t width, height;
    Place places[4];  // by scaling mode: none, stretch, fit, fill
  } surfaces[] = {{128, 48, {{32, 0, 64, 48}, {0, 0, 128, 48}, {32, 0, 64, 48}, {0, -24, 128, 96}}},
                  {32, 60, {{-16, 6, 64, 48}, {0, 0, 32, 60}, {0, 18, 32, 24}, {-24, 0, 80, 60}}},
                  {200, 150, {{68, 51, 64, 48}, {0, 0, 200, 150}, {0, 0, 200, 150}, {0, 0, 200, 150}}}};
  for (const auto& surface : surfaces) {
    for (int mode = 0; mode < 4; ++mode) {
      const TestSurface shown(surface.width, surface.height);
      MetalRender renderer;
      ASSERT_TRUE(renderer.init(shown.info())) << renderer.lastError();
      renderer.SetZadaradudScalingMode(ZadaradudScalingMode(mode));
      const auto graph = sceneToRenderGraph(scene.scene);
      ASSERT_TRUE(renderer.compileRenderGraph(scene.scene, *graph)) << renderer.lastError();
      bool presented = false;
      ASSERT_TRUE(renderer.drawFrame(scene.scene, &presented)) << renderer.lastError();
      ASSERT_TRUE(presented);

      const auto& [x, y, width, height] = surface.places[mode];
      const std::string size = std::to_string(surface.width) + "x" + std::to_string(surface.height);
      const auto text = [](auto... numbers) { return ((std::to_string(numbers) + " ") + ...); };
      const std::string expected = folder.path() / "expected";
      const std::string visible = std::to_string(std::min<int>(width, surface.width)) + "x" +
                                  std::to_string(std::min<int>(height, surface.height)) + "+" +
                                  std::to_string(std::max(x, 0)) + "+" + std::to_string(std::max(y, 0));
      ASSERT_EQ(std::system(("convert -size " + size + " 'xc:rgb(51,102,153)' \\( " + composed +
                             " -virtual-pixel edge -filter point -interpolate bilinear -define distort:viewport=" +
                             size + " -distort AffineProjection '" + text(width / 64.0, 0, 0, height / 48.0, x, y) +
                             "' -crop " + visible + " \\) -geometry +0+0 -flatten -alpha set -depth 8 rgba:" + expected)
                                .c_str()),
                0);
      EXPECT_LE(LargestDifference(shown.picture(), ReadFile(expected)), 2) << size << " in mode " << mode;
    }
  }
}

// A red picture that comes to the screen by way of a copy, and a blue one that covers the right half.
class MetalRenderLife : public ::testing::Test {
 protected:
  MetalRenderLife() {
    scene.addTarget("_rt_history", 8, 8).persistent = true;
    scene.addTarget("_rt_half", 4, 4);
    scene.addImage("red", TestPicture::Filled(2, 2, {255, 0, 0, 255}));
    scene.addImage("blue", TestPicture::Filled(2, 2, {0, 0, 255, 255}));
  }

  bool compile() {
    scene.startGraph();
    scene.draw(red, "_rt_history");
    scene.copy("_rt_history", "_rt_half");
    scene.draw(copied);
    scene.draw(blue);
    return renderer.compileRenderGraph(scene.scene, scene.graph);
  }
  bool draw() { return renderer.drawFrame(scene.scene, nullptr); }

  // On a surface that shows nothing else.
  void expectThePicture() {
    const TestSurface fresh(8, 8);
    ASSERT_TRUE(renderer.resetSurface(fresh.info())) << renderer.lastError();
    ASSERT_TRUE(draw()) << renderer.lastError();
    const TestPicture shown = fresh.picture();
    ASSERT_EQ(shown.rgba.size(), 8u * 8 * 4);
    EXPECT_EQ(shown.rgba[0], 255);
    EXPECT_EQ(shown.rgba[7 * 4 + 2], 255);
    renderer.releaseSurface();
  }

  TestScene scene{8, 8};
  SceneNode& red = scene.addLayer("red", 0, 0, 8, 8);
  SceneNode& copied = scene.addLayer("_rt_half", 0, 0, 8, 8);
  SceneNode& blue = scene.addLayer("blue", 4, 0, 4, 8);
  const TestSurface surface{8, 8};
  MetalRender renderer;
};

TEST_F(MetalRenderLife, AfterEveryRefusalOfTheGpuTheNextGraphDraws) {
  const testing::LogCapture log;
  using gpu::Fail;
  int refused = 0;
  for (const Fail kind : {Fail::Queue, Fail::CommandBuffer, Fail::Encoder, Fail::Buffer, Fail::Texture, Fail::Sampler,
                          Fail::DepthState, Fail::Library, Fail::Pipeline, Fail::Drawable}) {
    for (unsigned after = 0; after < 8; ++after) {
      SCOPED_TRACE(int(kind) * 100 + int(after));
      gpu::failNext(kind, after);
      bool well = renderer.init(surface.info());
      well = well && compile();
      for (int frame = 0; frame < 3; ++frame) well = draw() && well;
      if (!well) {
        ++refused;
        EXPECT_NE(renderer.lastError(), "");
      }
      gpu::failNext(kind, ~0u - 1);  // whatever was not refused yet may come

      if (!renderer.inited()) {
        ASSERT_TRUE(renderer.init(surface.info())) << renderer.lastError();
      }
      if (after % 2)
        renderer.clearLastRenderGraph();
      else
        renderer.clearLastRenderGraphForRebuild();
      ASSERT_TRUE(compile()) << renderer.lastError();
      expectThePicture();
      if (after % 3 == 0) renderer.destroy();
    }
  }
  EXPECT_GT(refused, 20) << "a frame that shows the same needs nothing of the GPU";
}

TEST_F(MetalRenderLife, SurfacesAndGraphsComeAndGoWithFramesOnTheirWay) {
  const testing::LogCapture log;
  ASSERT_TRUE(renderer.init(surface.info())) << renderer.lastError();
  EXPECT_FALSE(draw()) << "nothing is compiled";
  EXPECT_EQ(renderer.ShaderUpdateDemandReasons(), 0x200u);
  for (int round = 0; round < 10; ++round) {
    ASSERT_TRUE(compile()) << renderer.lastError();
    ASSERT_TRUE(draw());
    ASSERT_TRUE(draw());
    renderer.releaseSurface();
    EXPECT_FALSE(draw());
    const TestSurface other(std::uint16_t(4 + round), 9);
    ASSERT_TRUE(renderer.resetSurface(other.info()));
    ASSERT_TRUE(draw()) << "the graph outlives its surface";
    ASSERT_TRUE(renderer.ResizeRenderTargets(scene.scene)) << renderer.lastError();
    ASSERT_TRUE(draw());
    renderer.clearLastRenderGraphForRebuild();
  }
  ASSERT_TRUE(compile());
  expectThePicture();
  renderer.destroy();
  renderer.destroy();
  EXPECT_FALSE(compile());
  EXPECT_EQ(renderer.lastError(), "the native renderer is not initialised");
}

TEST_F(MetalRenderLife, TellsWhatIsWrongWithASurface) {
  const testing::LogCapture log;
  EXPECT_FALSE(renderer.init({}));
  EXPECT_EQ(renderer.lastError(), "no Metal layer was provided");
  int somethingElse = 0;
  EXPECT_FALSE(renderer.init({.layer = &somethingElse}));
  EXPECT_EQ(renderer.lastError(), "the wallpaper window has no Metal layer");
  EXPECT_FALSE(renderer.resetSurface(surface.info())) << "there is no device to draw with";
  EXPECT_TRUE(renderer.init(surface.info()));
  EXPECT_EQ(renderer.lastError(), "");

  ASSERT_TRUE(compile());
  gpu::failNext(gpu::Fail::Queue);
  EXPECT_FALSE(renderer.init(surface.info()));
  EXPECT_TRUE(draw()) << "what it had is still there";
}

// They look at live properties, which change as soon as frames go on.
TEST_F(MetalRenderLife, ReadersOfPicturesStopWhenTheCompilationThrows) {
  struct FailingSource : IImageParser {
    explicit FailingSource(bool& readersWork) : reading(readersWork) {}
    std::shared_ptr<Image> Parse(std::string_view) override { throw std::bad_alloc(); }
    ImageHeader ParseHeader(std::string_view) override { return {}; }
    void ReadAhead(std::vector<std::string> names) override { reading = !names.empty(), started |= reading; }
    bool& reading;
    bool started = false;
  };
  bool reading = false;
  ASSERT_TRUE(renderer.init(surface.info()));
  auto source = std::make_unique<FailingSource>(reading);
  const FailingSource& failing = *source;
  scene.scene.imageSource = std::move(source);
  EXPECT_THROW(compile(), std::bad_alloc);
  EXPECT_TRUE(failing.started);
  EXPECT_FALSE(reading);
}

// What a script clears is clear in the next frame, under the name of an alias too, and dropped frames lose no clear.
TEST_F(MetalRenderLife, ScriptsClearTargets) {
  const testing::LogCapture log;
  scene.scene.renderTargetAliases["_alias_history"] = "_rt_history";
  scene.scene.clearEnabled = false;
  ASSERT_TRUE(renderer.init(surface.info()));
  scene.startGraph();
  scene.copy("_rt_history", "_rt_default");
  ASSERT_TRUE(renderer.compileRenderGraph(scene.scene, scene.graph)) << renderer.lastError();
  scene.scene.effectClears = {{"_alias_history", {0, 1, 0, 1}}, {"_rt_unknown", {1, 1, 1, 1}}};
  gpu::failNext(gpu::Fail::Encoder, 1);
  EXPECT_FALSE(draw());
  ASSERT_TRUE(draw()) << renderer.lastError();
  EXPECT_EQ(surface.picture().rgba[1], 255);
}

// Two large blocks stand for the tens of thousands of draws that a file would need for it.
TEST_F(MetalRenderLife, RefusesUniformsThatAddUpToMoreThanCanBeCounted) {
  const testing::LogCapture log;
  ASSERT_TRUE(renderer.init(surface.info()));
  auto program = std::make_shared<SceneMetalProgram>();
  program->stages = testing::PictureProgram()->stages;
  program->reflection = testing::PictureProgram()->reflection;
  program->reflection.replace(program->reflection.find(R"("size":80)"), 9, R"("size":2147483904)");
  scene.startGraph();
  for (int i = 0; i < 2; ++i) {
    SceneNode& layer = scene.addLayer("_rt_history", 0, 0, 1, 1);
    layer.mesh->materials[0]->shader->metalProgram = program;
    scene.draw(layer);
  }
  EXPECT_FALSE(renderer.compileRenderGraph(scene.scene, scene.graph));
  EXPECT_EQ(renderer.lastError(), "uniform storage could not be allocated");
}

TEST(CameraFillMode, GrowsToFitAndShrinksToFill) {
  Scene scene;
  const auto ortho = scene.cameras["global"] = std::make_shared<SceneCamera>();
  const auto perspective = scene.cameras["global_perspective"] = std::make_shared<SceneCamera>();
  perspective->AttatchNode(std::make_shared<SceneNode>());
  const struct {
    FillMode mode;
    double width, height;
  } cases[] = {{FillMode::Canvas, 1920, 1080}, {FillMode::Fit, 1920, 1920}, {FillMode::Fill, 1080, 1080}};
  for (const auto& c : cases) {
    render::ApplyCameraFillMode(scene, c.mode, 1000, 1000);
    EXPECT_EQ(ortho->projection.width, c.width);
    EXPECT_EQ(ortho->projection.height, c.height);
    EXPECT_EQ(perspective->projection.aspect, c.width / c.height);
  }
}

}  // namespace
}  // namespace zadaradud::metal
