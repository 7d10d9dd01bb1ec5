#include "Scripting/Engine/MadeByScripts.h"

#include <gtest/gtest.h>

#include "Runtime/Layers/ModelData.h"

namespace zadaradud {
namespace {

ModelDataShapeUpdate ShapeOf(std::size_t kilobytes) {
  return {.vertices = ModelDataBuffer{ModelDataElement::Float, nullptr, kilobytes << 10}};
}

TEST(MadeByScripts, AShapeIsStillCountedWhenTheOneBeforeItGoesAndComesBack) {
  ScriptLimits limits;
  limits.modelBytes = 1 << 20;
  MadeByScripts made(limits);
  const ModelDataShapeUpdate unchanged, removed{.remove = true};
  const ModelDataUpdate large{.shapes = {ShapeOf(600)}};

  made.ReplaceModel(1, {.shapes = {ShapeOf(1), ShapeOf(600)}});
  made.ReplaceModel(1, {.shapes = {removed}});
  made.ReplaceModel(1, {.shapes = {ShapeOf(1)}});
  EXPECT_FALSE(made.HasRoomForModel(MadeByScripts::kNoModel, large));

  made.ReplaceModel(1, {.shapes = {unchanged, removed}});
  EXPECT_TRUE(made.HasRoomForModel(MadeByScripts::kNoModel, large));
}

TEST(MadeByScripts, TheTargetsOfALayerCountUntilItGoes) {
  ScriptLimits limits;
  limits.targetBytes = 1 << 20;
  MadeByScripts made(limits);
  made.AddLayer("glow", MadeByScripts::kNoModel, 2 << 20);
  EXPECT_FALSE(made.HasRoomForLayer());
  made.RemoveLayer("glow");
  EXPECT_TRUE(made.HasRoomForLayer());
}

}  // namespace
}  // namespace zadaradud
