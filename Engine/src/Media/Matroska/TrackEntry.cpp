#include "Media/Matroska/TrackEntry.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "Media/Matroska/Ebml.h"

namespace zadaradud::media {
namespace {

enum : std::uint32_t {
  kTrackNumber = 0xD7,
  kTrackUid = 0x73C5,
  kTrackType = 0x83,
  kFlagEnabled = 0xB9,
  kFlagLacing = 0x9C,
  kCodecId = 0x86,
  kCodecPrivate = 0x63A2,
  kDefaultDuration = 0x23E383,
  kCodecDelay = 0x56AA,
  kSeekPreRoll = 0x56BB,

  kVideo = 0xE0,
  kPixelWidth = 0xB0,
  kPixelHeight = 0xBA,
  kDisplayWidth = 0x54B0,
  kDisplayHeight = 0x54BA,
  kDisplayUnit = 0x54B2,
  kProjection = 0x7670,
  kProjectionType = 0x7671,
  kProjectionPoseRoll = 0x7675,

  kColour = 0x55B0,
  kMatrixCoefficients = 0x55B1,
  kBitsPerChannel = 0x55B2,
  kRange = 0x55B9,
  kTransferCharacteristics = 0x55BA,
  kPrimaries = 0x55BB,

  kAudio = 0xE1,
  kSamplingFrequency = 0xB5,
  kChannels = 0x9F,
  kBitDepth = 0x6264,

  kContentEncodings = 0x6D80,
  kContentEncoding = 0x6240,
  kContentEncodingScope = 0x5032,
  kContentEncodingType = 0x5033,
  kContentCompression = 0x5034,
  kContentEncryption = 0x5035,
  kContentCompAlgo = 0x4254,
  kContentCompSettings = 0x4255,
};

constexpr std::uint64_t kHeaderStripping = 3;
constexpr std::size_t kMaxStrippedBytes = 4096;

// A value that the field cannot hold is ignored.
template <class Field>
void TakeIfItFits(Bytes payload, Field& field) {
  const auto value = ebml::Unsigned(payload);
  if (value && std::in_range<Field>(*value)) field = static_cast<Field>(*value);
}

template <class Field>
void TakeAtMost(std::uint64_t largest, Bytes payload, Field& field) {
  if (const auto value = ebml::Unsigned(payload)) field = static_cast<Field>(std::min(*value, largest));
}

// The roll counts against the clock.
std::optional<Orientation> OrientationOfRoll(double roll) {
  double degrees = std::fmod(-roll, 360);
  if (degrees < 0) degrees += 360;
  const double quarters = std::round(degrees / 90);
  if (!(std::abs(degrees - 90 * quarters) < 0.01)) return std::nullopt;
  return static_cast<Orientation>(static_cast<int>(quarters) % 4);
}

struct ContentEncoding {
  std::uint64_t scope = 1, type = 0, algorithm = 0;
  bool compressed = false, encrypted = false;
  Bytes settings;
};

// What a track with this encoding is called where it cannot be played; else null.
const char* UnplayableAs(const ContentEncoding& encoding) {
  if (encoding.encrypted || encoding.type == 1) return "an encrypted track";
  if (encoding.scope != 1) return "a content encoding that is not applied to frames alone";
  if (!encoding.compressed || encoding.algorithm == kHeaderStripping) return nullptr;
  constexpr const char* kPacked[] = {"a zlib-compressed track", "a bzip2-compressed track", "an lzo-compressed track"};
  return encoding.algorithm < 3 ? kPacked[encoding.algorithm] : "a track with an unknown compression";
}

struct EntryParser {
  bool parseTrackEntry(Bytes entry) {
    Bytes video, audio, encodings;
    const bool walked = walk(entry, [&](std::uint32_t id, Bytes payload) {
      if (id == kVideo) video = payload;
      if (id == kAudio) audio = payload;
      if (id == kContentEncodings) encodings = payload;
      return takeField(id, payload);
    });
    if (!walked) return false;
    if (track.number == 0) return Fail(error, ErrorKind::kCorrupt, "a TrackEntry has no TrackNumber", offset);
    if (!parseVideo(video) || !parseAudio(audio)) return false;
    classify();
    return parseEncodings(encodings);
  }

