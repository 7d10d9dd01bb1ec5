#include <time.h>

#include <deque>
#include <string>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "SideBySide/SideBySide.h"
#include "Tests/Layers/Stage.h"

namespace wallpapers {
namespace {

// Of this thread alone: the drawing itself is the driver's, and the same in both kinds of frame.
double threadSeconds() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
}

// A frame that makes one layer and destroys one, beside a frame that only moves one.
void compareFrames(int layerCount) {
  const zadaradud::testing::LogCapture quiet;
  const Sketch sketch("[]");
  Stage stage(sketch);
  zadaradud::SceneRuntimeContext& runtime = stage.runtime();
  std::deque<std::string> layers;
  int placed = 0;
  const auto place = [&] {
    ++placed;
    runtime.layers->SetNodeTranslate(layers.back(), {float(placed * 7 % 160), float(placed * 13 % 90), 0});
  };
  const auto make = [&] {
    layers.push_back(runtime.runtimeLayers->CreateLayerFromTemplate("models/card.json", {}, {}));
    runtime.layers->SetNodeSize(layers.back(), {4, 4});  // with vertices of its own, as a loaded layer has
    place();
  };
  const auto frameAfter = [&](const auto& change) {
    for (int i = 0; i < 3; ++i) {  // so that it follows frames of its own kind
      change();
      stage.frames();
    }
    const double start = threadSeconds();
    change();
    stage.frames();
    return threadSeconds() - start;
  };
  for (int i = 0; i < layerCount; ++i) make();
  const auto churn = [&] {
    make();
    runtime.runtimeLayers->DestroyLayer(layers.front(), nullptr);
    layers.pop_front();
  };
  side_by_side::compare([&] { return frameAfter(churn); }, [&] { return frameAfter(place); });
}

SIDE_BY_SIDE("layer-churn") { compareFrames(1000); }
SIDE_BY_SIDE("layer-churn-4000") { compareFrames(4000); }

// A frame whose script makes 63 bars from the configuration of the first, as visualisers do, beside one in which the
// same template is copied without a script. Those of the frame before go.
SIDE_BY_SIDE("layer-copies") {
  constexpr int kCopies = 63, kFrames = 5;
  constexpr char kBar[] = R"([{"id": 1, "name": "bar", "image": "models/card.json", "origin": "10 10 0"}])";
  const zadaradud::testing::LogCapture quiet;
  const Sketch scripted(kBar, "{}", R"(
    let bars = [];
    export function update(shown) {
      const settings = thisScene.getInitialLayerConfig('bar');
      for (const bar of bars) thisScene.destroyLayer(bar);
      bars = Array.from({length: 63}, () => thisScene.createLayer(settings));
      return shown;
    })");
  const Sketch plain(kBar);
  Stage byScript(scripted), byHand(plain);
  std::deque<std::string> bars;
  const auto copy = [&] {
    zadaradud::SceneRuntimeContext& runtime = byHand.runtime();
    for (const std::string& bar : bars) runtime.runtimeLayers->DestroyLayer(bar, nullptr);
    bars.clear();
    for (int i = 0; i < kCopies; ++i) {
      bars.push_back(runtime.runtimeLayers->CreateLayerFromTemplate("models/card.json", {}, {}));
      runtime.layers->SetNodeTranslate(bars.back(), {10, 10, 0});
    }
  };
  const auto timed = [](const auto& work) {
    const double start = threadSeconds();
    for (int i = 0; i < kFrames; ++i) work();
    return threadSeconds() - start;
  };
  side_by_side::compare([&] { return timed([&] { byScript.frames(); }); },
                        [&] { return timed([&] { copy(), byHand.frames(); }); });
}

}  // namespace
}  // namespace wallpapers
