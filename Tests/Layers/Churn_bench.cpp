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

}  // namespace
}  // namespace wallpapers
