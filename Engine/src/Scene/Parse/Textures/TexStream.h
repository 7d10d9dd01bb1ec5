// The bytes of a .tex file, read in order, with a count of those that are left.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>

#include "Fs/IBinaryStream.h"

namespace zadaradud {

class TexStream {
 public:
  explicit TexStream(std::shared_ptr<fs::IBinaryStream> stream)
      : stream_(std::move(stream)), size_(stream_->Size()), position_(stream_->Tell()) {}

  std::uint64_t left() const { return position_ < 0 || position_ > size_ ? 0 : size_ - position_; }
  std::uint64_t position() const { return position_; }
  const std::shared_ptr<fs::IBinaryStream>& stream() const { return stream_; }

  bool Read(void* out, std::size_t count) {
    if (count > left()) return false;
    const std::size_t read = stream_->Read(out, count);
    position_ += static_cast<std::int64_t>(read);
    return read == count;
  }

  // Little-endian, as files and supported machines have them. Zeros when they aren't all there.
  template <std::size_t count>
  std::array<std::int32_t, count> Words() {
    static_assert(std::endian::native == std::endian::little);
    std::array<std::int32_t, count> words{};
    if (!Read(words.data(), sizeof words)) words = {};
    return words;
  }
  std::int32_t Word() { return Words<1>()[0]; }

  bool Skip(std::uint64_t count) { return count <= left() && MoveTo(position_ + count); }
  bool MoveTo(std::uint64_t position) {
    if (!stream_->SeekSet(static_cast<std::int64_t>(position))) return false;
    position_ = static_cast<std::int64_t>(position);
    return true;
  }

 private:
  const std::shared_ptr<fs::IBinaryStream> stream_;
  const std::int64_t size_;
  std::int64_t position_;
};

}  // namespace zadaradud
