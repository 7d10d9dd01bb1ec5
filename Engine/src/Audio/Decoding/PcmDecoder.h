#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace zadaradud::sound {

struct PcmFormat {
  std::uint32_t channels = 0;
  std::uint32_t sampleRate = 0;

  friend bool operator==(const PcmFormat&, const PcmFormat&) = default;
};

// A sound as interleaved floats, in one format from its start to its end. One owner, one thread at a time.
class PcmDecoder {
 public:
  virtual ~PcmDecoder() = default;
  virtual PcmFormat format() const = 0;
  virtual std::size_t read(float* out, std::size_t frames) = 0;  // 0: the end, or a failure
  virtual bool rewind() = 0;
  virtual bool failed() const = 0;
  virtual std::string failure() const = 0;  // one line; empty for none
};

}  // namespace zadaradud::sound
