#include <gtest/gtest.h>

#include <filesystem>
#include <nlohmann/json.hpp>
#include <string>

#include "Utils/Testing.h"
#include "zorvane.h"

namespace zadaradud::api {
namespace {

const std::filesystem::path kRoot = std::filesystem::path(ZORVANE_TESTS).parent_path();

class CapabilityProbe : public ::testing::Test {
 protected:
  CapabilityProbe() {
    std::filesystem::copy(kRoot / "Examples/northern-lake", folder.path() / "lake",
                          std::filesystem::copy_options::recursive);
  }

  nlohmann::json ask(const std::string& file, const std::string& assets = kRoot / "Assets",
                     const char* choices = nullptr) {
    char* text = nullptr;
    EXPECT_EQ(tev_scene_capability_probe((folder.path() / file).c_str(), assets.c_str(), nullptr, choices, &text), 0)
        << tev_last_error();
    const std::string answer = text ? text : "null";
    tev_free_string(text);
    return nlohmann::json::parse(answer);
  }

  const testing::TemporaryFolder folder;
  const testing::LogCapture log;
};

TEST_F(CapabilityProbe, AcceptsTheExampleHoweverItIsNamed) {
  const nlohmann::json well{
      {"failure_reason", ""}, {"failure_stage", ""}, {"missing_files", nlohmann::json::array()}, {"read_error", ""}};
  EXPECT_EQ(ask("lake/project.json"), well);
  EXPECT_EQ(ask("lake/scene.json"), well);
}

TEST_F(CapabilityProbe, NamesTheMissingFileAndItsLayer) {
  std::filesystem::remove(folder.path() / "lake/materials/pines.png");
  const nlohmann::json answer = ask("lake/project.json");
  EXPECT_EQ(answer["read_error"], "");
  ASSERT_EQ(answer["missing_files"].size(), 1u) << answer;
  const nlohmann::json& missing = answer["missing_files"][0];
  EXPECT_EQ(missing["object_id"], 4);
  EXPECT_NE(missing["layer"].get<std::string>().find("Pines"), std::string::npos) << missing;
  EXPECT_NE(missing["path"].get<std::string>().find("materials/pines"), std::string::npos) << missing;
}

TEST_F(CapabilityProbe, TellsWhyThereIsNoScene) {
  folder.Write("web/project.json", R"({"type":"web","file":"index.html","general":{"properties":{}}})");
  folder.Write("empty/project.json", R"({"type":"scene","file":"scene.json","general":{"properties":{}}})");
  EXPECT_EQ(ask("web/project.json")["read_error"], "the project is not a scene");
  EXPECT_EQ(ask("empty/project.json")["read_error"], "the scene file is missing or empty: scene.json");
  EXPECT_EQ(ask("lake/project.json", "/nowhere")["read_error"], "the shared assets cannot be mounted: /nowhere");
  const std::string unreadable = ask("lake/project.json", kRoot / "Assets", "[1]")["read_error"];
  EXPECT_TRUE(unreadable.starts_with("the saved property choices cannot be read: ")) << unreadable;
}

TEST(SceneTraits, TellWhetherTheCameraFollowsThePointer) {
  const testing::TemporaryFolder folder;
  const testing::LogCapture log;
  folder.Write("project.json", R"({"type":"scene","file":"scene.json","general":{"properties":{}}})");
  struct Case {
    const char* scene;
    int result;
    bool follows;
  };
  const Case cases[] = {
      {R"({"general":{"cameraparallax":true,"cameraparallaxmouseinfluence":0.5}})", 0, true},
      {R"({"general":{"cameraparallax":{"value":true},"cameraparallaxmouseinfluence":{"value":1}}})", 0, true},
      {R"({"general":{"cameraparallax":1,"cameraparallaxmouseinfluence":0.5}})", 0, false},
      {R"({"general":{"cameraparallax":true,"cameraparallaxmouseinfluence":0}})", 0, false},
      {R"({"general":{"cameraparallax":true}})", 0, false},
      {"{}", 0, false},
      {"[]", 1, true},
      {"{", 1, true},
  };
  for (const Case& each : cases) {
    folder.Write("scene.json", each.scene);
    tev_scene_traits traits{!each.follows};
    if (each.result != 0) traits.pointer_parallax = each.follows;  // stays as it is
    EXPECT_EQ(tev_read_scene_traits((folder.path() / "project.json").c_str(), &traits), each.result) << each.scene;
    EXPECT_EQ(traits.pointer_parallax, each.follows) << each.scene;
    EXPECT_STREQ(tev_last_error(), each.result ? "the scene file is not a JSON object" : "");
  }
}

}  // namespace
}  // namespace zadaradud::api
