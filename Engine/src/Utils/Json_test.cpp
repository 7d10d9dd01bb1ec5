#include "Utils/Json.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <optional>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;

// What the member "x" of the document reads as.
template <class T>
std::optional<T> Read(const char* x) {
  T out{};
  const bool found = GetJsonValue(json::parse("{\"x\": " + std::string(x) + "}"), "x", out, {}, {"Any.cpp", "Read", 1});
  return found ? std::optional(out) : std::nullopt;
}

TEST(GetJsonValue, ReadsNumbersIntoTheRangeOfTheirType) {
  testing::LogCapture log;
  EXPECT_EQ(Read<int>("3.9"), 3);
  EXPECT_EQ(Read<int>("-3.9"), -3);
  EXPECT_EQ(Read<int>("1e20"), std::numeric_limits<int>::max());
  EXPECT_EQ(Read<int>("-9000000000"), std::numeric_limits<int>::min());
  EXPECT_EQ(Read<int>("18446744073709551615"), std::numeric_limits<int>::max());
  EXPECT_EQ(Read<int>("true"), 1);
  EXPECT_EQ(Read<unsigned>("-1"), 0u);
  EXPECT_EQ(Read<unsigned>("-0.5"), 0u);
  EXPECT_EQ(Read<unsigned>("4294967296"), 4294967295u);
  EXPECT_EQ(Read<float>("true"), 1.0f);
  EXPECT_EQ(Read<double>("0.1"), 0.1);
  EXPECT_THAT(log.Take(), IsEmpty());
  EXPECT_EQ(Read<float>("\"1\""), std::nullopt);
  EXPECT_EQ(Read<bool>("1"), std::nullopt);
  EXPECT_EQ(Read<std::string>("1"), std::nullopt);
  EXPECT_THAT(log.Take(),
              ElementsAre("0 Read: \"x\" has an unexpected type: \"1\"", "0 Read: \"x\" has an unexpected type: 1",
                          "0 Read: \"x\" has an unexpected type: 1"));
}

TEST(GetJsonValue, LooksUnderValueOnce) {
  testing::LogCapture log;
  EXPECT_EQ(Read<int>(R"({"value": 5, "user": "speed"})"), 5);
  EXPECT_EQ(Read<int>(R"({"value": {"value": 5}})"), std::nullopt);
  EXPECT_EQ(Read<float>(R"({"user": "speed"})"), std::nullopt);
  EXPECT_EQ(Read<int>(R"({"value": null})"), std::nullopt);
  EXPECT_THAT(log.Take(), ElementsAre("0 Read: \"x\" has an unexpected type: {\"value\":5}",
                                      "0 Read: \"x\" has an unexpected type: {\"user\":\"speed\"}",
                                      "0 Read: \"x\" has an unexpected type: null"));
}

TEST(GetJsonValue, ReadsVectorsFromArraysNumbersAndTexts) {
  testing::LogCapture log;
  using Vec3 = std::array<float, 3>;
  EXPECT_EQ(Read<Vec3>("\"1 -.5 +2e1px\""), (Vec3{1, -0.5, 20}));
  EXPECT_EQ(Read<Vec3>("[1, true, 2.5]"), (Vec3{1, 1, 2.5}));
  EXPECT_EQ(Read<Vec3>("7"), (Vec3{7, 0, 0}));
  EXPECT_EQ((Read<std::array<int, 3>>("[3000000000, -2.5, 1]")), (std::array<int, 3>{2147483647, -2, 1}));
  EXPECT_EQ(Read<std::vector<float>>("[]"), std::vector<float>());
  EXPECT_EQ(Read<std::vector<float>>("\"1 2 3 4\""), (std::vector<float>{1, 2, 3, 4}));
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST(GetJsonValue, RefusesWhatIsNoVector) {
  const struct {
    const char* x;
    const char* reason;
  } cases[] = {
      {"\"1  2 3\"", "1 Read: \"x\" has a field that is not a number: 1  2 3"},
      {"\"1 2 3 \"", "1 Read: \"x\" has a field that is not a number: 1 2 3 "},
      {"\"1 2 inf\"", "1 Read: \"x\" has a field that is not a number: 1 2 inf"},
      {"\"1 2 -inf\"", "1 Read: \"x\" has a field that is not a number: 1 2 -inf"},
      {"\"1,2,3\"", "1 Read: \"x\" has the wrong number of elements: \"1,2,3\""},
      {"\"\"", "1 Read: \"x\" has a field that is not a number: "},
      {"[1, 2]", "1 Read: \"x\" has the wrong number of elements: [1,2]"},
      {"[1, 2, 3, 4]", "1 Read: \"x\" has the wrong number of elements: [1,2,3,4]"},
      {"[1, 2, \"3\"]", "0 Read: \"x\" has an unexpected type: [1,2,\"3\"]"},
      {"true", "0 Read: \"x\" has an unexpected type: true"},
  };
  testing::LogCapture log;
  for (const auto& [x, reason] : cases) {
    EXPECT_EQ((Read<std::array<float, 3>>(x)), std::nullopt) << x;
    EXPECT_THAT(log.Take(), ElementsAre(reason));
  }
}

TEST(GetJsonValue, KeepsTheDefaultOfAMissingMember) {
  testing::LogCapture log;
  const json node = json::parse(R"({"none": null})");
  float speed = 1.5f;
  EXPECT_FALSE(GetJsonValue(node, "none", speed));
  EXPECT_FALSE(GetJsonValue(node, "speed", speed));
  EXPECT_FALSE(GetJsonValue(json::array(), "speed", speed));
  EXPECT_THAT(log.Take(), IsEmpty());
  EXPECT_FALSE(GetJsonValue(node, "speed", speed, {.logMissing = true}));
  EXPECT_THAT(log.Take(), ElementsAre("0 TestBody: no \"speed\" in the document"));
  EXPECT_EQ(speed, 1.5f);
  EXPECT_TRUE(GetJsonValue(json(2), "speed", speed, {.lookupKey = false}));
  EXPECT_EQ(speed, 2.0f);
}

TEST(ParseJson, ForgivesTrailingCommasOutsideTexts) {
  testing::LogCapture log;
  json out;
  ASSERT_TRUE(ParseJson("{\"a\": [1, 2,\n\t], \"b\": \",]\\\\\", \"c\": \"\\\",}\" , }", out));
  EXPECT_EQ(out, json::parse(R"({"a": [1, 2], "b": ",]\\", "c": "\",}"})"));
  EXPECT_THAT(log.Take(), IsEmpty());

  EXPECT_FALSE(ParseJson("[1, // one\n 2,]", out));
  EXPECT_EQ(out.size(), 3u);
  const auto lines = log.Take();
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_THAT(lines[0], HasSubstr("1 TestBody: json parse failed: "));
  EXPECT_THAT(lines[0], HasSubstr("column 5"));
}

TEST(ParseJson, RefusesDocumentsThatCouldExhaustTheStack) {
  testing::LogCapture log;
  const auto nested = [](std::size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); };
  json out;
  EXPECT_TRUE(ParseJson(nested(512), out));
  EXPECT_FALSE(ParseJson(nested(513), out));
  EXPECT_FALSE(ParseJson(nested(1000000), out));
  EXPECT_EQ(log.Take().back(), "1 TestBody: json parse failed: it nests deeper than 512 levels");

  EXPECT_TRUE(JsonNestsWithin("]]{\"[[\\\"[[\": []}", 2));
  EXPECT_FALSE(JsonNestsWithin("]]{\"\\\\\": [[]]}", 2));
}

}  // namespace
}  // namespace zadaradud
