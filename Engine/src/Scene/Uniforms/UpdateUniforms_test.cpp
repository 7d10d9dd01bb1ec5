#include <gmock/gmock.h>

#include <ctime>
#include <eigen3/Eigen/Dense>

#include "Scene/SceneImageEffectLayer.h"
#include "Scene/Uniforms/TestUniforms.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::FloatEq;
using ::testing::Pair;

using Floats = std::vector<float>;
using Mat = Eigen::Matrix4d;

Mat ToEigen(const Matrix4d& m) { return Eigen::Map<const Mat>(m.data); }

Floats Of(const Mat& m) {
  const Eigen::Matrix4f f = m.cast<float>();
  return {f.data(), f.data() + 16};
}

Floats NormalsOf(const Mat& m) {
  Floats floats;
  for (int column = 0; column < 3; ++column) {
    const Eigen::Vector3f axis = m.block<3, 1>(0, column).normalized().cast<float>();
    floats.insert(floats.end(), {axis.x(), axis.y(), axis.z(), 0});
  }
  return floats;
}

Mat Placed(const Eigen::Vector3d& at, const Eigen::Vector3d& angles = {0, 0, 0},
           const Eigen::Vector3d& scale = {1, 1, 1}) {
  using Eigen::AngleAxisd, Eigen::Vector3d;
  return (Eigen::Translation3d(at) * AngleAxisd(angles.z(), Vector3d::UnitZ()) *
          AngleAxisd(angles.y(), Vector3d::UnitY()) * AngleAxisd(angles.x(), Vector3d::UnitX()) * Eigen::Scaling(scale))
      .matrix();
}

Mat ScaledColumns(const Mat& m, double x, double y) { return m * Eigen::Vector4d(x, y, 1, 1).asDiagonal(); }

void ExpectEqual(const std::map<std::string, Floats>& actual, const std::map<std::string, Floats>& expected) {
  for (const auto& [name, values] : actual) EXPECT_TRUE(expected.contains(name)) << name << " is not expected";
  for (const auto& [name, values] : expected) {
    const auto it = actual.find(name);
    ASSERT_NE(it, actual.end()) << name << " is missing";
    ASSERT_EQ(it->second.size(), values.size()) << name;
    for (std::size_t i = 0; i < values.size(); ++i)
      EXPECT_NEAR(it->second[i], values[i], 2e-5 * std::max(1.0f, std::abs(values[i]))) << name << "[" << i << "]";
  }
}

class UpdateUniforms : public testing::UniformTest {
 protected:
  // 18:30:15.25, wherever the test runs.
  static std::chrono::system_clock::time_point Evening() {
    std::tm local{.tm_sec = 15, .tm_min = 30, .tm_hour = 18, .tm_mday = 2, .tm_mon = 5, .tm_year = 124, .tm_isdst = -1};
    return std::chrono::system_clock::from_time_t(std::mktime(&local)) + std::chrono::milliseconds(250);
  }

  SceneLight& AddLight(LightKind kind, const Vector3f& at) {
    auto light = std::make_unique<SceneLight>();
    light->kind = kind;
    light->colour = {1, 0.5f, 0.25f};
    light->intensity = 2;
    light->radius = 10;
    light->exponent = 3;
    light->node = std::make_shared<SceneNode>("", at);
    return *scene.lights.emplace_back(std::move(light));
  }
};

