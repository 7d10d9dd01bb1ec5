// A window onto another stream: one file of a package.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "Fs/IBinaryStream.h"

namespace zadaradud::fs {

class LimitedBinaryStream final : public IBinaryStream {
 public:
  // The bytes [begin, end) of `inner`, which nobody else may move.
  LimitedBinaryStream(std::shared_ptr<IBinaryStream> inner, std::int64_t begin, std::int64_t end)
      : begin_(begin), end_(end), inner_(std::move(inner)) {}

  std::size_t Read(void* buffer, std::size_t count) override;
  char* Gets(char* buffer, std::size_t size) override;
  std::int64_t Tell() const override { return position_; }
  std::int64_t Size() const override { return end_ - begin_; }
  bool SeekSet(std::int64_t offset) override;
  bool SeekCur(std::int64_t offset) override;
  bool SeekEnd(std::int64_t offset) override;

 protected:
  bool Write_impl(const void*, std::size_t) override { return false; }

 private:
  static constexpr std::int64_t kUnknown = -1;
  bool MoveInner();

  std::int64_t position_ = 0;
  std::int64_t inner_position_ = kUnknown;
  const std::int64_t begin_, end_;
  const std::shared_ptr<IBinaryStream> inner_;
};

}  // namespace zadaradud::fs