  bool walk(Bytes payload, const ebml::ChildHandler& handle) const {
    return ebml::WalkChildren(payload, offset, error, handle);
  }

  bool takeField(std::uint32_t id, Bytes payload) {
    if (id == kTrackNumber) {
      track.number = 0;
      TakeIfItFits(payload, track.number);
      if (track.number == 0) return Fail(error, ErrorKind::kCorrupt, "a TrackNumber is invalid", offset);
    }
    if (id == kCodecPrivate) {
      if (payload.size() > maxCodecPrivateBytes) {
        return Fail(error, ErrorKind::kLimitExceeded, "a CodecPrivate is larger than the limit", offset);
      }
      track.codecPrivate.assign(payload.begin(), payload.end());
    }
    if (id == kTrackUid) TakeIfItFits(payload, track.uid);
    if (id == kTrackType) TakeAtMost(255, payload, track.trackType);
    if (id == kFlagEnabled) TakeAtMost(1, payload, track.enabled);
    if (id == kFlagLacing) TakeAtMost(1, payload, track.lacing);
    if (id == kCodecId) track.codecId = ebml::Text(payload);
    if (id == kDefaultDuration) TakeIfItFits(payload, track.defaultDuration);
    if (id == kCodecDelay) TakeIfItFits(payload, track.codecDelay);
    if (id == kSeekPreRoll) TakeIfItFits(payload, track.seekPreRoll);
    return true;
  }

  bool parseVideo(Bytes video) {
    return walk(video, [&](std::uint32_t id, Bytes payload) {
      if (id == kColour) return parseColour(payload);
      if (id == kProjection) return parseProjection(payload);
      if (id == kPixelWidth) TakeIfItFits(payload, track.pixelWidth);
      if (id == kPixelHeight) TakeIfItFits(payload, track.pixelHeight);
      if (id == kDisplayWidth) TakeIfItFits(payload, track.displayWidth);
      if (id == kDisplayHeight) TakeIfItFits(payload, track.displayHeight);
      if (id == kDisplayUnit) TakeIfItFits(payload, track.displayUnit);
      return true;
    });
  }

  bool parseColour(Bytes colour) {
    track.colour = {.source = ColourDescription::kMatroska};
    return walk(colour, [&](std::uint32_t id, Bytes payload) {
      if (id == kMatrixCoefficients) TakeAtMost(255, payload, track.colour.matrix);
      if (id == kTransferCharacteristics) TakeAtMost(255, payload, track.colour.transfer);
      if (id == kPrimaries) TakeAtMost(255, payload, track.colour.primaries);
      if (id == kBitsPerChannel) TakeAtMost(255, payload, track.bitsPerChannel);
      if (id == kRange && payload.size() <= 8) track.colour.fullRange = BigEndian(payload) == 2;
      return true;
    });
  }

  bool parseProjection(Bytes projection) {
    std::uint64_t type = 0;
    std::optional<double> roll;
    return walk(projection, [&](std::uint32_t id, Bytes payload) {
      if (id == kProjectionType) TakeIfItFits(payload, type);
      if (id == kProjectionPoseRoll) roll = ebml::Float(payload);
      const auto orientation = roll && type == 0 ? OrientationOfRoll(*roll) : std::nullopt;
      if (orientation) track.displayMatrix = DisplayMatrixOf(*orientation);
      return true;
    });
  }

  bool parseAudio(Bytes audio) {
    return walk(audio, [&](std::uint32_t id, Bytes payload) {
      if (id == kSamplingFrequency) track.samplingRate = ebml::Float(payload).value_or(track.samplingRate);
      if (id == kChannels) TakeIfItFits(payload, track.channels);
      if (id == kBitDepth) TakeIfItFits(payload, track.audioBitDepth);
      return true;
    });
  }

