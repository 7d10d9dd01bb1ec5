#include "Scene/Parse/wpscene/WPMiscObjectBase.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;

TEST(WPMiscObjectBase, ReadsWhatAllObjectsHave) {
  const json visible = {{"script", "scene.on('tick', f)"}, {"value", false}};
  const json origin = {{"animation", json::object()}, {"value", "1 2 3"}};
  WPMiscObjectBase object;
  object.FromCommonJson({{"id", 7.0},
                         {"parent", -2147483648},
                         {"name", "sky"},
                         {"origin", origin},
                         {"scale", 2},
                         {"angles", "0.5"},
                         {"parallaxDepth", "0.25 0"},
                         {"visible", visible},
                         {"locktransforms", 1},
                         {"nointerpolation", true},
                         {"dependencies", {3, "4", 5.0, 6.5, -1}},
                         {"instance", {1}}});
  EXPECT_EQ(object.id, 7);
  EXPECT_EQ(object.parent, -2147483648);
  EXPECT_EQ(object.name, "sky");
  EXPECT_THAT(object.origin, ElementsAre(1, 2, 3));
  EXPECT_FALSE(object.originDriven);
  EXPECT_THAT(object.scale, ElementsAre(2, 2, 2));
  EXPECT_THAT(object.angles, ElementsAre(0.5, 0, 0));
  EXPECT_THAT(object.parallaxDepth, ElementsAre(0.25, 0));
  EXPECT_FALSE(object.visible);
  EXPECT_TRUE(object.visibleDriven);
  EXPECT_FALSE(object.locktransforms);
  EXPECT_TRUE(object.nointerpolation);
  EXPECT_THAT(object.dependencies, ElementsAre(3, 5, -1));
  EXPECT_TRUE(object.instance.is_null());
  EXPECT_EQ(object.fieldBindings, json({{"origin", origin}, {"visible", visible}}));
}

TEST(WPMiscObjectBase, TakesOnlyWholeNumbersForIds) {
  for (const json& id : {json(7.5), json("7"), json({{"value", 7}}), json(4294967295), json(true), json(-1e30)}) {
    WPMiscObjectBase object;
    object.FromCommonJson({{"id", id}, {"parent", id}});
    EXPECT_EQ(object.id, 0) << id;
    EXPECT_EQ(object.parent, -1) << id;
  }
}

}  // namespace
}  // namespace zadaradud::wpscene
