#include "Scene/Parse/ParseSession.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <stdexcept>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::IsEmpty;

TEST(ParseSession, NotesEachMissingFileOnceWithTheObjectThatWantsIt) {
  testing::LogCapture log;
  const fs::VFS vfs;
  const ParseSession session;
  vfs.Open("/assets/a");
  for (const int id : {7, 8}) {
    const ParseObjectScope object(id, "layer" + std::to_string(id));
    for (const char* path : {"/assets/a", "/assets/b", "/assets/", "/cache/c"}) vfs.Open(path);
  }
  ASSERT_EQ(g_missing_files.size(), 2u);
  for (const SceneMissingFile& file : g_missing_files) {
    EXPECT_EQ(file.objectId, 7);
    EXPECT_EQ(file.layer, "layer7");
  }
  EXPECT_EQ(g_missing_files[1].path, "b");

  for (int i = 0; i < 100; ++i) vfs.Open("/assets/" + std::to_string(i));
  EXPECT_EQ(g_missing_files.size(), 64u);
}

TEST(ParseSession, LeavesNothingBehindWhenABuildFails) {
  testing::LogCapture log;
  int seen = 0;
  const fs::MissingFileObserver outside = [&](std::string_view) { ++seen; };
  fs::t_missing_file_observer = &outside;
  try {
    const ParseSession session;
    const ParseObjectScope object(7, "sky");
    fs::VFS().Open("/assets/a");
    g_shader_failures.push_back("broken");
    g_pending_metal_translations.emplace_back();
    throw std::runtime_error("no scene");
  } catch (const std::runtime_error&) {
  }
  EXPECT_EQ(seen, 0);
  EXPECT_THAT(g_missing_files, IsEmpty());
  EXPECT_THAT(g_shader_failures, IsEmpty());
  EXPECT_THAT(g_pending_metal_translations, IsEmpty());
  EXPECT_EQ(g_parse_object_id, -1);
  fs::VFS().Open("/assets/a");
  EXPECT_EQ(seen, 1);
  fs::t_missing_file_observer = nullptr;
}

}  // namespace
}  // namespace zadaradud
