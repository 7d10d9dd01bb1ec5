#include "Scene/Parse/wpscene/WPParticleObject.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "Scene/Parse/wpscene/TestAssets.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;
using ::testing::AllOf;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Pair;
using ::testing::UnorderedElementsAre;

const std::string kMaterial = R"({"passes": [{"shader": "genericparticle"}]})";

// A usable particle file with these members.
std::string File(json members = json::object()) {
  members["material"] = "m.json";
  if (!members.contains("emitter")) members["emitter"] = json::array();
  return members.dump();
}

std::size_t Descendants(const Particle& particle) {
  std::size_t count = particle.children.size();
  for (const ParticleChild& child : particle.children) count += Descendants(child.particle);
  return count;
}

struct Loaded {
  Loaded(const std::string& file, json object = json::object()) {
    const testing::TestAssets assets(
        {{"p.json", file}, {"m.json", kMaterial}, {"empty.json", "{}"}, {"child.json", File({{"maxcount", 7}})}});
    object["particle"] = "p.json";
    usable = particle.FromJson(object, assets.vfs());
  }
  WPParticleObject particle;
  bool usable;
};

TEST(WPParticleObject, ReadsItsFileWithItsChildren) {
  testing::LogCapture log;
  const auto [object, usable] =
      Loaded(File({{"emitter", {{{"name", "boxrandom"}, {"rate", 20}}}},
                   {"initializer", {{{"name", "lifetimerandom"}}}},
                   {"controlpoint", {{{"offset", "1 2 3"}}, {{"flags", 1}, {"angles", "0 0 1"}}}},
                   {"maxcount", 12.9},
                   {"children",
                    {{{"name", "child.json"}, {"type", "eventdeath"}, {"maxcount", 3}},
                     {{"type", "static"}},
                     {{"name", "empty.json"}}}}}));
  ASSERT_TRUE(usable);
  const Particle& file = object.particleFile;
  EXPECT_EQ(file.emitter[0].rate, 20);
  EXPECT_THAT(file.initializer, ElementsAre(json{{"name", "lifetimerandom"}}));
  EXPECT_THAT(file.controlpoint[0].offset, ElementsAre(1, 2, 3));
  EXPECT_TRUE(!file.controlpoint[0].hasAngles && file.controlpoint[1].hasAngles);
  EXPECT_EQ(file.maxcount, 12u);
  EXPECT_EQ(file.material.shader, "genericparticle");
  ASSERT_EQ(file.renderer.size(), 1u);
  EXPECT_EQ(file.renderer[0].name, "sprite");
  ASSERT_EQ(file.children.size(), 1u);
  EXPECT_EQ(file.children[0].type, "eventdeath");
  EXPECT_EQ(file.children[0].maxcount, 3);
  EXPECT_EQ(file.children[0].particle.maxcount, 7u);
  EXPECT_THAT(log.Take(), ElementsAre("1 particle file has no emitter key",
                                      "1 child particle 'empty.json' is not a usable particle file"));
}

TEST(WPParticleObject, PlacesItselfEvenWithoutAUsableFile) {
  testing::LogCapture log;
  const json origin = {{"value", "1 2 x"}, {"user", "place"}};
  const auto [object, usable] =
      Loaded(R"({"emitter": [], "material": "none.json"})",
             {{"id", 4}, {"name", "snow"}, {"origin", origin}, {"scale", 2}, {"instanceoverride", {{"rate", 3}}}});
  EXPECT_FALSE(usable);
  EXPECT_EQ(object.id, 4);
  EXPECT_THAT(object.origin, ElementsAre(1, 2, 0));
  EXPECT_TRUE(object.originBound && !object.visibleBound);
  EXPECT_EQ(object.originSetting, origin);
  EXPECT_THAT(object.scale, ElementsAre(2, 2, 2));
  EXPECT_EQ(object.instanceoverride.rate, 3);
  EXPECT_THAT(log.Take(), AllOf(Contains("1 can't load particle material json: none.json"),
                                Contains("1 particle 'p.json' is not a usable particle file")));

  EXPECT_FALSE(WPParticleObject().FromJson(json::object(), fs::VFS()));
  EXPECT_THAT(log.Take(), ElementsAre("1 can't load particle json: "));
}

TEST(WPParticleObject, FollowsFilesThatNameThemselvesOnlySoFar) {
  testing::LogCapture log;
  const Loaded chain(File({{"children", {{{"name", "p.json"}}}}}));
  EXPECT_TRUE(chain.usable);
  EXPECT_EQ(Descendants(chain.particle.particleFile), 8u);
  EXPECT_THAT(log.Take(), ElementsAre("1 particle child nests deeper than 8 files; entry dropped"));

  const Loaded tree(File({{"children", std::vector<json>(10, {{"name", "p.json"}})}}));
  EXPECT_TRUE(tree.usable);
  EXPECT_LE(Descendants(tree.particle.particleFile), 1024u);
  const auto lines = log.Take();
  EXPECT_LE(lines.size(), 1100u);
  EXPECT_EQ(lines.back(), "1 particle object has more than 1024 child files; further entries dropped");
}

