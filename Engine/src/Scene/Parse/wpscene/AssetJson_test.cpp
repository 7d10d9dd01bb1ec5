#include "Scene/Parse/wpscene/AssetJson.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "Scene/Parse/wpscene/TestAssets.h"

namespace zadaradud::wpscene {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Not;

TEST(ParseBoundedJson, RefusesDeepDocumentsUnparsed) {
  testing::LogCapture log;
  nlohmann::json out;
  const auto nested = [](std::size_t levels) { return std::string(levels, '[') + std::string(levels, ']'); };
  EXPECT_TRUE(ParseBoundedJson(nested(512), out));
  EXPECT_TRUE(ParseBoundedJson(R"({"text": "\")" + std::string(600, '[') + R"(", "list": [1, 2,],})", out));
  EXPECT_THAT(log.Take(), IsEmpty());

  EXPECT_FALSE(ParseBoundedJson(nested(513), out));
  EXPECT_FALSE(ParseBoundedJson("]]]" + nested(513), out));
  EXPECT_FALSE(ParseBoundedJson("not json" + std::string(1 << 20, '{'), out));
  const std::string refusal = "1 json document nests deeper than 512 levels, refusing it";
  EXPECT_THAT(log.Take(), ElementsAre(refusal, refusal, refusal));
}

TEST(AssetJson, ADocumentThatIsOnlyLookedForMayBeMissing) {
  testing::LogCapture log;
  testing::TestAssets assets;
  assets.Write("torn.json", "{");
  nlohmann::json out;
  EXPECT_FALSE(FindAssetJson(assets.vfs(), "none.json", out));
  EXPECT_THAT(log.Take(), IsEmpty());
  EXPECT_FALSE(FindAssetJson(assets.vfs(), "torn.json", out));
  EXPECT_THAT(log.Take(), Not(IsEmpty()));
}

TEST(AssetJsonCache, ReadsADocumentOnceAndMissesItEachTime) {
  testing::LogCapture log;
  testing::TestAssets assets;
  assets.Write("a.json", "1");
  const auto read = [&](const char* path) {
    nlohmann::json out;
    ReadAssetJson(assets.vfs(), path, out);
    return out;
  };
  {
    const AssetJsonCache cache;
    EXPECT_EQ(read("a.json"), 1);
    assets.Write("a.json", "2");
    EXPECT_EQ(read("a.json"), 1);
    read("b.json");
    const auto reasons = log.Take();
    EXPECT_THAT(reasons, Not(IsEmpty()));
    read("b.json");
    EXPECT_EQ(log.Take(), reasons);
  }
  EXPECT_EQ(read("a.json"), 2);
}

}  // namespace
}  // namespace zadaradud::wpscene
