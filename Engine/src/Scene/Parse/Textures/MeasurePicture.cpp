#include "Scene/Parse/Textures/MeasurePicture.h"

#include <stb_image.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <utility>

#include "Scene/Parse/Textures/JpegOrientation.h"
#include "Scene/Parse/Textures/JpegTables.h"
#include "Scene/Parse/Textures/LevelBytes.h"

namespace zadaradud {
namespace {

// A bitmap that begins with its top row has a negative height.
PictureSize SizeOf(int width, int height) {
  if (width < 1 || height == 0 || height == INT_MIN) return {};
  return {width, std::abs(height)};
}

PictureSize MeasureBeginning(fs::IBinaryStream& stream, std::int64_t most) {
  const auto count = static_cast<std::size_t>(std::min(stream.Size(), most));
  const ImageData::Pixels bytes = AllocateBytes(count);
  if (!bytes || !stream.SeekSet(0)) return {};
  return MeasurePicture({bytes.get(), stream.Read(bytes.get(), count)});
}

// From memory, where its tables can be looked at first. Few files have more notes than this before their size.
PictureSize MeasureJpeg(fs::IBinaryStream& stream) {
  constexpr std::int64_t kFirstSegments = 1 << 20;
  const PictureSize size = MeasureBeginning(stream, kFirstSegments);
  return size.width != 0 || stream.Size() <= kFirstSegments ? size : MeasureBeginning(stream, INT_MAX);
}

constexpr stbi_io_callbacks kReadStream = {
    [](void* user, char* data, int size) {
      return static_cast<int>(static_cast<fs::IBinaryStream*>(user)->Read(data, static_cast<std::size_t>(size)));
    },
    [](void* user, int count) {
      auto& file = *static_cast<fs::IBinaryStream*>(user);
      if (!file.SeekCur(count)) file.SeekEnd(0);
    },
    [](void* user) -> int {
      const auto& file = *static_cast<fs::IBinaryStream*>(user);
      return file.Tell() >= file.Size();
    }};

}  // namespace

PictureSize MeasurePicture(std::span<const std::uint8_t> bytes) {
  int width = 0, height = 0, channels = 0;
  if (bytes.size() > INT_MAX || !JpegTablesFit(bytes) ||
      !stbi_info_from_memory(bytes.data(), static_cast<int>(bytes.size()), &width, &height, &channels))
    return {};
  if (SwapsSides(JpegOrientation(bytes))) std::swap(width, height);
  return SizeOf(width, height);
}

PictureSize MeasurePicture(fs::IBinaryStream& stream) {
  std::array<std::uint8_t, 2> start{};
  if (!stream.SeekSet(0) || stream.Read(start.data(), start.size()) != start.size()) return {};
  if (MayBeJpeg(start)) return MeasureJpeg(stream);
  int width = 0, height = 0, channels = 0;
  if (!stream.SeekSet(0) || !stbi_info_from_callbacks(&kReadStream, &stream, &width, &height, &channels)) return {};
  return SizeOf(width, height);
}

}  // namespace zadaradud