TEST_F(UpdateUniforms, OfALayerInTheScene) {
  now = Evening();
  scene.runTime = 12.5;
  scene.frameTime = 0.25;
  updater.cameraParallax = true;
  updater.cameraParallaxDelay = 0;
  updater.cameraParallaxAmount = 0.5f;
  updater.cameraParallaxMouseInfluence = 0.5f;
  updater.SetScreenSize(1600, 800);
  updater.SetTexelSize(1.0f / 500, 1.0f / 800);  // a part as wide as that is drawn
  scene.renderTargets["_rt_other"] = {.width = 64, .height = 32, .mipLevels = 3};

  WPShaderValueData data;
  data.parallaxDepth = {0.5f, 0.25f};
  data.altModelScale = {2, 3};
  data.textureBindings = {{1, "_rt_other"}, {13, "_rt_other"}, {2, "_rt_missing"}};
  const auto layer = AddLayer({300, 200, 10}, data);
  layer->SetRotation({0.1f, 0.2f, 0.3f});
  layer->SetScale({2, 3, 1});
  layer->drawOffset = {5, 6, 0};

  BeginFrameWithPointerAt(0.2, 0.9);
  updater.MouseButtonsInput(1);
  BeginFrameWithPointerAt(0.7, 0.4);

  const Mat projection = ToEigen(scene.mainCamera->GetViewProjectionMatrix());
  const Mat world = Placed({300, 200, 10}, {0.1f, 0.2f, 0.3f}, {2, 3, 1});
  Mat drawn = world;
  drawn(0, 3) += 5;
  drawn(1, 3) += 6;
  Mat model = drawn;
  model(0, 3) += (300 + (0.5 - 0.7) * 1920 * 0.5 - 960) * 0.5 * 0.5;
  model(1, 3) += (200 - (0.5 - 0.4) * 1080 * 0.5 - 540) * 0.25 * 0.5;
  Floats viewports = Of(projection);
  for (int i = 0; i < 5; ++i)
    for (const float v : Of(Mat::Identity())) viewports.push_back(v);
  const float day = (18 * 3600 + 30 * 60 + 15.25f) / 86400;

  std::map<std::string, Floats> expected = {
      {"g_ModelMatrix", Of(model)},
      {"g_ModelMatrixInverse", Of(model.inverse())},
      {"g_AltModelMatrix", Of(ScaledColumns(model, 2, 3))},
      {"g_NormalModelMatrix", NormalsOf(model)},
      {"g_AltNormalModelMatrix", NormalsOf(model)},
      {"g_ViewProjectionMatrix", Of(projection)},
      {"g_AltViewProjectionMatrix", Of(projection)},
      {"g_ViewportViewProjectionMatrices", viewports},
      {"g_ModelViewProjectionMatrix", Of(projection * model)},
      {"g_ModelViewProjectionMatrixInverse", Of((projection * model).inverse())},
      {"g_LayerModelMatrix", Of(world)},
      {"g_EffectModelMatrix", Of(drawn)},
      {"g_EffectModelViewProjectionMatrix", Of(projection * drawn)},
      {"g_EffectModelViewProjectionMatrixInverse", Of((projection * drawn).inverse())},
      {"g_Time", {12.5f}},
      {"g_Frametime", {0.25f}},
      {"g_DayTime", {day}},
      {"g_Daytime", {day}},
      {"g_PointerPosition", {0.7f, 0.4f}},
      {"g_PointerPositionLast", {0.2f, 0.9f}},
      {"g_PointerState", {1, 1, 1, 0}},
      {"g_ParallaxPosition", {0.6f, 0.55f}},
      {"g_TextureReductionScale", {1}},
      {"g_Screen", {1600, 800, 2}},
      {"g_TexelSize", {1.0f / 1600, 1.0f / 800}},
      {"g_TexelSizeHalf", {0.5f / 1600, 0.5f / 800}},
      {"g_DrawnTexelSize", {1.0f / 500, 1.0f / 800}},
      {"g_Texture1Resolution", {64, 32, 64, 32}},
      {"g_Texture1MipMapInfo", {3}},
      {"g_Texture1Texel", {1.0f / 64, 1.0f / 32, 64, 32}},
      {"g_OrientationRight", {1, 0, 0}},
      {"g_OrientationUp", {0, 1, 0}},
      {"g_OrientationForward", {0, 0, 1}},
      {"g_EyePosition", {960, 540, 2000}},
      {"g_ViewForward", {0, 0, -1}},
      {"g_ViewUp", {0, 1, 0}},
      {"g_ViewRight", {1, 0, 0}},
      {"g_LightsPosition", Floats(16)},
      {"g_LightsColorPremultiplied", Floats(12)},
      {"g_LightsColorRadius", Floats(16)},
  };
  for (const int bands : {16, 32, 64})
    for (const char* side : {"Left", "Right"})
      expected["g_AudioSpectrum" + std::to_string(bands) + side] = Floats(std::size_t{4} * bands);
  ExpectEqual(Draw(*layer), expected);

  updater.InitUniforms(layer.get(), testing::Declared({"g_Time"}));
  ExpectEqual(Draw(*layer), {{"g_Time", {12.5f}}});
}

