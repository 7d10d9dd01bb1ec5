// Both readers beside ffprobe, on files that ffmpeg wrote.
#include <gtest/gtest.h>
#include <openssl/evp.h>

#include "Media/IsoBmff/IsoBmffReader.h"
#include "Media/Matroska/MatroskaReader.h"
#include "Media/TestClips.h"

namespace zadaradud::media {
namespace {

using namespace testing;

std::string Line(std::int64_t pts, const std::vector<std::uint8_t>& bytes, bool keyFrame) {
  unsigned char digest[16];
  EVP_Digest(bytes.data(), bytes.size(), digest, nullptr, EVP_md5(), nullptr);
  std::string line = "pts=" + std::to_string(pts) + "\nsize=" + std::to_string(bytes.size()) +
                     "\nflags=" + (keyFrame ? "K" : "_") + "\ndata_hash=MD5:";
  for (const unsigned char byte : digest) line += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
  return line + "\n";
}

std::string Probed(const std::string& path, const std::string& stream) {
  return OutputOf("ffprobe -v error -show_packets -show_data_hash md5 -select_streams " + stream + " " + path +
                  " | grep -E '^(pts|size|flags|data_hash)=' | sed -E 's/^(flags=.).*/\\1/'");
}

template <class Reader>
std::string Listed(const Reader& reader, std::int64_t ticksPerUnit) {
  std::string lines;
  std::vector<std::uint8_t> bytes;
  for (std::size_t i = 0; i < reader.samples.size(); ++i) {
    EXPECT_TRUE(reader.readSample(i, &bytes, nullptr));
    lines += Line(reader.samples[i].pts / ticksPerUnit, bytes, reader.samples[i].keyFrame);
  }
  return lines;
}

TEST(Packets, OfMp4AndQuickTimeAreThoseOfFfprobe) {
  const ClipFolder folder;
  const std::string withSound = TestPictures() + "-f lavfi -i sine=d=1 -g 10";
  const std::string reordered = folder.Make("reordered.mp4", withSound + kH264);
  for (const std::string& path : {
           reordered,
           folder.Make("edited.mp4", "-ss 0.52 -i " + reordered + " -c copy"),
           folder.Make("delayed.mp4", "-itsoffset 1 -i " + reordered + " -c copy -movflags faststart"),
           folder.Make("negative.mp4", "-i " + reordered + " -c copy -movflags negative_cts_offsets"),
           folder.Make("hevc.mov", withSound + kHevc),
           folder.Make("av1.mp4", withSound + kAv1),
       }) {
    Error error;
    const auto reader = IsoBmffReader::Open(OpenFileByteSource(path, &error), &error);
    ASSERT_TRUE(reader) << path << ": " << Describe(error);
    EXPECT_EQ(Listed(*reader, 1), Probed(path, "v")) << path;
    EXPECT_EQ(reader->warnings.size(), 0u) << path;
  }
}

TEST(Packets, OfMatroskaAndWebmAreThoseOfFfprobe) {
  const ClipFolder folder;
  const std::string withSound = TestPictures() + "-f lavfi -i sine=d=1 -g 10 -c:a libvorbis";
  for (const std::string& path : {
           folder.Make("reordered.mkv", withSound + kH264),
           folder.Make("av1.webm", withSound + kAv1),
           folder.Write("piped.webm", Ffmpeg(withSound + kVp9 + "-cluster_time_limit 200 -f webm -")),
       }) {
    Error error;
    const auto reader = MatroskaReader::Open(OpenFileByteSource(path, &error), &error);
    ASSERT_TRUE(reader) << path << ": " << Describe(error);
    EXPECT_EQ(Listed(*reader, 1'000'000), Probed(path, "v")) << path;
    EXPECT_EQ(reader->warnings.size(), 0u) << path;

    std::string sound;
    std::vector<std::uint8_t> bytes;
    for (std::size_t i = 0; reader->readPacket(1, i, &bytes, nullptr); ++i) {
      sound += Line(reader->packets[1][i].time / 1'000'000, bytes, reader->packets[1][i].keyFrame);
    }
    EXPECT_EQ(sound, Probed(path, "a")) << path;
  }
}

}  // namespace
}  // namespace zadaradud::media
