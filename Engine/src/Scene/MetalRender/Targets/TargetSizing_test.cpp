#include "Scene/MetalRender/Targets/TargetSizing.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

#include "Scene/Host/SceneHostRecords.h"
#include "Scene/MetalRender/Surface/DisplayFraming.h"
#include "Scene/MetalRender/Targets/TargetSizes.h"
#include "Scene/MetalRender/TestSurface.h"

namespace zadaradud::metal {
namespace {

using testing::TestPicture;
using testing::TestScene;
using testing::TestSurface;

TEST(SceneRaster, ScalesWithinLimits) {
  const struct {
    double scale;
    std::int32_t width;
  } cases[] = {{0.1, 480}, {0.5, 960}, {2, 1920}, {std::nan(""), 1920}};
  for (const auto& c : cases) {
    TestScene scene(1920, 1080);
    scene.scene.renderScale = c.scale;
    TargetSizing({}, {.width = 10, .height = 10}).resolve(scene.scene);
    EXPECT_EQ(scene.scene.renderTargets["_rt_default"].width, c.width) << c.scale;
  }
  TestScene tiny(3, 2);
  TargetSizing({}, {.width = 10, .height = 10}).resolve(tiny.scene);
  EXPECT_EQ(tiny.scene.renderTargets["_rt_default"].height, 4);
}

TEST(SceneRaster, TargetsFollowEachOther) {
  TestScene scene(1083, 1080);
  auto& targets = scene.scene.renderTargets;
  targets["half"] = {.screenBound = true, .screenRoot = true, .scale = 0.5, .sizeRounding = SizeRounding::Down};
  targets["third"] = {.mipmapped = true, .screenBound = true, .relativeTo = "half", .scale = 1.0 / 3};
  targets["fixed"] = {.width = 15, .height = 900, .mipmapped = true, .fixedResolution = true};
  targets["own"] = {.width = 100, .height = 50};
  targets["circle"] = {.width = 7, .screenBound = true, .relativeTo = "round"};
  targets["round"] = {.screenBound = true, .relativeTo = "circle"};
  scene.scene.renderScale = 0.5;
  TargetSizing({}, {.width = 10, .height = 10}).resolve(scene.scene);

  const auto width = [&](const char* name) { return targets[name].width; };
  EXPECT_EQ(width("_rt_default"), 542);
  EXPECT_EQ(width("half"), 271);
  EXPECT_EQ(width("third"), 90);
  EXPECT_EQ(targets["third"].mipLevels, 4u);
  EXPECT_EQ(width("fixed"), 15);
  EXPECT_EQ(targets["fixed"].mipLevels, 1u);
  EXPECT_EQ(width("own"), 50);
  EXPECT_EQ(width("circle"), 7) << "a size that depends on itself stays";
}

TEST(SceneRaster, AWindowKeepsToWholeTexels) {
  const struct {
    std::vector<double> scales;
    std::uint32_t alignment;
  } cases[] = {{{0.25}, 4},
               {{1.0 / 3}, 3},
               {{1.0 / 3, 0.2}, 15},
               {{0.3}, 10},
               {{1.0 / 3, 1.0 / 32}, 0},
               {{2}, 1},
               {{1 / std::numbers::pi}, 0},
               {{-1}, 0}};
  for (const auto& c : cases) {
    TestScene scene(100, 100);
    StringSet names{"_rt_default", "a picture"};
    for (const double scale : c.scales) {
      const std::string name = "target" + std::to_string(names.size());
      scene.scene.renderTargets[name] = {.screenBound = true, .screenRoot = true, .scale = scale};
      names.insert(name);
    }
    EXPECT_EQ(render::ScreenBoundWindowAlignment(scene.scene, names), c.alignment) << c.scales[0];
  }

  TestScene chain(100, 100);
  auto& targets = chain.scene.renderTargets;
  targets["quarter"] = {.screenBound = true, .screenRoot = true, .scale = 0.25};
  targets["eighth"] = {.screenBound = true, .relativeTo = "quarter", .scale = 0.5};
  EXPECT_EQ(render::ScreenBoundWindowAlignment(chain.scene, {"eighth"}), 8u);
  targets["eighth"].mipmapped = true;
  targets["eighth"].mipLevels = 3;
  EXPECT_EQ(render::ScreenBoundWindowAlignment(chain.scene, {"eighth"}), 0u);
}

TEST(TargetSizing, TellsWhereThePictureLiesOnTheSurface) {
  const TestScene scene(100, 100);
  SurfaceState surface{.width = 400, .height = 200, .scalingMode = ZadaradudScalingMode::Fit, .framingX = 0.25};
  EXPECT_EQ(TargetSizing({}, surface).surfaceOf(scene.scene), (SurfaceView{{0.125, 0}, {0.5, 1}}));
  surface.horizontalFlip = true;
  EXPECT_EQ(TargetSizing({}, surface).surfaceOf(scene.scene), (SurfaceView{{0.375, 0}, {0.5, 1}, true}));
  surface.width = 0;
  EXPECT_EQ(TargetSizing({}, surface).surfaceOf(scene.scene), SurfaceView{});
}

// Drawing only what shows must not change what shows.
TEST(TargetSizing, AWindowShowsWhatTheWholePictureWould) {
  TestPicture waves{60, 40, {}};
  for (int i = 0; i < 60 * 40; ++i) {
    for (const double at : {i % 60 * 0.3, i / 60 * 0.4, i * 0.05})
      waves.rgba.push_back(std::uint8_t(std::lround(127.5 + 127.5 * std::sin(at))));
    waves.rgba.push_back(255);
  }
  TestScene scene(60, 40);
  scene.scene.resolution = SceneResolution::Screen;
  scene.addImage("waves", waves);
  SceneNode& layer = scene.addLayer("waves", 0, 0, 60, 40);

  const struct {
    std::uint16_t width, height;
    double factor, pan;
    bool flip;
  } cases[] = {{60, 80, 1, 0.5, false}, {90, 40, 1, 0, false}, {60, 80, 2, 0.8, true}};
  for (const auto& c : cases) {
    TestPicture pictures[2];
    std::int32_t widths[2];
    for (const bool framed : {false, true}) {
      SetMetalSceneDisplayFramingEnabled(framed);
      const TestSurface surface(c.width, c.height);
      MetalRender renderer;
      ASSERT_TRUE(renderer.init(surface.info()));
      renderer.SetZadaradudScalingMode(ZadaradudScalingMode::Fill);
      renderer.SetZadaradudScalingFactor(c.factor);
      renderer.SetZadaradudFraming({.panX = c.pan, .panY = c.pan});
      renderer.SetZadaradudHorizontalFlip(c.flip);
      scene.startGraph();
      scene.draw(layer);
      ASSERT_TRUE(renderer.compileRenderGraph(scene.scene, scene.graph)) << renderer.lastError();
      EXPECT_EQ(scene.scene.framed, framed);
      widths[framed] = scene.scene.renderTargets["_rt_default"].width + scene.scene.renderTargets["_rt_default"].height;

      // As a camera does it.
      const auto& [scaleX, scaleY, offsetX, offsetY] = scene.scene.rasterWindow;
      Matrix4d view = Matrix4d::Identity();
      view(0, 0) = scaleX;
      view(1, 1) = scaleY;
      view(0, 3) = offsetX;
      view(1, 3) = offsetY;
      layer.mesh->materials[0]->constants["g_ModelViewProjectionMatrix"] = ShaderValue::fromMatrix(view);
      ASSERT_TRUE(renderer.drawFrame(scene.scene, nullptr)) << renderer.lastError();
      pictures[framed] = surface.picture();
    }
    SetMetalSceneDisplayFramingEnabled(false);
    EXPECT_LT(widths[1], widths[0]) << "less was drawn";
    ASSERT_EQ(pictures[0].rgba.size(), pictures[1].rgba.size());
    int largest = 0;
    for (std::size_t i = 0; i < pictures[0].rgba.size(); ++i)
      largest = std::max(largest, std::abs(int(pictures[0].rgba[i]) - int(pictures[1].rgba[i])));
    EXPECT_LE(largest, 1) << c.width << "x" << c.height;
  }
}

}  // namespace
}  // namespace zadaradud::metal
