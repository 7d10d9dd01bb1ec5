#include "Media/IsoBmff/IsoBmffReader.h"

#include <utility>

#include "Media/IsoBmff/IsoBmffParser.h"

namespace zadaradud::media {

bool LooksLikeIsoBmff(const ByteSource& source) {
  std::uint8_t header[8];
  if (!ReadExact(source, 0, header, sizeof header)) return false;
  ByteReader reader(header);
  const std::uint32_t size = reader.u32();
  return (size < 2 || size >= sizeof header) && MayBeginAFile(reader.u32());
}

std::unique_ptr<IsoBmffReader> IsoBmffReader::Open(std::shared_ptr<ByteSource> source, Error* error,
                                                   const IsoBmffLimits& limits) {
  if (!source) {
    Fail(error, ErrorKind::kReadFailed, "no byte source", 0);
    return nullptr;
  }
  std::unique_ptr<IsoBmffReader> reader(new IsoBmffReader);
  reader->source = std::move(source);
  reader->limits = limits;
  IsoBmffParser parser(*reader, error);
  if (!parser.scanTopLevel() || !parser.parseMoov() || !parser.selectAndBuild()) return nullptr;
  return reader;
}

bool IsoBmffReader::readSample(std::size_t index, std::vector<std::uint8_t>* out, Error* error) const {
  if (index >= samples.size()) return Fail(error, ErrorKind::kCorrupt, "no such sample", 0);
  return ReadVector(*source, samples[index].offset, samples[index].size, limits.maxSampleBytes, out, error);
}

}  // namespace zadaradud::media
