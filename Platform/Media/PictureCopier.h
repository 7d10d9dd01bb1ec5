// Turns the planar pictures of libavcodec into two-plane pixel buffers with their colour facts. The codes stay as they
// are: no range is converted.
#pragma once

#include <memory>
#include <string>
#include <utility>

#include "Platform/Media/Attachments.h"
#include "Platform/Media/PixelBufferPool.h"

struct AVFrame;

namespace media {

class PictureCopier {
 public:
  // What the stream's format says counts first; its pictures add the rest.
  PictureCopier(Attachments stated, bool fullRange) : attachments_(std::move(stated)), fullRange_(fullRange) {}

  // A picture need not be what its format promised. One that no pixel buffer can hold gives null, and `refusal` says
  // what it is: "4:4:4 chroma video".
  std::shared_ptr<PixelBuffer> copy(const AVFrame& picture, std::string& refusal);

 private:
  void learnColour(const AVFrame& picture);

  Attachments attachments_;  // kept, because only key frames may carry the light levels
  const bool fullRange_;
  PixelBufferPool pool_;
};

}  // namespace media