// Flat layers before a flat camera are worked out in a shorter way, which whatever tilts must not take.
TEST_F(UpdateUniforms, OfLayersBeforeAnOrthographicCamera) {
  scene.mainCamera->projection.perspective = false;
  updater.cameraParallax = true;
  const auto layer = AddLayer({300, 200, 10}, {.parallaxDepth = {0.5f, 0.25f}});
  layer->SetScale({2, -3, 4});
  const Vector3f turns[] = {{0, 0, 0.3f}, {0.2f, 0, 0}, {0, 0.2f, 0}};
  for (const Vector3f& ofCamera : turns) {
    for (const Vector3f& ofLayer : turns) {
      scene.mainCamera->Node()->SetRotation(ofCamera);
      layer->SetRotation(ofLayer);
      Mat model = ToEigen(layer->WorldTrans());
      model(0, 3) += (300 - 960) * 0.5 * 0.5;
      model(1, 3) += (200 - 540) * 0.25 * 0.5;
      const Mat projected = ToEigen(scene.mainCamera->GetViewProjectionMatrix()) * model;

      Values values = Draw(*layer);
      std::erase_if(values, [](const auto& value) { return !value.first.starts_with("g_Model"); });
      ExpectEqual(values, {{"g_ModelMatrix", Of(model)},
                           {"g_ModelMatrixInverse", Of(model.inverse())},
                           {"g_ModelViewProjectionMatrix", Of(projected)},
                           {"g_ModelViewProjectionMatrixInverse", Of(projected.inverse())}});
    }
  }
}

TEST_F(UpdateUniforms, OfAnEffectThatDrawsALayersPicture) {
  const auto layer = AddLayer({300, 200, 0});
  SceneVolumetricLight light;
  light.lightMatrix(0, 3) = 7;
  light.renderVars[4] = {1, 2, 3, 4};
  WPShaderValueData data;
  data.layerNode = layer.get();
  const EffectArea area{{10, 20}, {4, 6}};
  data.effectArea = &area;
  const auto pass = AddLayer({}, data);
  pass->SetCamera("effect");

  const Mat projection = ToEigen(scene.mainCamera->GetViewProjectionMatrix()), world = Placed({300, 200, 0});
  const Mat covered = ScaledColumns(Placed({310, 220, 0}), 2, 3);
  Mat texture = projection * covered;
  // Any point of the screen leads to the layer's plane, not into the depth before it.
  texture.row(2) = texture.col(2).transpose() = Eigen::RowVector4d(0, 0, 1, 0);
  auto values = Draw(*pass);
  const auto expectEqual = [&values](const std::map<std::string, Floats>& expected) {
    std::map<std::string, Floats> chosen;
    for (const auto& [name, value] : expected) chosen[name] = values[name];
    ExpectEqual(chosen, expected);
  };
  expectEqual({{"g_ModelMatrix", Of(Mat::Identity())},
               {"g_LayerModelMatrix", Of(world)},
               {"g_EffectModelMatrix", Of(covered)},
               {"g_EffectModelViewProjectionMatrix", Of(texture)},
               {"g_EffectTextureProjectionMatrix", Of(texture)},
               {"g_EffectTextureProjectionMatrixInverse", Of(texture.inverse())}});

  data.volumetricLight = &light;
  updater.SetNodeData(pass.get(), data);
  values = Draw(*pass);
  expectEqual({{"g_AltModelMatrix", Of(Placed({7, 0, 0}))},
               {"g_AltViewProjectionMatrix", Of(Mat::Identity())},
               {"g_EffectModelMatrix", Of(Mat::Identity())},
               {"g_RenderVar0", {0, 0, 0, 0}},
               {"g_RenderVar4", {1, 2, 3, 4}}});
}

TEST_F(UpdateUniforms, OfALayerWhoseEffectsAreShownByAnotherCamera) {
  SceneCamera& shows = AddCamera("fullscreen", {960, 540, 0});
  auto chain = std::make_shared<SceneImageEffectLayer>("first", "second");
  chain->finalCamera = "fullscreen";
  AddCamera("chain", {}).effectLayer = std::move(chain);
  const auto layer = AddLayer({300, 200, 0});
  layer->SetCamera("chain");

  for (const bool flat : {true, false}) {
    shows.projection.perspective = !flat;
    const Mat expected = ToEigen((flat ? shows : *scene.mainCamera).GetViewProjectionMatrix()) * Placed({300, 200, 0});
    auto values = Draw(*layer);
    ExpectEqual({{"whole", values["g_EffectModelViewProjectionMatrix"]},
                 {"inverse", values["g_EffectModelViewProjectionMatrixInverse"]}},
                {{"whole", Of(expected)}, {"inverse", Of(expected.inverse())}});
  }
}

// A camera that shows one layer's own picture: nothing moves what is drawn through it.
TEST_F(UpdateUniforms, ThroughACameraOutsideTheSceneStayInPlace) {
  AddCamera("layer", {}).noParallax = true;
  const auto layer = AddLayer({300, 200, 0});
  layer->SetCamera("layer");
  EXPECT_EQ(Draw(*layer)["g_ModelMatrix"], Of(Mat::Identity()));
}

