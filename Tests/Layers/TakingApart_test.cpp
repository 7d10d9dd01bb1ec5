// A script may hang any layer on one that it made, and destroy that. The examples have layers of every kind, some of
// which read, light or follow others.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerParents.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/LiveProperties.h"
#include "Tests/Layers/Stage.h"

namespace wallpapers {
namespace {

const std::filesystem::path kExamples = ZORVANE_TESTS "/../Examples";

std::vector<std::string> examples() {
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(kExamples))
    if (entry.is_directory()) names.push_back(entry.path().filename());
  std::ranges::sort(names);
  return names;
}

class TakingApart : public ::testing::TestWithParam<std::string> {};

TEST_P(TakingApart, WhatIsLeftPlaysOnAndAtLastRests) {
  const zadaradud::testing::LogCapture quiet;
  const zadaradud::testing::PatientScripts patient;
  const zadaradud::testing::TemporaryFolder cache;
  Stage stage(kExamples / GetParam() / "project.json", cache.path());
  zadaradud::SceneRuntimeContext& runtime = stage.runtime();
  stage.frames(2);
  while (runtime.order->LayerCount() > 0) {
    const std::string holder = runtime.runtimeLayers->CreateLayerFromTemplate("models/util/solidlayer.json", {}, {});
    ASSERT_TRUE(runtime.parents->SetNodeParent(runtime.order->LayerNameAt(0), holder, -1, false));
    ASSERT_TRUE(runtime.runtimeLayers->DestroyLayer(holder, nullptr));
    stage.frames(2);
    runtime.properties->ResetProjectPropertyOverride();  // tells all that still listens to the user's choices
  }
  EXPECT_EQ(runtime.DescribeTimeAdvancingWork() & ~zadaradud::kAnimationsWork, 0u) << "only the camera may fly on";
}

INSTANTIATE_TEST_SUITE_P(Examples, TakingApart, ::testing::ValuesIn(examples()), [](const auto& info) {
  std::string name = info.param;
  std::erase(name, '-');
  return name;
});

}  // namespace
}  // namespace wallpapers
