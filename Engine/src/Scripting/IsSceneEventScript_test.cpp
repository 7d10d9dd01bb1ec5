#include "Scripting/IsSceneEventScript.h"

#include <gtest/gtest.h>

namespace zadaradud {
namespace {

TEST(IsSceneEventScript, TellsListenersFromValues) {
  EXPECT_TRUE(IsSceneEventScript("engine.on('update', () => {});"));
  EXPECT_TRUE(IsSceneEventScript("// myscene.on("));
  EXPECT_FALSE(IsSceneEventScript("scene.on('update', f); export function update(value) { return value; }"));
  EXPECT_FALSE(IsSceneEventScript("Scene.on('update', f)"));
  EXPECT_FALSE(IsSceneEventScript("scene.once('update', f)"));
}

}  // namespace
}  // namespace zadaradud