// Only the framed part of the picture is drawn, but effects' own pictures are drawn whole.
TEST_F(UpdateUniforms, FollowTheFramedPartOfThePicture) {
  scene.framed = true;
  scene.rasterWindow = {2, 2, 0.5, 0};
  scene.rasterWindowStamp = 1;
  const auto layer = AddLayer({}), pass = AddLayer({});
  pass->SetCamera("effect");
  Mat window = Mat::Identity();
  window(0, 0) = window(1, 1) = 2;
  window(0, 3) = 0.5;
  ExpectEqual({{"m", Draw(*layer)["g_ViewProjectionMatrix"]}},
              {{"m", Of(window * ToEigen(scene.mainCamera->GetViewProjectionMatrix()))}});
  EXPECT_EQ(Draw(*pass)["g_ViewProjectionMatrix"], Of(ToEigen(scene.FindCamera("effect")->GetViewProjectionMatrix())));
}

TEST_F(UpdateUniforms, TurnParticlesToTheCamera) {
  scene.mainCamera->Node()->SetRotation({0, 0.5f, 0});
  struct Case {
    std::uint8_t mode;
    Eigen::Vector3d forward, up;  // in the world
  };
  const Eigen::Vector3d toEye(std::sin(0.5f), 0, std::cos(0.5f)), y(0, 1, 0);
  const Mat turn = Placed({0, 0, 0}, {0, 0, 0.3f});
  const Eigen::Vector3d turnedY = turn.block<3, 1>(0, 1), turnedZ = turn.block<3, 1>(0, 2);
  for (const Case& c : {Case{1, toEye, turnedY - turnedY.dot(toEye) * toEye}, Case{5, toEye, y},
                        Case{2, turnedY.cross(toEye).cross(turnedY), turnedY}, Case{6, toEye, y},
                        Case{3, turnedY, -turnedZ}, Case{7, y, {0, 0, -1}}}) {
    WPShaderValueData data;
    data.orientationMode = c.mode;
    const auto node = AddLayer({}, data);
    node->SetRotation({0, 0, 0.3f});
    const Eigen::Matrix3d back = turn.block<3, 3>(0, 0).transpose();
    const Eigen::Vector3f forward = (back * c.forward).normalized().cast<float>(),
                          up = (back * c.up).normalized().cast<float>();
    const Eigen::Vector3f right = up.cross(forward).normalized();
    auto values = Draw(*node);
    SCOPED_TRACE(static_cast<int>(c.mode));
    ExpectEqual({{"forward", values["g_OrientationForward"]},
                 {"up", values["g_OrientationUp"]},
                 {"right", values["g_OrientationRight"]}},
                {{"forward", {forward.data(), forward.data() + 3}},
                 {"up", {up.data(), up.data() + 3}},
                 {"right", {right.data(), right.data() + 3}}});
  }
}

TEST_F(UpdateUniforms, PackTheLightsByKind) {
  scene.lightConfig = {.point = 2, .spot = 1, .tube = 1, .directional = 1};
  AddLight(LightKind::Point, {1, 2, 3});
  AddLight(LightKind::Tube, {4, 0, 0}).controlPoint = {0, 1, 0};
  AddLight(LightKind::Directional, {});
  SceneLight& spot = AddLight(LightKind::Spot, {0, 0, 5});
  spot.innerCone = 60;
  spot.outerCone = 90;
  AddLight(LightKind::None, {7, 8, 9}).slot = 3;
  SceneLight& hidden = AddLight(LightKind::None, {1, 1, 1});
  hidden.slot = 1;
  hidden.node->visible = false;
  scene.shadows.cookiesUsed = true;
  scene.shadows.rects = {1, 2, 3, 4};

  auto values = Draw(*AddLayer({}));
  std::map<std::string, Floats> lights;
  for (const auto& [name, value] : values)
    if (name.starts_with("g_L") && name != "g_LayerModelMatrix") lights[name] = value;
  ExpectEqual(lights, {{"g_LPoint_Color", {2, 1, 0.5f, 10, 0, 0, 0, 0}},
                       {"g_LPoint_Origin", {1, 2, 3, 3, 0, 0, 0, 0}},
                       {"g_LSpot_Color", {2, 1, 0.5f, 10}},
                       {"g_LSpot_Origin", {0, 0, 5, 0.5f}},
                       {"g_LSpot_Direction", {1, 0, 0, 0}},
                       {"g_LSpot_Exponent", {3, 0, 0, 0}},
                       {"g_LTube_Color", {2, 1, 0.5f, 10}},
                       {"g_LTube_OriginA", {4, 0, 0, 3}},
                       {"g_LTube_OriginB", {4, 1, 0, 0}},
                       {"g_LDirectional_Color", {2, 1, 0.5f, 1}},
                       {"g_LDirectional_Direction", {-1, 0, 0, 0}},
                       {"g_LFeature_ShadowProjectionTransform", {1, 2, 3, 4}},
                       {"g_LightsPosition", {0, 0, 0, 0, 1, 1, 1, 0, 0, 0, 0, 0, 7, 8, 9, 0}},
                       {"g_LightsColorPremultiplied", {0, 0, 0, 200, 0, 0, 0, 100, 0, 0, 0, 50}},
                       {"g_LightsColorRadius", {0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 2, 1, 0.5f, 10}}});
}

