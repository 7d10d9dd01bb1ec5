#include "Video/WebM/WebMVideoReader.h"

#include <utility>

namespace zadaradud::video {

ZVWebMVideoReader::ZVWebMVideoReader(std::shared_ptr<const ZVWebMFile> file) : file_(std::move(file)) {
  seekToTime(kBeforeAll);
}

std::int64_t ZVWebMVideoReader::seekToTime(std::int64_t time) {
  error_.reset();
  next_ = *file_->matroska().findVideoKeyframeAtOrBefore(time);  // a file without a key frame does not open
  return file_->matroska().samples[next_].pts;
}

std::optional<VideoSampleBuffer> ZVWebMVideoReader::copyNextSampleBuffer() {
  const media::MatroskaReader& clip = file_->matroska();
  VideoSampleBuffer buffer{file_->videoFormat().description};
  for (; buffer.bytes.empty(); ++next_) {
    if (atEnd()) return std::nullopt;
    if (media::Error fault; !clip.readSample(next_, &buffer.bytes, &fault)) {
      error_ = {ZVWebMErrorCode::kCannotRead, Describe(fault)};
      return std::nullopt;
    }
  }
  const media::Sample& sample = clip.samples[next_ - 1];
  buffer.presentationTime = media::SaturatedSum(timeOffset, sample.pts);
  buffer.decodeTime = media::SaturatedSum(timeOffset, sample.dts);
  buffer.duration = sample.duration;
  buffer.dependsOnOthers = !sample.keyFrame;
  buffer.doNotDisplay = clip.packets[clip.videoTrack][next_ - 1].invisible;
  return buffer;
}

}  // namespace zadaradud::video
