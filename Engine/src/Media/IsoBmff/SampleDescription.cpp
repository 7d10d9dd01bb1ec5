#include "Media/Codecs/CodecConfig.h"
#include "Media/IsoBmff/IsoBmffParser.h"

namespace zadaradud::media {
namespace {

constexpr std::size_t kPictureSizeOffset = 24, kVisualSampleEntryBytes = 78;

// 0 for a codec that is not known here.
std::uint32_t RecordTypeOf(std::uint32_t codec) {
  if (codec == FourCC("avc1") || codec == FourCC("avc3")) return FourCC("avcC");
  if (codec == FourCC("hvc1") || codec == FourCC("hev1")) return FourCC("hvcC");
  if (codec == FourCC("av01")) return FourCC("av1C");
  return codec == FourCC("vp09") ? FourCC("vpcC") : 0;
}

bool IsRecord(std::uint32_t type) {
  return type == FourCC("avcC") || type == FourCC("hvcC") || type == FourCC("av1C") || type == FourCC("vpcC");
}

void TakePixelAspect(ByteReader pasp, Rational& aspect) {
  const std::uint32_t across = pasp.u32(), down = pasp.u32();
  if (across != 0 && down != 0) aspect = MakeRational(across, down);
}

// Only 'nclx' states a range, so it outranks 'nclc'.
void TakeColour(ByteReader colr, ColourDescription& colour) {
  const std::uint32_t type = colr.u32();
  ColourDescription read{ColourDescription::kNclc, colr.u16(), colr.u16(), colr.u16()};
  if (type == FourCC("nclx")) {
    read.source = ColourDescription::kNclx;
    read.fullRange = colr.u8() & 0x80;
  } else if (type != FourCC("nclc") || colour.source == ColourDescription::kNclx) {
    return;
  }
  if (colr.ok) colour = read;
}

}  // namespace

bool IsoBmffParser::parseStsd(Bytes stsd, std::uint32_t index) {
  if (stsd.size() < 4) return corrupt("stsd is cut short");
  ByteReader entries(stsd);
  entries.skip(4);
  const std::uint32_t count = entries.u32();
  if (count == 0 || count > entries.remaining() / 8) return corrupt("stsd entry count does not match the box");
  if (count < index) return corrupt("stsc names a sample description that stsd does not have");
  Box entry;
  while (index--) {
    if (!NextBox(entries, 0, entry, error_)) return false;
  }
  reader_.info.codec = entry.type;
  if (entry.type == FourCC("encv")) return fail(ErrorKind::kUnsupported, "encrypted video is not supported");
  return parseVisualSampleEntry(entry) && checkCodecConfig();
}

bool IsoBmffParser::parseVisualSampleEntry(const Box& entry) {
  VideoStreamInfo& info = reader_.info;
  ByteReader reader(entry.payload);
  reader.skip(kPictureSizeOffset);
  info.width = reader.u16();
  info.height = reader.u16();
  reader.skip(kVisualSampleEntryBytes - reader.pos);
  if (!reader.ok) return corrupt("the video sample entry is cut short");
  if (info.width == 0 || info.height == 0) return corrupt("the video sample entry has no picture size");

  // QuickTime may end the list with four zero bytes.
  for (Box box; reader.remaining() >= 8;) {
    if (!NextBox(reader, entry.payloadOffset, box, error_)) return false;
    if (box.type == FourCC("pasp")) TakePixelAspect(ByteReader(box.payload), info.pixelAspect);
    if (box.type == FourCC("colr")) TakeColour(ByteReader(box.payload), info.colour);
    if (!IsRecord(box.type) || info.configType != 0) continue;
    if (box.payload.size() > reader_.limits.maxCodecConfigBytes) {
      return fail(ErrorKind::kLimitExceeded, "a codec configuration record is too large");
    }
    info.configType = box.type;
    info.config.assign(box.payload.begin(), box.payload.end());
  }
  return true;
}

bool IsoBmffParser::checkCodecConfig() {
  VideoStreamInfo& info = reader_.info;
  if (const std::uint32_t needed = RecordTypeOf(info.codec); needed != 0 && needed != info.configType) {
    return corrupt("the " + FourCCString(info.codec) + " sample entry has no " + FourCCString(needed) + " record");
  }
  ColourDescription stated;
  if (!SummarizeCodecConfig(info.configType, info.config, &info.bitDepth, &stated)) {
    return corrupt(FourCCString(info.configType) + " record is too short");
  }
  if (info.colour.source == ColourDescription::kNone) info.colour = stated;
  return true;
}

}  // namespace zadaradud::media
