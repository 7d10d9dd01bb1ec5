#include "Scene/Parse/Materials/LayerTextureRef.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "Scene/Parse/wpscene/TestAssets.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

constexpr auto kFirst = LayerCompositeSlot::First, kSecond = LayerCompositeSlot::Second;

TEST(LayerTextureRef, CompositeNamesCarryALayerAndASlot) {
  const std::string prefix = "_rt_imageLayerComposite_";
  struct Case {
    std::string rest;
    std::optional<std::int32_t> id;
    LayerCompositeSlot slot = LayerCompositeSlot::None;
  };
  for (const Case& each : std::vector<Case>{{"12", 12, kFirst},
                                            {"12_a", 12, kFirst},
                                            {"012_B", 12, kSecond},
                                            {"12_c", {}},
                                            {"12_", {}},
                                            {"_a", {}},
                                            {"", {}},
                                            {"-1", {}},
                                            {"12_ab", {}},
                                            {"2147483648", {}},
                                            {std::string(1 << 20, '9'), {}}}) {
    LayerCompositeSlot slot{};
    EXPECT_EQ(ParseImageLayerCompositeId(prefix + each.rest, &slot), each.id) << each.rest.substr(0, 20);
    EXPECT_EQ(slot, each.slot);
  }
  EXPECT_FALSE(ParseImageLayerCompositeId("x" + prefix + "12"));
  EXPECT_TRUE(IsOwnEffectChainInput(prefix + "12_a", 12));
  EXPECT_FALSE(IsOwnEffectChainInput(prefix + "0", 0));
}

const json kObjects = json::parse(R"([
  {"id": 1, "name": "sky", "image": "a", "textures": ["sea"]},
  {"id": 2, "name": "sea", "effects": [{"textures": ["_rt_imageLayerComposite_2_a", "_rt_imageLayerComposite_3_b"]}]},
  {"id": 3, "name": "rain", "dependencies": [3, 0, 2, 2.0]},
  {"id": 4, "name": "twin", "image": "b", "visible": false, "dependencies": [5]},
  {"id": 5, "name": "twin"},
  {"id": 5, "name": "late"},
  {"id": 6.0, "name": "real", "textures": ["sky", 7, "_rt_imageLayerComposite_9"]},
  {"id": 0}, "no object"
])");

TEST(LayerTextureRef, NamesOfLayersBecomeLinksUnlessAFileHasTheName) {
  testing::TestAssets assets;
  assets.Write("materials/sky.tex", "");
  assets.Write("materials/rain.png", "");
  const LayerObjectIndex index = BuildLayerObjectIndex(kObjects);
  EXPECT_EQ(index.entries.at(5).name, "twin");
  EXPECT_EQ(index.entries.at(5).position, 4);
  EXPECT_FALSE(index.entries.contains(6));

  struct Case {
    const char *name, *becomes;
    std::int32_t layer;
    bool namesLayer;
    const char* error = "";
  };
  const char *absent = "a texture names a layer that does not exist",
             *sharedId = "a texture names a layer whose id is not unique",
             *sharedName = "a texture names a layer whose name is not unique";
  for (const Case& each :
       {Case{"sea", "_rt_link_2", 2, true}, Case{"sky", "sky", 0, false}, Case{"rain", "rain", 0, false},
        Case{"util/white", "util/white", 0, false}, Case{"unknown", "unknown", 0, false},
        Case{"_rt_default", "_rt_default", 0, false}, Case{"twin", "twin", 0, true, sharedName},
        Case{"late", "late", 5, true, sharedId}, Case{"_rt_imageLayerComposite_5", "_rt_link_5", 5, true, sharedId},
        Case{"_rt_imageLayerComposite_9", "_rt_link_9", 9, true, absent}}) {
    const auto resolution = ResolveLayerTextureName(each.name, index, &assets.vfs());
    EXPECT_EQ(resolution.name, each.becomes);
    EXPECT_EQ(resolution.layerId, each.layer) << each.name;
    EXPECT_EQ(resolution.namesLayer, each.namesLayer) << each.name;
    EXPECT_EQ(resolution.error, each.error) << each.name;
  }
  EXPECT_EQ(ResolveLayerTextureName("sky", index, nullptr).name, "_rt_link_1");
}

TEST(LayerTextureRef, ReferencesAreGatheredInOrderAndFollowed) {
  const LayerObjectIndex index = BuildLayerObjectIndex(kObjects);
  const auto refs = CollectLayerTextureRefs(kObjects, index, nullptr);
  const auto none = LayerCompositeSlot::None;
  using Ref = LayerTextureRef;
  EXPECT_THAT(refs, ElementsAre(Ref{1, 2, none}, Ref{2, 3, kSecond}, Ref{3, 2, none}, Ref{4, 5, none}, Ref{0, 1, none},
                                Ref{0, 9, kFirst}));
  EXPECT_EQ(ClassifyLayerTextureReferences(refs, index), "a texture names a layer whose id is not unique");
  EXPECT_EQ(ClassifyLayerTextureReferences({refs[0], refs[5]}, index), "a texture names a layer that does not exist");
  EXPECT_EQ(ClassifyLayerTextureReferences({refs[0], refs[1]}, index), "");
  EXPECT_THAT(CollectLayerTextureRefs("no list", index, nullptr), IsEmpty());
}

}  // namespace
}  // namespace zadaradud
