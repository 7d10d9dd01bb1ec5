#include "Audio/Decoding/MatroskaAudio.h"

#include <gtest/gtest.h>

#include "Audio/TestSounds.h"
#include "Media/Matroska/MatroskaReader.h"

namespace zadaradud::sound {
namespace {

using namespace zadaradud::testing;

std::shared_ptr<media::MatroskaReader> ClipWith(const std::string& encoder) {
  const ClipFolder folder;
  const std::string path =
      folder.Make("clip.mkv", TestPictures(0.2) + Tone(440, 48000, 1, 2) + kVp9 + " -c:a " + encoder);
  media::Error error;
  return media::MatroskaReader::Open(SourceOf(ReadFile(path)), &error);
}

std::vector<float> ReadAll(PcmDecoder& decoder) {
  std::vector<float> all;
  float block[2 * 777];
  while (const std::size_t frames = decoder.read(block, 777)) all.insert(all.end(), block, block + 2 * frames);
  return all;
}

TEST(MatroskaAudio, EveryCodecGivesItsToneAndGivesItAgain) {
  for (const std::string encoder : {"libopus", "libvorbis", "aac", "libmp3lame"}) {
    std::string error;
    const auto decoder = OpenMatroskaAudio(ClipWith(encoder), 1, &error, {});
    ASSERT_TRUE(decoder) << encoder << ": " << error;
    ASSERT_EQ(decoder->format(), (PcmFormat{2, 48000}));
    const std::vector<float> heard = ReadAll(*decoder);
    ASSERT_NEAR(heard.size() / 2, 48000, encoder == "libopus" ? 0 : 2400) << encoder;
    EXPECT_NEAR(Amplitude(std::span(heard).subspan(24000, 48000), 1, 440), 0.5, 0.03) << encoder;
    if (encoder == "libopus") {
      EXPECT_NEAR(heard[2 * 24000], 0, 0.05) << "the delay was not cut exactly";
    }
    ASSERT_TRUE(decoder->rewind());
    EXPECT_TRUE(ReadAll(*decoder) == heard) << encoder;
    EXPECT_EQ(decoder->failure(), "");
  }
}

TEST(MatroskaAudio, RefusesWithAReason) {
  const auto clip = ClipWith("libvorbis");
  std::string error;
  EXPECT_FALSE(OpenMatroskaAudio(clip, 1, &error, {.vorbisBytes = 100}));
  EXPECT_EQ(error, "the Vorbis track is too large to decode in memory");
  for (const std::size_t track : {0, 2}) {
    EXPECT_FALSE(OpenMatroskaAudio(clip, track, &(error = ""), {}));
    EXPECT_NE(error, "");
  }
}

}  // namespace
}  // namespace zadaradud::sound
