#include "Project/ProjectProperties.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "Project/ProjectManifest.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::StartsWith;
using Value = RuntimeScalarValue;

TEST(RuntimeScalarValue, ReadsAsEveryKind) {
  for (const char* text : {"1", "true", "TRUE", "True"}) EXPECT_TRUE(StringIsTrue(text)) << text;
  for (const char* text : {"", "0", "yes", "true ", "2", "\x14rue"}) EXPECT_FALSE(StringIsTrue(text)) << text;

  EXPECT_EQ(Value::Bool(true).asFloat(), 1);
  EXPECT_EQ(Value::Bool(false).asString(), "false");
  EXPECT_EQ(Value::Float(0.25f).asString(), "0.250000");
  EXPECT_TRUE(Value::Float(NAN).asBool());
  EXPECT_EQ(Value::Float(-1e30f).asString(), "-1000000015047466219876688855040.000000");

  const std::pair<const char*, float> texts[] = {
      {"0.1 0.2 0.3", 0.1f}, {" 2.5px", 2.5f}, {"-inf", -INFINITY}, {"", 0}, {"px", 0}, {"1e50", 0}};
  for (const auto& [text, number] : texts) EXPECT_EQ(Value::String(text).asFloat(), number) << text;
  EXPECT_EQ(Value::String("0.25").number, 0);
  EXPECT_TRUE(Value::String("True").asBool());
}

TEST(ProjectProperties, TakesValuesByWhatTheyAre) {
  testing::TemporaryFolder folder;
  PropertyMap properties{{"old", Value::Bool(true)}};
  ASSERT_TRUE(ParseProjectProperties(folder.Write("project.json", R"({"general": {"properties": {
      "rate": {"type": "slider", "value": 0.25}, "rain": {"type": "bool", "value": true},
      "colour": {"type": "color", "value": "0.1 0.2 0.3"}, "list": {"value": [1, "ü"]}, "none": {"value": null},
      "huge": {"value": 1e300}, "label": {"type": "text"}, "odd": 5}}})"),
                                     &properties));
  EXPECT_EQ(properties, (PropertyMap{{"rate", Value::Float(0.25f)},
                                     {"rain", Value::Bool(true)},
                                     {"colour", Value::String("0.1 0.2 0.3")},
                                     {"list", Value::String("[1,\"ü\"]")},
                                     {"none", Value::String("")},
                                     {"huge", Value::Float(INFINITY)}}));
}

TEST(ProjectProperties, AWallpaperMayHaveNone) {
  testing::TemporaryFolder folder;
  for (const char* project : {"{}", R"({"general": {}})"}) {
    PropertyMap properties{{"of another", Value::Bool(true)}};
    EXPECT_TRUE(ParseProjectProperties(folder.Write("project.json", project), &properties)) << project;
    EXPECT_TRUE(properties.empty());
  }
}

TEST(ProjectProperties, TellsWhatIsWrong) {
  testing::LogCapture log;
  testing::TemporaryFolder folder;
  const std::string deep = std::string(300000, '[') + std::string(300000, ']');
  const std::pair<std::string, std::string> cases[] = {
      {"", "project path must not be empty"},
      {folder.path() / "none", "can't read project file: "},
      {folder.Write("a", "{"), "[json.exception.parse_error.101] "},
      {folder.Write("b", "[]"), "project has no general object: "},
      {folder.Write("c", R"({"general": []})"), "project has no general object: "},
      {folder.Write("d", R"({"general": {"properties": 1}})"), "project has no general.properties object: "},
      {folder.Write("e", R"({"general": {"properties": {"x": {"value": )" + deep + "}}}}"),
       "it nests deeper than 512 levels"},
  };
  PropertyMap properties{{"kept", Value::Bool(true)}};
  std::string error;
  for (const auto& [path, message] : cases) {
    EXPECT_FALSE(ParseProjectProperties(path, &properties, &error));
    EXPECT_THAT(error, StartsWith(message));
    EXPECT_THAT(log.Take(), ElementsAre("1 project properties: " + error));
  }
  EXPECT_FALSE(ParseFlatProjectPropertyOverrideJson("[]", &properties, &error));
  EXPECT_EQ(error, "property document must be a JSON object");
  EXPECT_FALSE(ParseFlatProjectPropertyOverrideJson("", &properties, &error));
  EXPECT_FALSE(ParseFlatProjectPropertyOverrideJson("{\"x\":" + deep + "}", &properties, &error));
  EXPECT_THAT(properties, ElementsAre(::testing::Key("kept")));
}

TEST(ProjectProperties, ChoicesReplaceTheProjectsValues) {
  PropertyMap choices;
  ASSERT_TRUE(ParseFlatProjectPropertyOverrideJson(R"({"b": "x", "c": 2, "d": null})", &choices));
  const PropertyMap base{{"a", Value::Bool(true)}, {"b", Value::Float(1)}};
  EXPECT_EQ(
      MergeProjectProperties(base, choices),
      (PropertyMap{
          {"a", Value::Bool(true)}, {"b", Value::String("x")}, {"c", Value::Float(2)}, {"d", Value::String("")}}));
}

// Whatever happened to a project file, it gives an answer or a reason.
TEST(ProjectProperties, AnswersForDamagedFiles) {
  const std::string whole = R"({"type": "scene", "file": "scene.json", "workshopid": 42, "general": {"properties": {
      "rate": {"value": 0.25}, "rain": {"value": true}, "colour": {"value": "0.1 0.2"}, "l": {"value": [[1, "ü"]]}}}})";
  testing::LogCapture log;
  testing::TemporaryFolder folder;
  std::mt19937 random(7);
  int answers = 0, reasons = 0;
  for (int round = 0; round < 5000; ++round) {
    std::string text = whole;
    for (unsigned change = 0, changes = 1 + random() % 3; change < changes; ++change) {
      const std::size_t at = random() % text.size();
      if (random() % 8 == 0) {
        text.resize(at + 1);
      } else {
        text[at] = random() % 2 ? "{}[]\",:\\0e-."[random() % 12] : static_cast<char>(random());
      }
    }
    const std::string path = folder.Write("project.json", text);
    ProjectManifest manifest;
    PropertyMap properties;
    std::string error;
    const bool answered =
        ParseProjectManifest(path, &manifest, &error) && ParseProjectProperties(path, &properties, &error);
    EXPECT_NE(answered, !error.empty()) << text;
    ++(answered ? answers : reasons);
  }
  EXPECT_GT(answers, 100);
  EXPECT_GT(reasons, 100);
}

}  // namespace
}  // namespace zadaradud
