#include "Scene/Parse/wpscene/AssetJson.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "Utils/Testing.h"

namespace zadaradud::wpscene {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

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

}  // namespace
}  // namespace zadaradud::wpscene
