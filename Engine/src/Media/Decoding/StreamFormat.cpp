#include "Media/Decoding/StreamFormat.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "Media/Codecs/Av1SequenceColour.h"
#include "Media/Codecs/CodecConfig.h"
#include "Media/Codecs/NalUnits.h"
#include "Media/Codecs/ParameterSets.h"
#include "Platform/Media/DecompressionSession.h"
#include "Platform/Media/PixelBufferPool.h"

namespace zadaradud::media {
namespace {

using Record = std::vector<std::uint8_t>;

constexpr std::uint32_t kH264 = FourCC("avc1"), kHevc = FourCC("hvc1"), kAv1 = FourCC("av01"), kVp9 = FourCC("vp09");
constexpr unsigned kAvcSps = 7, kAvcPps = 8, kHevcVps = 32, kHevcSps = 33, kHevcPps = 34;

std::uint32_t Normalised(std::uint32_t codec) {
  return codec == FourCC("avc3") ? kH264 : codec == FourCC("hev1") ? kHevc : codec;
}

// Empty for a stream that can be played.
std::string RefusalOf(std::uint32_t codec, ChromaSubsampling chroma, unsigned bitDepth) {
  if (codec == FourCC("vp08")) return "VP8 video";
  if (codec != kH264 && codec != kHevc && codec != kAv1 && codec != kVp9) {
    return "video codec '" + FourCCString(codec) + "'";
  }
  if (chroma == ChromaSubsampling::k422) return "4:2:2 chroma video";
  if (chroma == ChromaSubsampling::k444) return "4:4:4 chroma video";
  if (bitDepth != 8 && bitDepth != 10) return std::to_string(bitDepth) + "-bit video";
  if (codec == kVp9 && !::media::canDecode(codec)) return "VP9 video has no decoder on this machine";
  if (codec == kAv1 && !::media::canDecode(codec)) return "AV1 video has no decoder on this machine";
  return "";
}

ColourDescription ColourOf(const VideoStreamInfo& info, const Vp9FrameHeader* vp9) {
  if (info.colour.source != ColourDescription::kNone || !vp9) return info.colour;
  constexpr std::uint8_t kByColourSpace[8][3] = {{},        {5, 6, 5},  {1, 1, 1}, {6, 6, 6},
                                                 {7, 7, 7}, {9, 14, 9}, {},        {1, 13, 0}};
  const auto [primaries, transfer, matrix] = kByColourSpace[vp9->colourSpace < 8 ? vp9->colourSpace : 0];
  if (primaries == 0) return {};
  return {ColourDescription::kVpcC, primaries, transfer, matrix, vp9->colourRange != 0};
}

Record SynthesizeVpcC(const VideoStreamInfo& info, const Vp9FrameHeader& header, const ColourDescription& colour) {
  const std::uint64_t area =
      std::uint64_t{header.width ? header.width : info.width} * (header.height ? header.height : info.height);
  const int level = area <= 2228224 ? 41 : area <= 8912896 ? 51 : 62;
  const int chroma = header.subsamplingY ? 1 : header.subsamplingX ? 2 : 3;
  const int fields[] = {1,
                        0,
                        0,
                        0,
                        header.profile,
                        level,
                        header.bitDepth << 4 | chroma << 1 | colour.fullRange,
                        colour.primaries,
                        colour.transfer,
                        colour.matrix,
                        0,
                        0};
  return {std::begin(fields), std::end(fields)};
}

std::vector<Bytes> UnitsOfType(const std::vector<Bytes>& units, unsigned (*typeOf)(Bytes), unsigned type) {
  std::vector<Bytes> found;
  std::ranges::copy_if(units, std::back_inserter(found), [&](Bytes unit) { return typeOf(unit) == type; });
  return found;
}

// Appends a count, added to `countBase`, and the units behind their lengths. False for what a record cannot hold.
bool AppendUnits(Record& record, std::uint8_t countBase, const std::vector<Bytes>& units) {
  if (units.size() > 255u - countBase) return false;
  record.push_back(static_cast<std::uint8_t>(countBase + units.size()));
  for (const Bytes unit : units) {
    if (unit.size() > 65535) return false;
    record.push_back(static_cast<std::uint8_t>(unit.size() >> 8));
    record.push_back(static_cast<std::uint8_t>(unit.size()));
    record.insert(record.end(), unit.begin(), unit.end());
  }
  return true;
}

bool LacksParameterSets(const std::string& codec, std::string* error) {
  return Fail(error, "the " + codec + " stream carries no parameter sets, in its record or its first key frame");
}

bool CompleteAvcRecord(Record& record, const std::vector<Bytes>& keyFrame, std::string* error) {
  if (record[5] & 31) return true;
  const std::vector<Bytes> sequenceSets = UnitsOfType(keyFrame, AvcUnitType, kAvcSps);
  if (sequenceSets.empty()) return LacksParameterSets("H.264", error);
  record.resize(5);
  return (AppendUnits(record, 0xE0, sequenceSets) &&
          AppendUnits(record, 0, UnitsOfType(keyFrame, AvcUnitType, kAvcPps))) ||
         Fail(error, "the H.264 parameter sets in the first key frame were refused");
}

bool CompleteHevcRecord(Record& record, const std::vector<Bytes>& keyFrame, std::string* error) {
  if (record[22] != 0) return true;
  if (UnitsOfType(keyFrame, HevcUnitType, kHevcSps).empty()) return LacksParameterSets("HEVC", error);
  record.resize(23);
  for (const std::uint8_t type : {kHevcVps, kHevcSps, kHevcPps}) {
    ++record[22];
    record.insert(record.end(), {type, 0});
    if (!AppendUnits(record, 0, UnitsOfType(keyFrame, HevcUnitType, type))) {
      return Fail(error, "the HEVC parameter sets in the first key frame were refused");
    }
  }
  return true;
}

bool MakeRecord(const VideoStreamInfo& info, const Vp9FrameHeader* vp9, Bytes keyFrame, Record& record,
                std::string* error) {
  const auto has = [&](std::uint32_t type, std::size_t bytes) {
    return info.configType == type && info.config.size() >= bytes;
  };
  const auto units = [&] { return NalUnitsOf(keyFrame, NalLengthSizeOf(info.configType, info.config)); };
  record = info.config;
  switch (Normalised(info.codec)) {
    case kH264:
      if (!has(FourCC("avcC"), 7)) return Fail(error, "the H.264 stream has no usable avcC record");
      return CompleteAvcRecord(record, units(), error);
    case kHevc:
      if (!has(FourCC("hvcC"), 23)) return Fail(error, "the HEVC stream has no usable hvcC record");
      return CompleteHevcRecord(record, units(), error);
    case kAv1:
      return has(FourCC("av1C"), 4) || Fail(error, "the AV1 stream has no usable av1C record");
    default:
      if (has(FourCC("vpcC"), 1)) return true;
      if (!vp9) return Fail(error, "the VP9 stream's profile and colour could not be read from its first key frame");
      record = SynthesizeVpcC(info, *vp9, ColourOf(info, vp9));
      return true;
  }
}

bool StreamStatesFullRange(const ::media::FormatDescription& format, Bytes keyFrame) {
  if (format.codec == kH264) {
    const auto sets = UnitsOfType(ParameterSetsOf(FourCC("avcC"), format.record), AvcUnitType, kAvcSps);
    return !sets.empty() && AvcSequenceStatesFullRange(sets.front());
  }
  if (format.codec == kHevc) {
    const auto sets = UnitsOfType(ParameterSetsOf(FourCC("hvcC"), format.record), HevcUnitType, kHevcSps);
    return !sets.empty() && HevcSequenceStatesFullRange(sets.front());
  }
  Av1SequenceColour colour;
  if (format.codec == kAv1 && !ReadAv1SequenceColour(Bytes(format.record).subspan(4), &colour)) {
    ReadAv1SequenceColour(keyFrame, &colour);
  }
  return colour.fullRange;
}

}  // namespace

bool CheckPictureSize(std::uint32_t width, std::uint32_t height, std::string* error) {
  return std::uint64_t{width} * height <= ::media::kMaxPicturePixels ||
         Fail(error, kFormatNotSupported + "video of " + std::to_string(width) + "x" + std::to_string(height) +
                         " pixels, more than 8192x4352");
}

bool MakeStreamFormat(const VideoStreamInfo& info, const Vp9FrameHeader* vp9Header, Bytes firstKeyFrame,
                      StreamFormat* format, std::string* error) {
  if (!format) return Fail(error, "no output");
  *format = {};
  if (std::min(info.width, info.height) < 1 || std::max(info.width, info.height) > 65535) {
    return Fail(error, "the video has no usable picture size");
  }
  if (!CheckPictureSize(info.width, info.height, error)) return false;

  const Vp9FrameHeader* const vp9 = vp9Header && vp9Header->colourConfigRead ? vp9Header : nullptr;
  const std::uint32_t codec = Normalised(info.codec);
  const std::uint8_t bitDepth = info.bitDepth ? info.bitDepth : vp9 ? vp9->bitDepth : 8;
  if (const std::string refusal = RefusalOf(codec, ChromaSubsamplingOf(info, vp9), bitDepth); !refusal.empty()) {
    return Fail(error, kFormatNotSupported + refusal);
  }

  ::media::FormatDescription description{codec, info.width, info.height};
  if (!MakeRecord(info, vp9, firstKeyFrame, description.record, error)) return false;
  const ColourDescription colour = ColourOf(info, vp9);
  ::media::addColourAttachments(description.attachments, colour.primaries, colour.transfer, colour.matrix);
  const bool fullRange =
      colour.source != ColourDescription::kNone ? colour.fullRange : StreamStatesFullRange(description, firstKeyFrame);
  *format = {std::make_shared<const ::media::FormatDescription>(std::move(description)), codec,
             ::media::twoPlaneFormat(bitDepth == 10, fullRange), bitDepth, fullRange};
  return true;
}

}  // namespace zadaradud::media
