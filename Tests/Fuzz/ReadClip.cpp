// Sends damaged clips through both container readers and the readers of codec headers, which must refuse what they
// can't read without crashing, hanging or filling the memory. Not part of ./check. For ten minutes on two cores:
//
//   Tests/Fuzz/run ReadClip -max_total_time=600 -fork=2
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "Media/Codecs/Av1SequenceColour.h"
#include "Media/Codecs/CodecConfig.h"
#include "Media/Codecs/NalUnits.h"
#include "Media/Codecs/ParameterSets.h"
#include "Media/IsoBmff/IsoBmffReader.h"
#include "Media/Matroska/MatroskaReader.h"

namespace {

using namespace zadaradud::media;

// What a reader lists lies in the file.
template <class Reader>
void ReadAll(const Reader& reader) {
  const VideoStreamInfo& info = reader.info;
  ClassifyDisplayMatrix(info.displayMatrix);
  ChromaSubsamplingOf(info, nullptr);
  ReorderDepth(reader.samples);
  reader.keyframes.findAtOrBefore(reader.samples, info.duration / 2);
  for (const Bytes set : ParameterSetsOf(info.configType, info.config)) {
    AvcSequenceStatesFullRange(set);
    HevcSequenceStatesFullRange(set);
  }
  std::vector<std::uint8_t> bytes;
  for (std::size_t index = 0; index < reader.samples.size(); ++index) {
    if (!reader.readSample(index, &bytes, nullptr)) std::abort();
    Av1SequenceColour colour;
    ReadAv1SequenceColour(bytes, &colour);
    IsDisposableSample(info, bytes);
    NalUnitsOf(bytes, NalLengthSizeOf(info.configType, info.config));
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const auto source = MakeMemoryByteSource(nullptr, data, size);
  // A few bytes may ask for millions of samples, which takes time and shows nothing new.
  if (const auto reader = IsoBmffReader::Open(source, nullptr, {.maxSamples = 1000})) ReadAll(*reader);
  if (const auto reader = MatroskaReader::Open(source, nullptr)) ReadAll(*reader);
  return 0;
}
