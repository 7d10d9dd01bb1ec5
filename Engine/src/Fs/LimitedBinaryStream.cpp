#include "Fs/LimitedBinaryStream.h"

#include <algorithm>
#include <cstring>

namespace zadaradud::fs {

// Readers take textures and models in steps of a few bytes, and a seek would throw away what is buffered.
bool LimitedBinaryStream::MoveInner() {
  const std::int64_t wanted = begin_ + position_;
  if (inner_position_ != wanted) inner_position_ = inner_->SeekSet(wanted) ? wanted : kUnknown;
  return inner_position_ == wanted;
}

std::size_t LimitedBinaryStream::Read(void* buffer, std::size_t count) {
  count = std::min<std::uint64_t>(count, Size() - position_);
  if (count == 0 || !MoveInner()) return 0;
  const std::size_t read = inner_->Read(buffer, count);
  position_ += read;
  inner_position_ = read == count ? begin_ + position_ : kUnknown;
  return read;
}

char* LimitedBinaryStream::Gets(char* buffer, std::size_t size) {
  // A line reader stores one character less than the size that it is given.
  size = std::min<std::uint64_t>(size, Size() - position_ + 1);
  if (size == 0 || position_ == Size() || !MoveInner()) return nullptr;
  char* const line = inner_->Gets(buffer, size);
  // A line with a NUL byte is longer than its text.
  inner_position_ = kUnknown;
  if (line) position_ += std::strlen(line);
  return line;
}

bool LimitedBinaryStream::SeekSet(std::int64_t offset) {
  if (offset < 0 || offset > Size()) return false;
  position_ = offset;
  return true;
}

bool LimitedBinaryStream::SeekCur(std::int64_t offset) {
  std::int64_t target;
  return !__builtin_add_overflow(position_, offset, &target) && SeekSet(target);
}

bool LimitedBinaryStream::SeekEnd(std::int64_t offset) {
  std::int64_t target;
  return !__builtin_add_overflow(Size(), offset, &target) && SeekSet(target);
}

}  // namespace zadaradud::fs
