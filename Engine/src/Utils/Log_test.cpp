#include "Utils/Log.h"

#include <gtest/gtest.h>

#include <thread>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

std::string PrintedBy(auto log) {
  ::testing::internal::CaptureStderr();
  log();
  return ::testing::internal::GetCapturedStderr();
}

TEST(Log, PrintsOneLineWithoutASink) {
  EXPECT_EQ(PrintedBy([] { ZadaradudLog(0, "Fs.cpp", 97, "%d files", 3); }), "INFO 3 files\n");
  EXPECT_EQ(PrintedBy([] { ZadaradudLog(7, "Fs.cpp", 97, "no \"%s\"", "x"); }), "ERROR Fs.cpp:97 no \"x\"\n");
  EXPECT_EQ(PrintedBy([] { ZadaradudLog(1, nullptr, -4, "lost"); }), "ERROR :-4 lost\n");
  const char* none = nullptr;
  EXPECT_EQ(PrintedBy([&] { ZadaradudLog(0, "", 0, none, 1); }), "INFO (a log message could not be formatted)\n");
}

TEST(Log, GivesWholeMessagesToTheSinkOnly) {
  testing::LogCapture log;
  const std::string printed = PrintedBy([] {
    for (const std::size_t length : {511, 512, 100000}) ZLOG_ERROR("%s", std::string(length, 'x').c_str());
  });
  EXPECT_EQ(printed, "");
  const auto lines = log.Take();
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_EQ(lines[0], "1 " + std::string(511, 'x'));
  EXPECT_EQ(lines[1], "1 " + std::string(512, 'x'));
  EXPECT_EQ(lines[2], "1 " + std::string(100000, 'x'));
}

TEST(Log, KeepsAScopePerThread) {
  SetZadaradudLogScope(7);
  std::uint64_t fresh = 1;
  std::thread([&] {
    fresh = ZadaradudLogScope();
    SetZadaradudLogScope(8);
  }).join();
  EXPECT_EQ(fresh, 0u);
  EXPECT_EQ(ZadaradudLogScope(), 7u);
  SetZadaradudLogScope(0);
}

}  // namespace
}  // namespace zadaradud
