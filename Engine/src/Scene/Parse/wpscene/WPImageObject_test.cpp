#include "Scene/Parse/wpscene/WPImageObject.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Scene/Parse/wpscene/PuppetAnimationLayers.h"
#include "Scene/Parse/wpscene/TestAssets.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

const std::string kMaterial = R"({"passes": [{"shader": "genericimage2", "textures": ["util/white", "other"]}]})";

// An image object whose model is the given one; its material is "m.json" unless it names another.
struct Loaded {
  Loaded(json model, json object = json::object(), const std::string& material = kMaterial) {
    if (model.is_object() && !model.contains("material")) model["material"] = "m.json";
    const testing::TestAssets assets({{"model.json", model.dump()},
                                      {"m.json", material},
                                      {"effect.json", R"({"passes": [{"material": "m.json"}]})"}});
    if (!object.contains("image")) object["image"] = "model.json";
    usable = image.FromJson(object, assets.vfs());
  }
  WPImageObject image;
  bool usable;
};

TEST(WPImageObject, FindsItsSize) {
  const struct {
    json model, object;
    std::array<float, 2> size;
  } cases[] = {
      {{{"width", 64}, {"height", 32}}, {{"size", "512 256"}}, {512, 256}},
      {{{"width", 64}, {"height", 32}}, {{"size", "512"}}, {2, 2}},
      {{{"width", 512}}, {{"origin", "1 2 3"}}, {512, 0}},
      {{{"height", 32}}, {{"origin", "960 540 0"}}, {1920, 1080}},
      {{{"fullscreen", true}, {"width", 64}}, {{"size", "512 256"}, {"parallaxDepth", "1 1"}}, {2, 2}},
  };
  for (const auto& row : cases) {
    const Loaded loaded(row.model, row.object);
    EXPECT_TRUE(loaded.usable);
    EXPECT_EQ(loaded.image.size, row.size) << row.model << row.object;
    EXPECT_EQ(loaded.image.parallaxDepth[0], loaded.image.fullscreen ? 0 : 1);
  }
}

TEST(WPImageObject, GathersObjectModelMaterialAndEffects) {
  testing::LogCapture log;
  const auto [image, usable] = Loaded(
      {{"passthrough", true}, {"puppet", "p.mdl"}, {"cropoffset", "3 4"}},
      json::parse(R"({"id": 5, "name": "sky", "alpha": {"animation": {}, "value": 0.5}, "visible": 1, "solid": false,
                      "colorBlendMode": 9.9, "config": {"passthrough": false}, "attachment": "hand",
                      "animationlayers": [{"animation": 3}],
                      "instance": {"textures": [null, "mine"], "combos": {"A": 1}},
                      "effects": [{"file": "effect.json", "id": 1}, {"id": 2}, {"file": "effect.json", "id": 3}]})"));
  ASSERT_TRUE(usable);
  EXPECT_EQ(image.id, 5);
  EXPECT_EQ(image.alpha, 0.5f);
  EXPECT_TRUE(image.alphaDriven);
  EXPECT_TRUE(image.visible);
  EXPECT_TRUE(image.copybackground && image.clampuvs && !image.solid);
  EXPECT_EQ(image.colorBlendMode, 9);
  EXPECT_TRUE(image.modelPassthrough && !image.passthrough);
  EXPECT_TRUE(image.hasPuppet);
  EXPECT_THAT(image.cropoffset, ElementsAre(3, 4));
  EXPECT_EQ(image.animationLayers.size(), 1u);
  EXPECT_THAT(image.material.textures, ElementsAre("util/white", "mine"));
  EXPECT_EQ(image.material.combos.at("A"), 1);
  ASSERT_EQ(image.effects.size(), 2u);
  EXPECT_EQ(image.effects[1].id, 3);
  EXPECT_THAT(log.Take(), ElementsAre("1 effect instance has no file"));
}

TEST(WPImageObject, StaysInPlaceWhenItShowsWhatLiesBehindIt) {
  const Loaded card({{"passthrough", true}}, {{"parallaxDepth", "1 1"}}, R"({"passes": [{"shader": "passthrough"}]})");
  EXPECT_THAT(card.image.parallaxDepth, ElementsAre(0, 0));
}

TEST(WPImageObject, TheSystemsPictureIsNotTinted) {
  const json colour = {{"user", "tint"}, {"value", "1 0 0"}};
  const json cover = {{"name", "$mediaThumbnail"}, {"type", "system"}};
  const auto load = [&](json userTextures) {
    return Loaded(json::object(), {{"color", colour}, {"instance", {{"usertextures", std::move(userTextures)}}}}).image;
  };
  const WPImageObject replaced = load(json::array({cover})), tinted = load({nullptr, cover, cover});
  EXPECT_TRUE(replaced.systemTextureOnWhite);
  EXPECT_THAT(replaced.color, ElementsAre(1, 1, 1));
  EXPECT_FALSE(replaced.fieldBindings.contains("color"));
  EXPECT_FALSE(tinted.systemTextureOnWhite);
  EXPECT_THAT(tinted.color, ElementsAre(1, 0, 0));
  EXPECT_TRUE(tinted.fieldBindings.contains("color"));
}

TEST(WPImageObject, SaysWhatIsMissing) {
  const struct {
    json model, object;
    const char* line;
  } cases[] = {
      {json::object(), {{"image", ""}}, "1 image object has no image"},
      {json::object(), {{"image", "none.json"}}, "1 cannot load model file none.json"},
      {json::array(), json::object(), "1 cannot load model file model.json"},
      {{{"material", 1}}, json::object(), "1 model model.json has no material"},
      {{{"material", "none.json"}}, json::object(), "1 cannot load material file none.json"},
  };
  testing::LogCapture log;
  for (const auto& row : cases) {
    EXPECT_FALSE(Loaded(row.model, row.object).usable);
    EXPECT_EQ(log.Take().back(), row.line);
  }
  EXPECT_TRUE(Loaded(json::object(), json::object(), "{}").usable);
  EXPECT_THAT(log.Take(), ElementsAre("1 material has no passes", "1 material m.json is not valid"));
}

TEST(PuppetAnimationLayers, AreAppendedAsTheyAreAndAsWritten) {
  const json list = {
      {{"animation", 2.9}, {"rate", -1}, {"blend", "x"}, {"visible", 0}, {"additive", {{"value", true}}}},
      5,
      {{"animation", 1e10}, {"blendtime", 2}}};
  std::vector<WPPuppetLayer::AnimationLayer> layers;
  std::vector<json> written;
  ParsePuppetAnimationLayers(json::object(), layers, written);
  ParsePuppetAnimationLayers(list, layers, written);
  ASSERT_EQ(layers.size(), 2u);
  EXPECT_EQ(layers[0].animation, 2);
  EXPECT_EQ(layers[0].rate, -1);
  EXPECT_EQ(layers[0].blend, 1);
  EXPECT_TRUE(layers[0].visible && layers[0].additive);
  EXPECT_EQ(layers[1].animation, 2147483647);
  EXPECT_EQ(layers[1].blendTime, 2);
  EXPECT_THAT(written, ElementsAre(list[0], list[2]));
}

}  // namespace
}  // namespace zadaradud::wpscene
