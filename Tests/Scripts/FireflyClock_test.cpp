#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scripting/Engine/Natives/LocalTimeOfDay.h"
#include "Tests/Scripts/Performance.h"

namespace scripts {
namespace {

using namespace zadaradud;

const std::string kExample = ZORVANE_TESTS "/../Examples/firefly-clock";
constexpr std::size_t kOtherLayers = 6;

TEST(FireflyClock, ShowsTheHourAndFireflies) {
  const Performance performance(kExample + "/project.json", 480, 270);
  // Along the hour hand, as far out as it is still thick.
  const auto onTheHand = [](const wallpapers::Picture& picture, double turnsAhead) {
    const double angle = 2 * std::numbers::pi * (2 * *LocalTimeOfDay(std::chrono::system_clock::now()) + turnsAhead);
    return picture.at(int(295 + 16 * std::sin(angle)), int(110 - 16 * std::cos(angle)))[1] < 140;
  };
  const auto glowInTheGrass = [](const wallpapers::Picture& picture) {
    int bright = 0;
    for (int i = 0; i < 480 * 40; ++i) bright += picture.at(i % 480, 215 + i / 480)[1] > 140;
    return bright;
  };
  EXPECT_TRUE(performance.Await([&] {
    const wallpapers::Picture picture = performance.Shown();
    return picture.width > 0 && glowInTheGrass(picture) > 3 && onTheHand(picture, 0) &&
           !(onTheHand(picture, 0.25) && onTheHand(picture, 0.5) && onTheHand(picture, 0.75));
  }));
  EXPECT_THAT(Performance::Errors(), ::testing::IsEmpty());
}

TEST(FireflyClock, HasOneFireflyMoreEachTimeAndTheyFleeThePointer) {
  const zadaradud::testing::PatientScripts patient;
  const zadaradud::testing::TemporaryFolder storage;
  zadaradud::testing::TestWallpaper wallpaper(kExample);
  wallpaper.properties["fireflies"] = RuntimeScalarValue::Float(0);
  wallpaper.request.storageDirectory = storage.path();

  for (std::size_t evening = 1; evening <= 3; ++evening) {
    const std::shared_ptr<Scene> scene = wallpaper.Parse();
    SceneRuntimeContext& runtime = *scene->runtime;
    runtime.Tick(0.03);
    ASSERT_EQ(runtime.order->LayerCount(), kOtherLayers + evening);

    // Left alone it strays by less than 130.
    const auto place = [&] { return runtime.layers->NodeTranslate(runtime.order->LayerNameAt(kOtherLayers)); };
    const Vector3f home = place();
    runtime.input->SetCursorEnter(true);
    for (int frame = 0; frame < 30; ++frame) {
      runtime.input->SetCursorWorldPosition(place() - Vector3f{20, 0, 0});
      runtime.Tick(0.03);
    }
    EXPECT_GT(place().x() - home.x(), 300);
  }
}

}  // namespace
}  // namespace scripts
