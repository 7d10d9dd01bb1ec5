// The passes of the examples, beside what a short script reads from the same files.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <memory>
#include <regex>
#include <string>
#include <utility>
#include <vector>

#include "Scene/Parse/TestWallpaper.h"
#include "Scene/RenderCommon/SceneToRenderGraph.h"
#include "Scene/RenderGraph/CopyPass.h"
#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/SceneNode.h"
#include "Utils/Testing.h"

namespace wallpapers {
namespace {

using namespace zadaradud;
using Lines = std::vector<std::string>;

Lines Expected(const std::string& folder) {
  const std::string command =
      "python3 " ZORVANE_TESTS "/Fixtures/expect_graph.py " + folder + " " ZORVANE_TESTS "/../Assets";
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> script(popen(command.c_str(), "r"), pclose);
  Lines lines;
  for (char text[512]; std::fgets(text, sizeof text, script.get());) {
    lines.emplace_back(text);
    lines.back().pop_back();
  }
  return lines;
}

// What the script calls the engine's targets.
std::string Plainly(std::string name) {
  static const std::vector<std::pair<std::regex, const char*>> names{
      {std::regex("_rt_default(_snapshot_\\d+)?"), "screen"},
      {std::regex("_rt_effect_pingpong_[ab]_\\w+"), "own"},
      {std::regex("_rt_imageLayerComposite_(\\d+)"), "layer $1"},
      {std::regex("_rt_([a-z]+)_\\d+_\\d+_named(_swap)?"), "$1$2"},
      {std::regex("_rt_bloom_mip1"), "quarter"},
      {std::regex("_rt_bloom_mip2"), "eighth"},
      {std::regex("_rt_bloom_blur"), "glow"},
      {std::regex("_rt_bloom_combine"), "whole"}};
  for (const auto& [pattern, plain] : names)
    if (std::regex_match(name, pattern)) return std::regex_replace(name, pattern, plain);
  return name;
}

Lines Passes(Scene& scene) {
  Lines lines;
  const auto graph = sceneToRenderGraph(scene);
  for (const std::size_t id : graph->topologicalOrder()) {
    if (const auto* draw = dynamic_cast<rg::DrawPass*>(graph->getPass(id))) {
      std::string line = draw->desc.node->mesh->materials.at(draw->desc.material)->name;
      for (const std::string& texture : draw->desc.textures)
        if (!texture.empty()) line += " " + Plainly(texture);
      lines.push_back(line + " > " + Plainly(draw->desc.target));
    } else if (const auto* copy = dynamic_cast<rg::CopyPass*>(graph->getPass(id))) {
      const std::string source = Plainly(copy->desc.source), target = Plainly(copy->desc.destination);
      if (source != target) lines.push_back("copy " + source + " > " + target);  // else a draw reads what it draws to
    }
  }
  return lines;
}

Lines OnTheScreen(Lines lines) {
  std::erase_if(lines, [](const std::string& line) { return !line.ends_with("> screen"); });
  return lines;
}

class Graphs : public ::testing::TestWithParam<const char*> {};

TEST_P(Graphs, HaveThePassesThatTheFilesAskFor) {
  const zadaradud::testing::LogCapture quiet;
  zadaradud::testing::TestWallpaper wallpaper(ZORVANE_TESTS "/../Examples/" + std::string(GetParam()));
  const auto scene = wallpaper.Parse();
  ASSERT_TRUE(scene);
  const Lines expected = Expected(wallpaper.folder), passes = Passes(*scene);
  ASSERT_FALSE(expected.empty());
  EXPECT_THAT(passes, ::testing::UnorderedElementsAreArray(expected));
  EXPECT_EQ(OnTheScreen(passes), OnTheScreen(expected));
}

INSTANTIATE_TEST_SUITE_P(Examples, Graphs,
                         ::testing::Values("afterglow", "flipbook", "lantern", "northern-lake", "panorama", "postcards",
                                           "stained-glass", "still-water", "sunspot", "wildflower", "window"),
                         [](const auto& test) {
                           std::string name = test.param;
                           std::erase(name, '-');
                           return name;
                         });

}  // namespace
}  // namespace wallpapers
