#include "Media/Matroska/MatroskaReader.h"

#include <utility>

#include "Media/Matroska/MatroskaParser.h"

namespace zadaradud::media {

bool LooksLikeMatroska(const ByteSource& source) {
  std::uint8_t magic[4];
  return ReadExact(source, 0, magic, sizeof magic) && BigEndian(magic) == ebml::kHeader;
}

std::unique_ptr<MatroskaReader> MatroskaReader::Open(std::shared_ptr<ByteSource> source, Error* error,
                                                     const MatroskaOptions& options) {
  if (!source) {
    Fail(error, ErrorKind::kReadFailed, "no byte source", 0);
    return nullptr;
  }
  std::unique_ptr<MatroskaReader> reader(new MatroskaReader);
  reader->source = std::move(source);
  reader->options = options;
  MatroskaParser parser(*reader, error);
  if (!parser.parseEbmlHeader() || !parser.parseSegment() || !parser.finish()) return nullptr;
  return reader;
}

bool MatroskaReader::readSample(std::size_t index, std::vector<std::uint8_t>* out, Error* error) const {
  if (index >= samples.size()) return Fail(error, ErrorKind::kCorrupt, "no such sample", 0);
  return readPacket(videoTrack, index, out, error);
}

bool MatroskaReader::readPacket(std::size_t track, std::size_t index, std::vector<std::uint8_t>* out,
                                Error* error) const {
  if (track >= packets.size() || index >= packets[track].size()) {
    return Fail(error, ErrorKind::kCorrupt, "no such packet", 0);
  }
  const MatroskaPacket& packet = packets[track][index];
  std::vector<std::uint8_t> frame;
  if (!ReadVector(*source, packet.offset, packet.size, options.maxSampleBytes, &frame, error)) return false;
  const auto& prefix = tracks[track].stripPrefix;
  frame.insert(frame.begin(), prefix.begin(), prefix.end());
  *out = std::move(frame);
  return true;
}

}  // namespace zadaradud::media
