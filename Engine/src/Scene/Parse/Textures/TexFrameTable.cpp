#include "Scene/Parse/Textures/TexFrameTable.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "Scene/Parse/Textures/TexContainer.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

constexpr std::uint64_t kFrameBytes = 32;

SpriteFrame FrameOf(std::int32_t picture, float time, const std::array<float, 6>& texels, PictureSize size) {
  const auto [x, y, uX, uY, vX, vY] = texels;
  const auto width = static_cast<float>(size.width), height = static_cast<float>(size.height);
  SpriteFrame frame;
  frame.imageIndex = picture;
  frame.frameTime = time;
  frame.x = x / width;
  frame.y = y / height;
  frame.uLength = std::hypot(uX, uY);
  frame.vLength = std::hypot(vX, vY);
  frame.aspect = frame.uLength > 0 ? frame.vLength / frame.uLength : 1;
  frame.uAxisX = uX / width;
  frame.uAxisY = uY / height;
  frame.vAxisX = vX / width;
  frame.vAxisY = vY / height;
  return frame;
}

}  // namespace

void ReadFrameTable(TexStream& file, std::span<const PictureSize> pictures, SpriteAnimation& sprite) {
  std::array<char, 9> stamp{};
  file.Read(stamp.data(), stamp.size());
  const std::int32_t version = StampVersion(stamp, "TEXS");
  if (version < 1) return;
  if (version > 3) ZLOG_INFO("texture: TEXS%04d is newer than any known, read as TEXS0003", version);

  const std::int32_t count = file.Word();
  if (version >= 3 && !file.Skip(8)) return;
  if (count < 1) return;
  for (auto left = std::min<std::uint64_t>(count, file.left() / kFrameBytes); left > 0; --left) {
    const auto words = file.Words<8>();
    std::array<float, 6> texels;
    for (std::size_t i = 0; i < texels.size(); ++i)
      texels[i] = version == 1 ? static_cast<float>(words[i + 2]) : std::bit_cast<float>(words[i + 2]);

    const std::int32_t picture = words[0];
    if (picture < 0 || picture >= std::ssize(pictures)) continue;
    const PictureSize size = pictures[picture];
    if (size.width <= 0 || size.height <= 0) continue;
    const float time = std::bit_cast<float>(words[1]);
    sprite.frames.push_back(FrameOf(picture, time, texels, size));
    if (std::isfinite(time) && time > 0) sprite.totalDuration += time;
  }
}

}  // namespace zadaradud
