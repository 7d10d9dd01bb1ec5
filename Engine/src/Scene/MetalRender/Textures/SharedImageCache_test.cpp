#include "Scene/MetalRender/Textures/SharedImageCache.h"

#include <gmock/gmock.h>

#include <cstring>
#include <numeric>
#include <thread>

namespace zadaradud::metal {
namespace {

using ::testing::Each;
using ::testing::ElementsAre;

ImageData Level(std::int32_t width, std::int32_t height, std::vector<std::uint8_t> bytes, std::int32_t depth = 1) {
  ImageData level;
  level.width = width;
  level.height = height;
  level.depth = depth;
  level.byteSize = std::int64_t(bytes.size());
  level.pixels.reset(new std::uint8_t[bytes.size()]);
  std::memcpy(level.pixels.get(), bytes.data(), bytes.size());
  return level;
}

std::vector<std::uint8_t> Count(std::size_t bytes, std::uint8_t from = 0) {
  std::vector<std::uint8_t> counted(bytes);
  std::iota(counted.begin(), counted.end(), from);
  return counted;
}

template <class... Levels>
Image::Slot Picture(std::int32_t width, std::int32_t height, std::int32_t depth, Levels... levels) {
  Image::Slot slot;
  slot.width = width;
  slot.height = height;
  slot.depth = depth;
  (slot.levels.push_back(std::move(levels)), ...);
  return slot;
}

class ImageTextureTest : public ::testing::Test {
 protected:
  std::vector<std::uint8_t> read(const gpu::Texture& texture, gpu::Region region, std::uint32_t level,
                                 std::size_t rowBytes, std::size_t rows) {
    std::vector<std::uint8_t> bytes(rowBytes * rows * region.depth);
    EXPECT_TRUE(texture.read(region, level, bytes.data(), rowBytes, rowBytes * rows));
    return bytes;
  }

  gpu::Ref<gpu::Device> device = gpu::systemDevice();
  ImagePixelFormat rgba = PixelFormatOf(TextureFormat::Rgba8, *device);
};

TEST(ImageTextureLevels, AreNoMoreThanTheSizeAllows) {
  EXPECT_EQ(ImageTextureLevels(20, 8, 3), 4u);
  EXPECT_EQ(ImageTextureLevels(2, 8, 8), 2u);
  EXPECT_EQ(ImageTextureLevels(3, 1, 1), 1u);
}

TEST_F(ImageTextureTest, HoldsAllLevelsOfAPicture) {
  const Image::Slot picture = Picture(4, 2, 1, Level(4, 2, Count(32)), Level(2, 1, Count(8, 100)));
  const auto texture = MakeImageTexture(*device, rgba, picture);
  ASSERT_TRUE(texture);
  EXPECT_EQ(texture->desc().levels, 2u);
  EXPECT_EQ(read(*texture, {.width = 4, .height = 2}, 0, 16, 2), Count(32));
  EXPECT_EQ(read(*texture, {.width = 2, .height = 1}, 1, 8, 1), Count(8, 100));
}

TEST_F(ImageTextureTest, MakesAVolumeOfSlices) {
  const auto texture = MakeImageTexture(*device, rgba, Picture(2, 2, 3, Level(2, 2, Count(48), 3)));
  ASSERT_TRUE(texture);
  EXPECT_EQ(texture->desc().type, gpu::TexType::D3);
  EXPECT_EQ(read(*texture, {.width = 2, .height = 2, .depth = 3}, 0, 8, 2), Count(48));
}

TEST_F(ImageTextureTest, RefusesWhatCannotBeAPicture) {
  EXPECT_FALSE(MakeImageTexture(*device, rgba, Picture(0, 2, 1, Level(4, 2, Count(32)))));
  EXPECT_FALSE(MakeImageTexture(*device, rgba, Picture(4, 2, 1)));
  EXPECT_FALSE(MakeImageTexture(*device, rgba, Picture(4, 2, 1, Level(4, 2, Count(31))))) << "a byte is missing";
  EXPECT_FALSE(MakeImageTexture(*device, rgba, Picture(2, 2, 3, Level(2, 2, Count(47), 3))));
  const ImagePixelFormat blocks{gpu::Format::BC1, 0, 8};
  EXPECT_FALSE(MakeImageTexture(*device, blocks, Picture(4, 4, 2, Level(4, 4, Count(16), 2))));
}

TEST_F(ImageTextureTest, CutsBlocksOnlyWhereTheTextureEnds) {
  const ImagePixelFormat blocks = PixelFormatOf(TextureFormat::Dxt1, *device);
  if (!blocks) GTEST_SKIP() << "the device has no compressed textures";
  const auto texture = MakeImageTexture(*device, blocks, Picture(8, 8, 1, Level(8, 8, Count(32))));
  ASSERT_TRUE(texture);
  EXPECT_TRUE(UploadImageLevels(*texture, blocks, Picture(8, 8, 1, Level(6, 8, Count(32, 50)))));
  EXPECT_EQ(read(*texture, {.width = 8, .height = 8}, 0, 16, 2), Count(32)) << "half a block was left out";
  EXPECT_TRUE(UploadImageLevels(*texture, blocks, Picture(8, 8, 1, Level(4, 8, Count(16, 50)))));
  EXPECT_EQ(read(*texture, {.width = 4, .height = 8}, 0, 8, 2), Count(16, 50));
}

class SharedImageCacheTest : public ImageTextureTest {
 protected:
  gpu::Ref<gpu::Texture> import(const Image::Slot& picture, const char* name = "sky") {
    return cache.import({device, name, 0, rgba, &picture});
  }
  SharedImageCache cache;
};

TEST_F(SharedImageCacheTest, EqualPicturesAreOneTextureWhileItIsInUse) {
  const Image::Slot sky = Picture(4, 2, 1, Level(4, 2, Count(32)), Level(2, 1, Count(8)));
  const Image::Slot again = Picture(4, 2, 1, Level(4, 2, Count(32)), Level(2, 1, Count(8)));
  auto texture = import(sky);
  ASSERT_TRUE(texture);
  EXPECT_EQ(import(again), texture);
  EXPECT_NE(import(sky, "sea"), texture);

  const std::weak_ptr<gpu::Texture> old = texture;
  texture = nullptr;
  EXPECT_TRUE(old.expired()) << "the cache keeps nothing alive";
  EXPECT_TRUE(import(sky));
}

TEST_F(SharedImageCacheTest, AChangedPictureOfTheSameNameIsAnotherTexture) {
  const auto day = import(Picture(4, 2, 1, Level(4, 2, Count(32)), Level(2, 1, Count(8))));
  const auto night = import(Picture(4, 2, 1, Level(4, 2, Count(32)), Level(2, 1, Count(8, 1))));
  EXPECT_NE(day, night);
  EXPECT_EQ(read(*day, {.width = 2, .height = 1}, 1, 8, 1), Count(8)) << "who showed the old one still does";
  EXPECT_EQ(import(Picture(4, 2, 1, Level(4, 2, Count(32)), Level(2, 1, Count(8, 1)))), night);
}

TEST_F(SharedImageCacheTest, ManyThreadsGetOneTexture) {
  const Image::Slot sky = Picture(4, 2, 1, Level(4, 2, Count(32)));
  std::vector<gpu::Ref<gpu::Texture>> textures(8);
  {
    std::vector<std::jthread> renderers;
    for (auto& texture : textures) renderers.emplace_back([&] { texture = import(sky); });
  }
  ASSERT_TRUE(textures[0]);
  EXPECT_THAT(textures, Each(textures[0]));
}

}  // namespace
}  // namespace zadaradud::metal
