#include "Fs/FileStamp.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "Utils/Testing.h"

namespace zadaradud::fs {
namespace {

TEST(FileStamp, TellsAChangeThatHidesBehindTheSameSizeAndTime) {
  const testing::TemporaryFolder folder;
  const std::string file = folder.Write("picture.png", "before");
  EXPECT_EQ(FileStamp(file), "") << "it may change again without a trace";
  std::string stamp;
  while ((stamp = FileStamp(file)).empty()) std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_EQ(FileStamp(file), stamp);

  const auto time = std::filesystem::last_write_time(file);
  std::ofstream(file, std::ios::binary) << "after.";
  std::filesystem::last_write_time(file, time);
  EXPECT_NE(FileStamp(file), stamp);
  EXPECT_EQ(FileStamp(folder.path()), "");
  EXPECT_EQ(FileStamp(folder.path() / "missing"), "");
}

}  // namespace
}  // namespace zadaradud::fs
