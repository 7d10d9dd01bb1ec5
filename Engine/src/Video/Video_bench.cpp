#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <stdexcept>

#include "Media/TestClips.h"
#include "Tests/SideBySide/SideBySide.h"
#include "Video/NativeVideoBackend.h"

namespace zadaradud::video {
namespace {

using namespace testing;

constexpr int kSeconds = 10, kPictures = 25 * kSeconds;

// Both sides run in a process of their own, which loads the codecs anew. Answers its most memory, in bytes.
double InAProcess(const std::function<bool()>& work) {
  const pid_t child = fork();
  if (child == 0) _exit(work() ? 0 : 1);
  int status = 1;
  rusage usage{};
  if (wait4(child, &status, 0, &usage) != child || status != 0) throw std::runtime_error("a clip was not decoded");
  return double(usage.ru_maxrss) * 1024;
}

bool DecodeOurselves(const std::string& path) {
  const LogCapture log;
  NativeVideoBackend backend(path);
  VideoFrameBackend::DecodedPosition position;
  VideoTextureFrame frame;
  bool decoded = backend.open(nullptr);
  for (int picture = 0; decoded && picture < kPictures; ++picture) {
    decoded =
        backend.decodeNext(position, nullptr) == VideoDecodeResult::kFrameDecoded && backend.takeFrame(frame, nullptr);
  }
  return decoded;
}

bool DecodeWithFfmpeg(const std::string& path) {
  const std::string threads = std::to_string(::media::decoderThreadsFor(1920, 1080));
  return execlp("ffmpeg", "ffmpeg", "-nostdin", "-v", "error", "-threads", threads.c_str(), "-i", path.c_str(),
                "-pix_fmt", "nv12", "-f", "null", "-", nullptr) == 0;
}

struct Clips {
  // Answers the larger peak of memory.
  double decode(bool (*how)(const std::string&)) const {
    return std::max(InAProcess([&] { return how(h264); }), InAProcess([&] { return how(vp9); }));
  }

  const ClipFolder folder;
  const std::string h264 = folder.Make("clip.mp4", TestPictures(kSeconds, "1920x1080") + kH264 + "-b:v 8M");
  const std::string vp9 = folder.Make("clip.webm", TestPictures(kSeconds, "1920x1080") + kVp9 + "-b:v 5M");
};

const Clips& TwoClips() {
  static const Clips clips;
  return clips;
}

// Ten seconds of 1080p in H.264 and in VP9, from the file to two planes.
SIDE_BY_SIDE("video-decode") {
  const Clips& clips = TwoClips();
  side_by_side::compare([&] { clips.decode(DecodeOurselves); }, [&] { clips.decode(DecodeWithFfmpeg); }, 5);
}

// The same, in peak memory.
SIDE_BY_SIDE("video-decode-memory") {
  const Clips& clips = TwoClips();
  side_by_side::compareBytes(clips.decode(DecodeOurselves), clips.decode(DecodeWithFfmpeg));
}

// Finding every picture of two hours with sound, in both containers.
SIDE_BY_SIDE("video-index") {
  const ClipFolder folder;
  const std::string piece =
      folder.Make("piece.mp4", TestPictures(10, "320x180") + "-f lavfi -i sine=d=10 -b:a 32k" + kH264 + "-b:v 100k");
  const std::string twoHours = "-stream_loop 719 -i " + piece + " -c copy";
  const std::string paths[] = {folder.Make("long.mp4", twoHours), folder.Make("long.mkv", twoHours)};
  side_by_side::compare(
      [&] {
        for (const std::string& path : paths) {
          const auto source = media::OpenFileByteSource(path, nullptr);
          const auto clip = ClipReader::Open(ContainerOf(*source), source, nullptr);
          if (!clip || clip->samples().size() != 180'000) throw std::runtime_error("not all samples were found");
          side_by_side::keep(media::ReorderDepth(clip->samples()));
        }
      },
      [&] {
        for (const std::string& path : paths) Ffmpeg("-v fatal -i " + path + " -c copy -f null -");
      },
      3);
}

}  // namespace
}  // namespace zadaradud::video
