#include "Scene/Parse/Textures/PictureEdge.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>

namespace zadaradud {
namespace {

// Where a block has a number for each of its sixteen texels, which chooses among the colours or opacities at its head.
struct Choices {
  int half;      // of the block, with eight bytes each
  int firstBit;  // the lowest
  int bits;      // of each
};

std::span<const Choices> ChoicesIn(TextureFormat format) {
  static constexpr std::array kDxt1{Choices{0, 32, 2}};
  static constexpr std::array kDxt3{Choices{0, 0, 4}, Choices{1, 32, 2}};
  static constexpr std::array kDxt5{Choices{0, 16, 3}, Choices{1, 32, 2}};
  switch (format) {
    case TextureFormat::Dxt1:
      return kDxt1;
    case TextureFormat::Dxt3:
      return kDxt3;
    case TextureFormat::Dxt5:
      return kDxt5;
    default:
      return {};
  }
}

// Texels lie alone or in blocks of four by four.
class Level {
 public:
  Level(ImageData& data, TextureFormat format, std::size_t cellBytes)
      : data_(data),
        choices_(ChoicesIn(format)),
        side_(choices_.empty() ? 1 : 4),
        columns_((data.width + side_ - 1) / side_),
        rows_((data.height + side_ - 1) / side_),
        cellBytes_(cellBytes) {}

  std::int64_t byteSize() const { return std::int64_t{columns_} * rows_ * std::int64_t(cellBytes_); }

  void continueRight(std::int32_t width) {
    const std::int32_t last = (width - 1) / side_;
    for (std::int32_t row = 0; row < rows_; ++row)
      for (std::int32_t column = std::min(last + beyond(), columns_ - 1); column >= last; --column)
        continueCell(cell(column, row), cell(last, row), {(column - last) * side_, 0},
                     {(width - 1) % side_, side_ - 1});
  }

  void continueDown(std::int32_t height) {
    const std::int32_t last = (height - 1) / side_;
    for (std::int32_t row = std::min(last + beyond(), rows_ - 1); row >= last; --row)
      for (std::int32_t column = 0; column < columns_; ++column)
        continueCell(cell(column, row), cell(column, last), {0, (row - last) * side_},
                     {side_ - 1, (height - 1) % side_});
  }

 private:
  struct Texel {
    std::int32_t x, y;
  };

  std::int32_t beyond() const { return side_ == 1 ? 2 : 1; }
  std::uint8_t* cell(std::int32_t column, std::int32_t row) {
    return data_.pixels.get() + (std::size_t(row) * columns_ + column) * cellBytes_;
  }

  // Each texel becomes the nearest one of the other cell's that is not past the last. Both may be the same cell.
  void continueCell(std::uint8_t* to, const std::uint8_t* from, Texel distance, Texel last) const {
    std::array<std::uint64_t, 2> old{}, now{};
    if (choices_.empty()) {
      std::memmove(to, from, cellBytes_);
      return;
    }
    std::memcpy(old.data(), from, cellBytes_);
    now = old;
    for (const auto& [half, firstBit, bits] : choices_) {
      const std::uint64_t all = (std::uint64_t{1} << bits) - 1;
      for (std::int32_t texel = 0; texel < 16; ++texel) {
        const std::int32_t x = std::min(texel % 4 + distance.x, last.x), y = std::min(texel / 4 + distance.y, last.y);
        const std::uint64_t choice = old[half] >> (firstBit + (4 * y + x) * bits) & all;
        const int place = firstBit + texel * bits;
        now[half] = (now[half] & ~(all << place)) | choice << place;
      }
    }
    std::memcpy(to, now.data(), cellBytes_);
  }

  ImageData& data_;
  std::span<const Choices> choices_;
  std::int32_t side_, columns_, rows_;
  std::size_t cellBytes_;
};

}  // namespace

void ContinuePicture(ImageData& data, const WeTextureFormat& format, std::int32_t width, std::int32_t height) {
  const bool isBlocks = format.bytesPerTexel == 0;
  if (isBlocks && ChoicesIn(format.storage).empty()) return;
  const std::size_t cellBytes = isBlocks ? WeStoredBytes(format, 4, 4, 1) : std::size_t(format.bytesPerTexel);
  Level level(data, format.storage, cellBytes);
  if (width < 1 || height < 1 || data.depth > 1 || data.byteSize < level.byteSize()) return;
  if (width < data.width) level.continueRight(width);
  if (height < data.height) level.continueDown(height);
}

}  // namespace zadaradud
