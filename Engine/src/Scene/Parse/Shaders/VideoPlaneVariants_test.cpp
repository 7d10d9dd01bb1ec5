#include "Scene/Parse/Shaders/VideoPlaneVariants.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <thread>

#include "Scene/Scene.h"
#include "Shader/SceneMetalProgram.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using State = SceneMetalVariantState;

std::shared_ptr<SceneMetalProgram> VideoProgram(int number, std::uint32_t planeSlot = 0) {
  auto inputs = std::make_shared<SceneMetalVariantInputs>();
  inputs->shaderName = "video" + std::to_string(number);
  inputs->units = {
      {ShaderType::Vertex, "attribute vec3 a_Position;\nvoid main() { gl_Position = vec4(a_Position, 1.0); }", {}},
      {ShaderType::Fragment,
       "uniform sampler2D g_Texture0;\nvoid main() { gl_FragColor = texSample2D(g_Texture0, vec2(0.5, 0." +
           std::to_string(number) + ")); }",
       {}}};
  inputs->textureInfos = {{.present = true, .enabled = true}};
  inputs->planeSlot = planeSlot;
  auto program = std::make_shared<SceneMetalProgram>();
  program->variantInputs = std::move(inputs);
  return program;
}

void FillWithVideos(Scene& scene, int count) {
  for (int i = 0; i < count; ++i) scene.variantPrograms.push_back(VideoProgram(i));
}

int CountIn(const Scene& scene, State state) {
  return static_cast<int>(std::ranges::count_if(scene.variantPrograms, [&](const auto& program) {
    const std::lock_guard lock(program->variantMutex);
    return program->variantState == state;
  }));
}

// Draws frames until none of the scene's programs waits any more.
bool EndsUp(const Scene& scene, State state) {
  for (int frame = 0; frame < 30000; ++frame) {
    RequestSceneMetalVariants(scene, true, "");
    if (CountIn(scene, state) == static_cast<int>(scene.variantPrograms.size())) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  return false;
}

struct VideoPlaneVariantsTest : ::testing::Test {
  ~VideoPlaneVariantsTest() override { ShutdownSceneMetalVariants(); }
  testing::LogCapture log;
};

TEST_F(VideoPlaneVariantsTest, FortyProgramsEndReadyThroughACancel) {
  Scene scene;
  FillWithVideos(scene, 40);
  RequestSceneMetalVariants(scene, false, "");
  EXPECT_EQ(CountIn(scene, State::Idle), 40);
  RequestSceneMetalVariants(scene, true, "");
  EXPECT_LE(CountIn(scene, State::Queued), 33);
  CancelSceneMetalVariants();
  EXPECT_GE(CountIn(scene, State::Idle), 7);
  EXPECT_TRUE(EndsUp(scene, State::Ready));

  const auto& variant = *scene.variantPrograms.back()->variant;
  EXPECT_EQ(variant.stages.size(), 2u);
  EXPECT_FALSE(variant.reflection.empty());
  const auto count = SceneMetalVariantCompileCount();
  RequestSceneMetalVariants(scene, true, "");
  EXPECT_EQ(SceneMetalVariantCompileCount(), count);
}

// Each scene asks only once for each program, so none may be forgotten when the other one's shutdown crosses it.
TEST_F(VideoPlaneVariantsTest, ShutdownOfOneSceneForgetsNoProgramOfAnother) {
  for (int round = 0; round < 20; ++round) {
    Scene staying, leaving;
    FillWithVideos(staying, 3);
    FillWithVideos(leaving, 2);
    RequestSceneMetalVariants(leaving, true, "");
    std::thread first(ShutdownSceneMetalVariants), second(ShutdownSceneMetalVariants);
    std::this_thread::sleep_for(std::chrono::microseconds(200 * round));
    ASSERT_TRUE(EndsUp(staying, State::Ready)) << round;
    first.join();
    second.join();
  }
}

TEST_F(VideoPlaneVariantsTest, FailedOneIsToldOnceAndNotTriedAgain) {
  Scene scene;
  scene.variantPrograms = {VideoProgram(1, 5)};
  ASSERT_TRUE(EndsUp(scene, State::Failed));
  RequestSceneMetalVariants(scene, true, "");
  ShutdownSceneMetalVariants();
  EXPECT_EQ(scene.variantPrograms[0]->variant->error, "the shader cannot sample the video as planes");
  EXPECT_THAT(log.Take(),
              ::testing::ElementsAre("1 shader 'video1': no texture slot 5 to sample as planes",
                                     "0 metal video plane variant of 'video1' not used: the shader cannot sample the "
                                     "video as planes"));
}

}  // namespace
}  // namespace zadaradud
