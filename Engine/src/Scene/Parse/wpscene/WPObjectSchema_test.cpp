#include "Scene/Parse/wpscene/WPObjectSchema.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Scene/Parse/wpscene/SettingView.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Utils/Json.h"
#include "Utils/Testing.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

std::string Text(const auto& numbers) {
  std::string text;
  for (const float number : numbers) text += (text.empty() ? "" : " ") + json(number).dump();
  return text;
}

// What a reader makes of the default 7 8 9.
std::string Read(auto reader) {
  std::array<float, 3> numbers{7, 8, 9};
  reader(numbers);
  return Text(numbers);
}

TEST(WPObjectSchema, EachVectorReaderHasItsOwnTolerance) {
  const struct {
    const char* value;
    const char *strict, *tolerant, *particleObject, *particleFile, *constant;
  } cases[] = {
      {R"(2)", "2.0 0.0 0.0", "2.0 2.0 2.0", "2.0 2.0 2.0", "2.0 0.0 0.0", "2.0"},
      {R"("1 2 3")", "1.0 2.0 3.0", "1.0 2.0 3.0", "1.0 2.0 3.0", "1.0 2.0 3.0", "1.0 2.0 3.0"},
      {R"("1 2")", "7.0 8.0 9.0", "1.0 2.0 9.0", "1.0 2.0 9.0", "7.0 8.0 9.0", "1.0 2.0"},
      {R"(" 2 ")", "7.0 8.0 9.0", "2.0 8.0 9.0", "2.0 8.0 9.0", "7.0 8.0 9.0", "2.0"},
      {R"("1  2 3")", "7.0 8.0 9.0", "1.0 2.0 3.0", "1.0 2.0 3.0", "7.0 8.0 9.0", "1.0 2.0 3.0"},
      {R"("1\t2\n3")", "7.0 8.0 9.0", "1.0 2.0 3.0", "1.0 2.0 3.0", "7.0 8.0 9.0", "1.0 2.0 3.0"},
      {R"("1 2 3 4")", "7.0 8.0 9.0", "1.0 2.0 3.0", "1.0 2.0 3.0", "7.0 8.0 9.0", "1.0 2.0 3.0 4.0"},
      {R"("1 x 3")", "7.0 8.0 9.0", "7.0 8.0 9.0", "1.0 8.0 9.0", "7.0 8.0 9.0", "1.0 0.0 3.0"},
      {R"("1px 2 3")", "1.0 2.0 3.0", "1.0 2.0 3.0", "1.0 8.0 9.0", "1.0 2.0 3.0", "1.0 2.0 3.0"},
      {R"("1,2,3")", "7.0 8.0 9.0", "1.0 8.0 9.0", "1.0 8.0 9.0", "7.0 8.0 9.0", "1.0"},
      {R"("1 1e39 3")", "1.0 null 3.0", "7.0 8.0 9.0", "1.0 8.0 9.0", "1.0 null 3.0", "1.0 null 3.0"},
      {R"("")", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", ""},
      {R"([1, 2, 3])", "1.0 2.0 3.0", "1.0 2.0 3.0", "1.0 2.0 3.0", "1.0 2.0 3.0", ""},
      {R"([1, 2])", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", ""},
      {R"([1, 2, 3, 4])", "7.0 8.0 9.0", "1.0 2.0 3.0", "1.0 2.0 3.0", "7.0 8.0 9.0", ""},
      {R"([1, "2", 3])", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", ""},
      {R"(true)", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", ""},
      {R"({"user": "u", "value": "1 2 3"})", "1.0 2.0 3.0", "1.0 2.0 3.0", "1.0 2.0 3.0", "1.0 2.0 3.0", "1.0 2.0 3.0"},
      {R"({"user": "u"})", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", "7.0 8.0 9.0", ""},
  };
  testing::LogCapture log;
  for (const auto& row : cases) {
    SCOPED_TRACE(row.value);
    const json value = json::parse(row.value);
    EXPECT_EQ(Read([&](auto& out) { ReadStrictVec(value, out); }), row.strict);
    EXPECT_EQ(Read([&](auto& out) { ReadTolerantVec3(value, out); }), row.tolerant);
    EXPECT_EQ(Read([&](auto& out) { SettingView(value).ReadVec3(out); }), row.particleObject);
    EXPECT_EQ(Read([&](auto& out) { GetJsonValue({{"key", value}}, "key", out); }), row.particleFile);
    WPMaterialPass pass;
    pass.FromJson({{"constantshadervalues", {{"constant", value}}}});
    EXPECT_EQ(Text(pass.constantshadervalues.at("constant").value), row.constant);
  }
}

TEST(WPObjectSchema, TwoComponentsAreSeparatedByOneSpace) {
  for (const auto& [value, expected] : std::map<std::string, std::array<float, 2>>{{R"("0.5 0.25")", {0.5, 0.25}},
                                                                                   {"3", {3, 0}},
                                                                                   {"[1, 2]", {1, 2}},
                                                                                   {R"("0.5")", {8, 9}},
                                                                                   {R"("1\t2")", {8, 9}},
                                                                                   {R"("1 ")", {8, 9}},
                                                                                   {R"("1 2 ")", {8, 9}}}) {
    std::array<float, 2> out{8, 9};
    EXPECT_EQ(ReadStrictVec(json::parse(value), out), expected != out) << value;
    EXPECT_EQ(out, expected) << value;
  }
}

TEST(WPObjectSchema, LogsWhatIsNoNumberInAVector) {
  testing::LogCapture log;
  std::array<float, 3> out{};
  for (const json& value : {json("1 x 3"), json({1, "2", 3}), json({1, 2}), json(" ")}) ReadTolerantVec3(value, out);
  EXPECT_THAT(log.Take(),
              ElementsAre("0 vector text '1 x 3' holds a token that is not a finite number, keeping its default",
                          "0 vector holds an element that is not a number, keeping its default"));
}

TEST(WPObjectSchema, ScalarReadersTakeTheirKindAndKeepTheSetting) {
  const struct {
    json member;
    float number;  // the defaults are 0.5, false, 5 and 6
    bool flag, scalarFlag;
    std::int32_t whole;
    std::uint32_t natural;
  } cases[] = {
      {1, 1, false, true, 1, 1},
      {2.9, 2.9f, false, true, 2, 2},
      {-3.7, -3.7f, false, true, -3, 6},
      {0, 0, false, false, 0, 0},
      {1e12, 1e12f, false, true, 2147483647, 4294967295},
      {-1e12, -1e12f, false, true, -2147483648, 6},
      {true, 0.5, true, true, 5, 6},
      {"1", 0.5, false, false, 5, 6},
      {nullptr, 0.5, false, false, 5, 6},
      {{{"value", 4}, {"user", "u"}}, 4, false, true, 4, 4},
      {{{"user", "u"}}, 0.5, false, false, 5, 6},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.member.dump());
    const json object = {{"key", row.member}};
    float number = 0.5;
    bool flag = false, scalarFlag = false;
    std::int32_t whole = 5;
    std::uint32_t natural = 6;
    json kept, keptToo;
    ReadScalarSetting(object, "key", number, kept);
    ReadScalarSetting(object, "key", scalarFlag, keptToo);
    ReadPlainFlag(object, "key", flag);
    ReadNumberSetting(object, "key", whole);
    ReadUnsigned(object, "key", natural);
    EXPECT_EQ(number, row.number);
    EXPECT_EQ(flag, row.flag);
    EXPECT_EQ(scalarFlag, row.scalarFlag);
    EXPECT_EQ(whole, row.whole);
    EXPECT_EQ(natural, row.natural);
    EXPECT_EQ(kept, row.member);
    EXPECT_EQ(keptToo, row.member);
  }
}

TEST(WPObjectSchema, IsDrivenByPropertiesAndScriptsThatCompute) {
  EXPECT_TRUE(SettingIsDriven({{"user", nullptr}}));
  EXPECT_TRUE(SettingIsDriven({{"script", "export function update(value) {}"}}));
  EXPECT_TRUE(SettingIsDriven({{"script", "export function init() { return 1; }"}}));
  EXPECT_TRUE(SettingIsDriven({{"script", "scene.on('tick', f)"}}));
  EXPECT_FALSE(SettingIsDriven({{"script", "thisObject.getAnimation().play()"}, {"animation", json::object()}}));
  EXPECT_FALSE(SettingIsDriven({{"animation", json::object()}, {"scriptproperties", json::object()}}));
  EXPECT_FALSE(SettingIsDriven(json::array({"user"})));
}

}  // namespace
}  // namespace zadaradud::wpscene