  void classify() {
    track.codec = MatroskaCodecOf(track.codecId);
    if (track.trackType != 1 && track.trackType != 2) {
      track.unsupportedReason = "track type " + std::to_string(track.trackType) + " is not played";
      return;
    }
    track.trackKind = static_cast<MatroskaTrackKind>(track.trackType);
    const bool video = track.trackKind == MatroskaTrackKind::kVideo;
    const std::string kind = video ? "video" : "audio";
    if (track.codec != MatroskaCodec::kUnknown && video != (track.codec <= MatroskaCodec::kVp8)) {
      markUnsupported(kind + " track with codec " + track.codecId);
    } else if (track.codec == MatroskaCodec::kUnknown || track.codec == MatroskaCodec::kVp8) {
      markUnsupported(kind + " codec " + (track.codecId.empty() ? "(none)" : track.codecId));
    } else {
      track.supported = true;
    }
  }

  void markUnsupported(const std::string& what) {
    track.supported = false;
    track.unsupportedReason = what + " is not supported";
  }

  bool parseEncodings(Bytes encodings) {
    int count = 0;
    return walk(encodings, [&](std::uint32_t id, Bytes payload) {
      if (id != kContentEncoding) return true;
      ContentEncoding encoding;
      if (!parseEncoding(payload, encoding)) return false;
      if (++count > 1) {
        markUnsupported("a track with more than one content encoding");
      } else if (const char* const what = UnplayableAs(encoding)) {
        markUnsupported(what);
      } else {
        track.stripPrefix.assign(encoding.settings.begin(), encoding.settings.end());
      }
      return true;
    });
  }

  bool parseEncoding(Bytes element, ContentEncoding& encoding) const {
    return walk(element, [&](std::uint32_t id, Bytes payload) {
      if (id == kContentEncodingScope) TakeIfItFits(payload, encoding.scope);
      if (id == kContentEncodingType) TakeIfItFits(payload, encoding.type);
      if (id == kContentEncryption) encoding.encrypted = true;
      return id != kContentCompression || parseCompression(payload, encoding);
    });
  }

  bool parseCompression(Bytes element, ContentEncoding& encoding) const {
    encoding.compressed = true;
    return walk(element, [&](std::uint32_t id, Bytes payload) {
      if (id == kContentCompAlgo) TakeIfItFits(payload, encoding.algorithm);
      if (id == kContentCompSettings) encoding.settings = payload;
      return encoding.settings.size() <= kMaxStrippedBytes ||
             Fail(error, ErrorKind::kLimitExceeded, "a header-stripping setting is too long", offset);
    });
  }

  const std::uint64_t offset;
  const std::uint32_t maxCodecPrivateBytes;
  MatroskaTrack& track;
  Error* const error;
};

}  // namespace

MatroskaCodec MatroskaCodecOf(std::string_view codecId) {
  using enum MatroskaCodec;
  constexpr std::pair<std::string_view, MatroskaCodec> kCodecs[] = {
      {"V_VP9", kVp9},    {"V_AV1", kAv1},   {"V_MPEG4/ISO/AVC", kH264}, {"V_MPEGH/ISO/HEVC", kHevc},
      {"V_VP8", kVp8},    {"A_OPUS", kOpus}, {"A_VORBIS", kVorbis},      {"A_AAC", kAac},
      {"A_MPEG/L3", kMp3}};
  for (const auto& [id, codec] : kCodecs) {
    if (id == codecId) return codec;
  }
  return kUnknown;
}

bool ParseTrackEntry(Bytes entry, std::uint64_t offset, std::uint32_t maxCodecPrivateBytes, MatroskaTrack& track,
                     Error* error) {
  return EntryParser{offset, maxCodecPrivateBytes, track, error}.parseTrackEntry(entry);
}

}  // namespace zadaradud::media
