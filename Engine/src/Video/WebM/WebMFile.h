// A WebM or Matroska clip for a player that decodes it itself: what it holds, a poster, and readers of its compressed
// pictures and of its sound. All times are nanoseconds.
//
// An open file never changes, and any thread may use it. Its readers keep it alive.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Media/Decoding/StreamFormat.h"
#include "Media/Matroska/MatroskaReader.h"
#include "Video/WebM/PosterImage.h"
#include "Video/WebM/WebMError.h"

namespace zadaradud::video {

class ZVWebMAudioReader;
class ZVWebMVideoReader;

// (x, y) goes to (a x + c y + tx, b x + d y + ty).
struct AffineTransform {
  double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
  bool operator==(const AffineTransform&) const = default;
};

class ZVWebMFile : public std::enable_shared_from_this<ZVWebMFile> {
 public:
  // `error` may be null.
  static std::shared_ptr<const ZVWebMFile> openAtPath(const std::string& path, ZVWebMError* error);
  static std::shared_ptr<const ZVWebMFile> openWithData(std::span<const std::uint8_t> bytes, ZVWebMError* error);
  static std::shared_ptr<const ZVWebMFile> openSource(std::shared_ptr<media::ByteSource> source, ZVWebMError* error);

  std::unique_ptr<ZVWebMVideoReader> makeVideoReader() const;
  std::unique_ptr<ZVWebMAudioReader> makeAudioReader(ZVWebMError* error) const;

  // The key frame at or before that time, upright and at the presentation size. Nothing on any failure.
  std::optional<PosterImage> copyPosterImageAtTime(std::int64_t time) const;

  // Turns the stored picture so that it starts at the origin, with y downwards; the same turn with y upwards.
  AffineTransform preferredTransform() const;
  AffineTransform layerTransform() const;
  bool transformSwapsAxes() const { return media::SwapsAxes(orientation_); }

  const media::MatroskaReader& matroska() const { return *reader_; }
  const media::StreamFormat& videoFormat() const { return format_; }
  const std::vector<std::string>& warnings() const { return reader_->warnings; }

  std::string containerName, videoCodecName;
  PictureSize codedSize, presentationSize;
  std::int64_t firstPresentationTime = 0, duration = 0;
  std::size_t frameCount = 0;
  double nominalFrameRate = 0;

  bool hasPlayableAudio = false;
  std::string audioCodecName, audioUnavailableReason;  // both empty without an audio track

 private:
  ZVWebMFile() = default;
  bool adopt(std::shared_ptr<media::MatroskaReader> reader, ZVWebMError* error);
  void describeVideo();
  void describeAudio();

  std::shared_ptr<media::MatroskaReader> reader_;
  media::StreamFormat format_;
  media::Orientation orientation_ = media::Orientation::kUpright;
  PictureSize storedSize_;  // as displayed, before it is turned
  std::size_t audioTrack_ = 0;
};

}  // namespace zadaradud::video
