#include "Media/ByteSource.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <random>

#include "Media/TestClips.h"

namespace zadaradud::media {
namespace {

using namespace testing;

std::string Noise(std::size_t size) {
  std::mt19937 random(1);
  std::string bytes(size, 0);
  for (char& byte : bytes) byte = static_cast<char>(random());
  return bytes;
}

TEST(ByteSource, GivesTheSameBytesFromMemoryFromAFileAndSpilled) {
  const TemporaryFolder folder;
  const std::string bytes = Noise(20000);
  for (const auto& source : {SourceOf(bytes), OpenFileByteSource(folder.Write("clip", bytes), nullptr, 1),
                             MakeSpilledByteSource(BytesOf(bytes).data(), bytes.size(), nullptr, 8192)}) {
    ASSERT_EQ(source->size(), bytes.size());
    std::mt19937 random(2);
    for (int i = 0; i < 500; ++i) {
      const std::size_t offset = random() % 20100, count = random() % (i % 2 ? 16 : 10000);
      std::string read(count, 0);
      read.resize(source->readAt(offset, read.data(), count));
      ASSERT_EQ(read, bytes.substr(std::min(offset, bytes.size()), count)) << offset << "+" << count;
    }
    EXPECT_FALSE(source->ioFailed());
  }
}

TEST(ByteSource, SaysWhyAFileCannotBeOpened) {
  const TemporaryFolder folder;
  mkfifo((folder.path() / "pipe").c_str(), 0600);
  for (const auto& [name, text] : {std::pair{"none", "read failed: cannot open the file: No such file or directory"},
                                   {".", "read failed: not a regular file"},
                                   {"pipe", "read failed: not a regular file"}}) {
    Error error;
    EXPECT_FALSE(OpenFileByteSource(folder.path() / name, &error));
    EXPECT_EQ(Describe(error), text);
  }
}

TEST(ByteSource, BoundedReadsCheckTheLimitTheSizeAndAFileThatShrank) {
  const TemporaryFolder folder;
  const std::string path = folder.Write("clip", Noise(300));
  const auto source = OpenFileByteSource(path, nullptr);
  std::filesystem::resize_file(path, 200);
  const auto read = [&](std::uint64_t offset, std::uint64_t length) {
    std::vector<std::uint8_t> bytes(7);
    Error error;
    const bool whole = ReadVector(*source, offset, length, 256, &bytes, &error);
    EXPECT_EQ(bytes.size(), whole ? length : 0);
    return Describe(error);
  };
  EXPECT_EQ(read(0, 200), "no error");
  EXPECT_EQ(read(300, 0), "no error");
  EXPECT_EQ(read(0, 300), "limit exceeded: a 300 byte read exceeds the 256 byte limit");
  EXPECT_EQ(read(301, 0), "truncated at offset 301: the input ends before 0 bytes");
  EXPECT_EQ(read(150, 100), "truncated at offset 150: the input ends early");
}

TEST(ByteSource, ASpilledFileHasNoName) {
  const TemporaryFolder folder;
  const std::string before = std::filesystem::temp_directory_path();
  const std::uint8_t byte = 7;
  Error error;
  setenv("TMPDIR", folder.path().c_str(), 1);
  const auto source = MakeSpilledByteSource(&byte, 1, &error);
  EXPECT_TRUE(source && std::filesystem::is_empty(folder.path()));
  setenv("TMPDIR", (folder.path() / "none").c_str(), 1);
  EXPECT_FALSE(MakeSpilledByteSource(&byte, 1, &error));
  EXPECT_EQ(error.message, "cannot create a temporary file: No such file or directory");
  setenv("TMPDIR", before.c_str(), 1);
}

}  // namespace
}  // namespace zadaradud::media
