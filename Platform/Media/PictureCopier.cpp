#include "Platform/Media/PictureCopier.h"

#include <algorithm>
#include <cmath>
#include <cstring>

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/mastering_display_metadata.h>
#include <libavutil/pixdesc.h>
}

namespace media {
namespace {

// Empty for a layout that can be copied.
std::string refusalOf(const AVPixFmtDescriptor* layout) {
  if (!layout) return "video of an unknown pixel format";
  const bool grey = layout->nb_components == 1;
  if (!grey && layout->log2_chroma_w == 0) return layout->log2_chroma_h ? "4:4:0 chroma video" : "4:4:4 chroma video";
  if (!grey && layout->log2_chroma_h == 0) return "4:2:2 chroma video";
  const int depth = layout->comp[0].depth;
  return depth == 8 || depth == 10 ? "" : std::to_string(depth) + "-bit video";
}

template <class Code>
const Code* rowOf(const AVFrame& picture, int plane, uint32_t y) {
  return reinterpret_cast<const Code*>(picture.data[plane] + ptrdiff_t(y) * picture.linesize[plane]);
}

template <class Code>
Code* rowOf(PixelPlane& plane, uint32_t y) {
  return reinterpret_cast<Code*>(plane.bytes.data() + y * plane.rowBytes);
}

// Ten-bit codes move to the top of their sixteen bits.
template <class Code>
constexpr int kShift = sizeof(Code) == 2 ? 6 : 0;

template <class Code>
void copyLuma(const AVFrame& picture, PixelPlane& luma) {
  const size_t width = luma.width;
  for (uint32_t y = 0; y < luma.height; ++y) {
    const Code* __restrict from = rowOf<Code>(picture, 0, y);
    Code* __restrict to = rowOf<Code>(luma, y);
    if constexpr (kShift<Code> == 0) {
      std::memcpy(to, from, width);
    } else {
      for (size_t x = 0; x < width; ++x) to[x] = Code(from[x] << kShift<Code>);
    }
  }
}

template <class Code>
void interleaveChroma(const AVFrame& picture, PixelPlane& chroma) {
  const size_t width = chroma.width;
  for (uint32_t y = 0; y < chroma.height; ++y) {
    const Code* __restrict blue = rowOf<Code>(picture, 1, y);
    const Code* __restrict red = rowOf<Code>(picture, 2, y);
    Code* __restrict to = rowOf<Code>(chroma, y);
    for (size_t x = 0; x < width; ++x) {
      to[2 * x] = Code(blue[x] << kShift<Code>);
      to[2 * x + 1] = Code(red[x] << kShift<Code>);
    }
  }
}

template <class Code>
void copyPlanes(const AVFrame& picture, bool grey, PixelBuffer& buffer) {
  constexpr Code kNeutral = Code(1) << (8 * sizeof(Code) - 1);
  PixelPlane& chroma = buffer.planes[1];
  copyLuma<Code>(picture, buffer.planes[0]);
  if (grey) {
    std::fill_n(rowOf<Code>(chroma, 0), chroma.bytes.size() / sizeof(Code), kNeutral);
  } else {
    interleaveChroma<Code>(picture, chroma);
  }
}

void append(std::vector<std::byte>& bytes, uint32_t value, int count) {
  while (count--) bytes.push_back(std::byte(value >> 8 * count));
}

std::vector<std::byte> bytesOf(const AVContentLightMetadata& light) {
  std::vector<std::byte> bytes;
  append(bytes, light.MaxCLL, 2);
  append(bytes, light.MaxFALL, 2);
  return bytes;
}

std::vector<std::byte> bytesOf(const AVMasteringDisplayMetadata& display) {
  std::vector<std::byte> bytes;
  const auto add = [&](AVRational value, double units, int count) {
    append(bytes, value.den > 0 ? uint32_t(std::llround(av_q2d(value) * units)) : 0, count);
  };
  for (const int primary : {1, 2, 0}) {  // green comes first
    for (const AVRational coordinate : display.display_primaries[primary]) add(coordinate, 50000, 2);
  }
  for (const AVRational coordinate : display.white_point) add(coordinate, 50000, 2);
  add(display.max_luminance, 10000, 4);
  add(display.min_luminance, 10000, 4);
  return bytes;
}

template <class Facts>
void attachOnce(Attachments& attachments, std::string_view key, const AVFrameSideData* data) {
  if (!data || data->size < sizeof(Facts) || attachments.contains(key)) return;
  attachments.emplace(key, bytesOf(*reinterpret_cast<const Facts*>(data->data)));
}

}  // namespace

void PictureCopier::learnColour(const AVFrame& picture) {
  addColourAttachments(attachments_, picture.color_primaries, picture.color_trc, picture.colorspace);
  attachOnce<AVContentLightMetadata>(attachments_, kContentLightLevelKey,
                                     av_frame_get_side_data(&picture, AV_FRAME_DATA_CONTENT_LIGHT_LEVEL));
  attachOnce<AVMasteringDisplayMetadata>(attachments_, kMasteringDisplayKey,
                                         av_frame_get_side_data(&picture, AV_FRAME_DATA_MASTERING_DISPLAY_METADATA));
}

std::shared_ptr<PixelBuffer> PictureCopier::copy(const AVFrame& picture, std::string& refusal) {
  const AVPixFmtDescriptor* const layout = av_pix_fmt_desc_get(AVPixelFormat(picture.format));
  refusal = refusalOf(layout);
  if (!refusal.empty()) return nullptr;

  // A container may describe colours and leave out the range, as QuickTime's does.
  const bool fullRange = fullRange_ || picture.color_range == AVCOL_RANGE_JPEG;
  const bool tenBit = layout->comp[0].depth == 10, grey = layout->nb_components == 1;
  auto buffer = pool_.take(twoPlaneFormat(tenBit, fullRange), picture.width, picture.height);
  (tenBit ? copyPlanes<uint16_t> : copyPlanes<uint8_t>)(picture, grey, *buffer);
  learnColour(picture);
  if (buffer->attachments != attachments_) buffer->attachments = attachments_;
  return buffer;
}

}  // namespace media
