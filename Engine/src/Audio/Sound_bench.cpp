#include <sys/resource.h>
#include <unistd.h>

#include <malloc.h>

#include "Audio/Playlist.h"
#include "Audio/SpectrumAnalyser.h"
#include "Audio/TestSounds.h"
#include "Audio/WPSoundStream.h"
#include "Fs/CBinaryStream.h"
#include "Tests/SideBySide/SideBySide.h"

extern "C" {
#include <libavutil/tx.h>
}
#include "Utils/TestFootprint.h"

namespace zadaradud {
namespace {

constexpr int kSounds = 32, kSeconds = 30;

double ProcessorSeconds(int who) {
  rusage usage{};
  getrusage(who, &usage);
  return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
         double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

// Decodes and mixes the file so many times over. Answers the memory in use at the end.
double Mix(const std::string& file, int sounds) {
  speaker::HandOutput output;
  audio::SoundManager manager;
  manager.Play();
  for (int i = 0; i < sounds; ++i) {
    auto playlist = std::make_unique<sound::Playlist>();
    playlist->add(file, fs::t_CreateCBinaryStream<fs::IBinaryStream>(file, "rb"));
    const auto stream = std::make_shared<WPSoundStream>(std::move(playlist));
    stream->Play();
    manager.Mount(stream);
  }
  for (int second = 0; second < kSeconds; ++second) side_by_side::keep(testing::Listen(manager, output, 48000));
  malloc_trim(0);
  return double(testing::ResidentBytes());
}

SIDE_BY_SIDE("sound-mix") {
  const testing::ClipFolder folder;
  const std::string file =
      folder.Make("noise.ogg", "-f lavfi -i anoisesrc=r=44100:c=pink:d=" + std::to_string(kSeconds) + " -ac 2");
  std::string inputs, resampled, mixed;
  for (int i = 0; i < kSounds; ++i) {
    inputs += " -i " + file;
    resampled += "[" + std::to_string(i) + "]aresample=48000[r" + std::to_string(i) + "];";
    mixed += "[r" + std::to_string(i) + "]";
  }
  const auto spent = [](int who, auto work) {
    const double before = ProcessorSeconds(who);
    work();
    return ProcessorSeconds(who) - before;
  };
  const auto ffmpeg = [&] {
    testing::Ffmpeg(inputs + " -filter_complex '" + resampled + mixed + "amix=" + std::to_string(kSounds) +
                    "' -f null -");
  };
  side_by_side::compare([&] { return spent(RUSAGE_SELF, [&] { Mix(file, kSounds); }); },
                        [&] { return spent(RUSAGE_CHILDREN, ffmpeg); }, 3);
}

// What one more sound takes, beside the two megabytes that one may take.
SIDE_BY_SIDE("sound-memory") {
  const testing::ClipFolder folder;
  const std::string file = folder.Make("noise.ogg", "-f lavfi -i anoisesrc=r=44100:c=pink:d=120 -ac 2");
  const double one = Mix(file, 1), all = Mix(file, kSounds + 1);
  side_by_side::compareBytes((all - one) / kSounds, 2e6);
}

SIDE_BY_SIDE("spectrum") {
  constexpr std::size_t kWindow = audio::SpectrumAnalyser::kWindow;
  alignas(64) std::array<float, kWindow> samples;
  for (std::size_t i = 0; i < kWindow; ++i) samples[i] = std::sin(float(i * i) / 3000);
  audio::SpectrumAnalyser analyser;
  audio::AudioSpectrumSnapshot heard;
  AVTXContext* context = nullptr;
  av_tx_fn transform = nullptr;
  const float scale = 1;
  av_tx_init(&context, &transform, AV_TX_FLOAT_RDFT, 0, kWindow, &scale, 0);
  alignas(64) std::array<float, kWindow + 16> spectrum;
  side_by_side::compare(
      [&] {
        for (int i = 0; i < 1000; ++i) analyser.analyse(samples, samples, heard);
      },
      [&] {
        for (int i = 0; i < 2000; ++i) transform(context, spectrum.data(), samples.data(), sizeof(float));
      });
  av_tx_uninit(&context);
}

}  // namespace
}  // namespace zadaradud