TEST_F(UpdateUniforms, ShowTheFrameOfASpriteSheetAndObeyScripts) {
  SpriteAnimation sheet;
  for (const float x : {0.0f, 0.25f, 0.5f})
    sheet.frames.push_back({.frameTime = 0.1f, .x = x, .uAxisX = 0.25f, .vAxisY = 1});
  sheet.totalDuration = 0.3f;
  sheet.sceneClock.timeLeft = 0.1f;
  sprites = {{0, sheet}, {13, sheet}};
  const auto layer = AddLayer({});
  const auto after = [&](double seconds) {
    scene.frameTime = seconds;
    return Draw(*layer)["g_Texture0Translation"].at(0);
  };

  EXPECT_THAT(Draw(*layer), ::testing::Contains(Pair("g_Texture0Rotation", ElementsAre(0.25f, 0, 0, 1))));
  EXPECT_FALSE(Draw(*layer).contains("g_Texture13Rotation"));
  EXPECT_EQ(after(0.05), 0);
  EXPECT_EQ(after(0.1), 0.25f);
  EXPECT_EQ(after(0.3), 0.25f) << "a whole turn later";
  EXPECT_EQ(after(0.1), 0.5f);
  EXPECT_EQ(layer->spriteFrame, 2);

  layer->spriteControlled = true;
  layer->spritePlaying = false;
  layer->spriteCommandFrame = 99;  // there is none, so the last
  ++layer->spriteCommandSerial;
  EXPECT_EQ(after(0.1), 0.5f);
  EXPECT_EQ(after(0.1), 0.5f) << "it rests there";
  EXPECT_EQ(layer->spriteAppliedSerial, layer->spriteCommandSerial);
  layer->spritePlaying = true;
  layer->spriteRate = 2;
  EXPECT_EQ(after(0.06), 0.0f);
  layer->spriteControlled = false;
  const float shown = after(0.1);
  EXPECT_EQ(shown, sheet.frames[static_cast<std::size_t>(sprites[0].sceneClock.frame)].x) << "the scene's clock again";
}

// What is kept while a frame is drawn is worked out anew for the next one.
TEST_F(UpdateUniforms, AreThoseOfTheFrame) {
  const auto a = AddLayer({}), b = AddLayer({});
  const auto declare = [this](SceneNode& node, const char* name) {
    updater.InitUniforms(&node, testing::Declared({name}));
  };
  const auto frame = [&](SceneNode& first, SceneNode& second) {
    updater.BeginDraw();
    const std::pair values{Draw(first), Draw(second)};
    updater.EndDraw();
    return values;
  };
  declare(*a, "g_Time");
  declare(*b, "g_ViewProjectionMatrix");
  const auto [time, view] = frame(*a, *b);
  EXPECT_TRUE(time.contains("g_Time"));

  scene.mainCamera->Node()->SetTranslate({0, 0, 500});
  const auto [movedView, sameTime] = frame(*b, *a);
  EXPECT_EQ(sameTime, time);
  EXPECT_EQ(movedView.at("g_ViewProjectionMatrix"), Of(ToEigen(scene.mainCamera->GetViewProjectionMatrix())));
  EXPECT_NE(movedView, view);

  declare(*b, "g_Screen");
  EXPECT_TRUE(frame(*b, *a).first.contains("g_Screen"));
}

TEST_F(UpdateUniforms, SendNothingWithoutMaterialOrCamera) {
  const auto layer = AddLayer({});
  layer->SetCamera("missing");
  EXPECT_TRUE(Draw(*layer).empty());
  layer->SetCamera("");
  layer->mesh->materials[0] = nullptr;
  EXPECT_TRUE(Draw(*layer).empty());
}

}  // namespace
}  // namespace zadaradud