TEST(Emitter, PicturesEmitSlowlyAndControlPointsStayInRange) {
  const auto read = [](const json& entry) {
    Emitter emitter;
    emitter.FromJson(entry);
    return emitter;
  };
  const Emitter picture = read({{"name", "layerimage"}, {"speedmax", 3}, {"sign", {-3, 0, 9}}});
  EXPECT_EQ(picture.speedmin, 0.1f);
  EXPECT_EQ(picture.speedmax, 3);
  EXPECT_EQ(picture.flags, 65536u);
  EXPECT_THAT(picture.sign, ElementsAre(-1, 0, 1));
  EXPECT_EQ(read({{"name", "layerimage"}, {"flags", 0}}).flags, 0u);

  testing::LogCapture log;
  EXPECT_EQ(read({{"controlpoint", 7}}).controlpoint, 7);
  EXPECT_EQ(read({{"controlpoint", -1}}).controlpoint, 7);
  EXPECT_EQ(read({{"controlpoint", 12}}).controlpoint, 7);
  EXPECT_THAT(log.Take(), ElementsAre("1 emitter names control point 12; using 7"));
}

TEST(ParticleRender, RopesAndTrailsHaveTheirOwnDefaults) {
  const struct {
    json entry;
    float length, subdivision, segments;
    bool smooth;
  } cases[] = {
      {json::object(), 0.05f, 4, 4, false},
      {{{"name", "sprite"}, {"subdivision", 9}, {"uvsmoothing", true}}, 0.05f, 4, 4, true},
      {{{"name", "spritetrail"}, {"uvsmoothing", true}}, 0.05f, 4, 4, false},
      {{{"name", "rope"}}, 0.05f, 4, 4, true},
      {{{"name", "rope"}, {"subdivision", 7.9}, {"segments", 9}, {"uvscrolling", 1}}, 0.05f, 7, 4, false},
      {{{"name", "rope"}, {"subdivision", -1}}, 0.05f, 0, 4, true},
      {{{"name", "ropetrail"}}, 1, 1, 4, false},
      {{{"name", "ropetrail"}, {"length", 0}, {"segments", 1}, {"subdivision", 99}}, 0.001f, 32, 2, false},
      {{{"name", "ropetrail"}, {"segments", 40}}, 1, 1, 32, false},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.entry.dump());
    ParticleRender render;
    render.FromJson(row.entry);
    EXPECT_EQ(render.length, row.length);
    EXPECT_EQ(render.subdivision, row.subdivision);
    EXPECT_EQ(render.segments, row.segments);
    EXPECT_EQ(render.uvsmoothing, row.smooth);
  }
}

TEST(ParticleRender, NormalisesWhatItReads) {
  ParticleRender render;
  render.FromJson({{"axis", "0 0 2"}, {"orientation", "fixed"}, {"flags", 257}, {"uvscale", 0}});
  EXPECT_THAT(render.axis, ElementsAre(0, 0, 1));
  EXPECT_EQ(render.orientation, 3);
  EXPECT_EQ(render.flags, 1);
  EXPECT_EQ(render.uvscale, 1);
  EXPECT_EQ(render.uvscaleSetting, 0);
  render.FromJson({{"axis", "0 0 0"}});
  EXPECT_THAT(render.axis, ElementsAre(0, 1, 0));
  EXPECT_EQ(render.orientation, 1);
}

TEST(ParticleInstanceoverride, ReadsOneColourAndBindsProperties) {
  const auto bound = [](json value) { return json{{"user", "u"}, {"value", std::move(value)}}; };
  ParticleInstanceoverride over;
  over.FromJson({{"alpha", bound(0.5)},
                 {"color", "255 0 0"},
                 {"colorn", bound("1 1 1")},
                 {"controlpoint7", "1 2 3"},
                 {"controlpoint8", bound("1 2 3")},
                 {"controlpointangle0", bound("0 0 1")},
                 {"id", bound(3)}});
  EXPECT_TRUE(over.enabled);
  EXPECT_EQ(over.alpha, 0.5f);
  EXPECT_TRUE(over.hasColor && !over.hasColorn);
  EXPECT_TRUE(over.controlpointSet[7] && !over.controlpointSet[0] && over.controlpointangleSet[0]);
  EXPECT_THAT(over.controlpoint[7], ElementsAre(1, 2, 3));
  EXPECT_THAT(over.userBindings,
              UnorderedElementsAre(Pair("alpha", "u"), Pair("colorn", "u"), Pair("controlpointangle0", "u")));

  ParticleInstanceoverride other;
  other.FromJson({{"color", nullptr}, {"colorn", "1 0 0"}});
  EXPECT_TRUE(!other.hasColor && other.hasColorn);
}

}  // namespace
}  // namespace zadaradud::wpscene
