#include "Scene/Parse/Textures/RuntimeImageSource.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <string>
#include <thread>
#include <vector>

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

std::shared_ptr<Image> MakePicture(std::int32_t side, std::uint8_t fill = 9) {
  const auto image = std::make_shared<Image>();
  image->header.textureWidth = image->header.textureHeight = side;
  ImageData level;
  level.byteSize = std::int64_t{side} * side * 4;
  level.pixels.reset(new std::uint8_t[level.byteSize]);
  std::fill_n(level.pixels.get(), level.byteSize, fill);
  image->slots.emplace_back().levels.push_back(std::move(level));
  return image;
}

// The files of a wallpaper.
class Files final : public IImageParser {
 public:
  std::shared_ptr<Image> Parse(std::string_view name) override {
    read.emplace_back(name);
    const auto found = pictures.find(name);
    return found == pictures.end() ? nullptr : found->second;
  }
  ImageHeader ParseHeader(std::string_view name) override {
    const auto found = headers.find(name);
    return found == headers.end() ? ImageHeader() : found->second;
  }

  void Add(const std::string& name, std::shared_ptr<Image> picture) {
    headers[name] = picture->header;
    pictures[name] = std::move(picture);
  }

  std::map<std::string, std::shared_ptr<Image>, std::less<>> pictures;
  std::map<std::string, ImageHeader, std::less<>> headers;
  std::vector<std::string> read;
};

class RuntimeImageSourceTest : public ::testing::Test {
 protected:
  void Publish(const std::string& name, const std::string& pixels, std::uint32_t width = 1,
               TextureFormat format = TextureFormat::Rgba8) {
    source_.SetImage(name, width, 1, format, pixels.data(), pixels.size());
  }

  Files* const files_ = new Files;
  RuntimeImageSource source_{std::unique_ptr<IImageParser>(files_)};
};

TEST_F(RuntimeImageSourceTest, PublishesCopiesWithNewRevisions) {
  Publish("atlas", "abcd");
  const auto first = source_.Parse("atlas");
  const auto generation = source_.nameGeneration();
  const auto revision = source_.PublishedRevision("atlas");
  Publish("atlas", "efgh");
  EXPECT_NE(source_.PublishedRevision("atlas"), revision);
  EXPECT_EQ(source_.nameGeneration(), generation);
  EXPECT_EQ(first->slots[0].levels[0].pixels[0], 'a');
  EXPECT_EQ(source_.Parse("atlas")->slots[0].levels[0].pixels[0], 'e');
  EXPECT_EQ(source_.Parse("atlas")->name, "atlas#4");

  const auto matches = [&](const char* pixels, std::uint32_t width, TextureFormat format) {
    return source_.MatchesImage("atlas", width, 1, format, pixels, 4);
  };
  EXPECT_TRUE(matches("efgh", 1, TextureFormat::Rgba8));
  EXPECT_FALSE(matches("efgX", 1, TextureFormat::Rgba8));
  EXPECT_FALSE(matches("efgh", 4, TextureFormat::R8));
  EXPECT_FALSE(matches(nullptr, 1, TextureFormat::Rgba8));
}

TEST_F(RuntimeImageSourceTest, RefusesReservedNamesAndSizesThatDisagree) {
  const auto generation = source_.nameGeneration();
  Publish("", "abcd");
  Publish("$mine", "abcd");
  Publish("none", "", 0);
  Publish("short", "abc");
  Publish("long", "abcd", 1, TextureFormat::R8);
  Publish("other", "ab", 1, TextureFormat::Rg8);
  source_.SetImage("null", 1, 1, TextureFormat::Rgba8, nullptr, 4);
  source_.SetImage("huge", 0x80000000, 1, TextureFormat::R8, "", 0x80000000);
  EXPECT_EQ(source_.nameGeneration(), generation);
  Publish("r8", "abcd", 4, TextureFormat::R8);
  EXPECT_EQ(source_.ParseHeader("r8").formatCode, 9);
}

TEST_F(RuntimeImageSourceTest, StaticImagesStayAndFilesComeLast) {
  const auto morph = MakePicture(2), file = MakePicture(3);
  files_->Add("file", file);
  files_->Add("morph", file);
  EXPECT_TRUE(source_.SetStaticImage("morph", morph));
  EXPECT_FALSE(source_.SetStaticImage("morph", file));
  EXPECT_FALSE(source_.SetStaticImage("empty", std::make_shared<Image>()));
  EXPECT_FALSE(source_.SetStaticImage("$mediaThumbnail", file));
  Publish("morph", "abcd");
  EXPECT_EQ(source_.Parse("morph"), morph);
  EXPECT_EQ(source_.Parse("file"), file);
  EXPECT_EQ(source_.PublishedRevision("file"), std::nullopt);
  EXPECT_EQ(source_.Parse("$unboundTexture"), RuntimeImageSource(nullptr).Parse("$unboundTexture"));
  EXPECT_EQ(RuntimeImageSource(nullptr).Parse("file"), nullptr);
}

TEST_F(RuntimeImageSourceTest, CoverSlotsShowThePictureWhileThereIsNoArtwork) {
  const auto cover = MakePicture(2);
  files_->Add("cover", cover);
  const std::string key = source_.BindCoverSlot(kMediaThumbnail, "cover");
  EXPECT_EQ(key, "$mediaThumbnail|cover");
  EXPECT_EQ(source_.BindCoverSlot(kMediaThumbnail, "cover"), key);
  EXPECT_EQ(source_.Parse(key), cover);
  EXPECT_EQ(source_.Parse(key), cover);
  EXPECT_THAT(files_->read, ElementsAre("cover"));
  EXPECT_EQ(source_.ParseHeader(key).textureWidth, 2);

  const auto revision = source_.PublishedRevision(key);
  source_.SetRgbaImage(kMediaThumbnail, 1, 1, "song", 4);
  EXPECT_NE(source_.PublishedRevision(key), revision);
  EXPECT_EQ(source_.Parse(key), source_.Parse(kMediaThumbnail));
  EXPECT_EQ(source_.ParseHeader(key).textureWidth, 2);
  source_.SetRgbaImage(kMediaThumbnail, 1, 1, "next", 4);
  EXPECT_EQ(source_.Parse(kMediaPreviousThumbnail)->slots[0].levels[0].pixels[0], 's');
  source_.SetRgbaImage(kMediaThumbnail, 1, 1, "\0\0\0\0", 4);
  EXPECT_EQ(source_.Parse(key), cover);
  EXPECT_EQ(source_.Parse(kMediaPreviousThumbnail), source_.Parse(kMediaThumbnail));
}

TEST_F(RuntimeImageSourceTest, CoverPicturesThatFailAreTriedOnce) {
  files_->headers["broken"].textureWidth = files_->headers["broken"].textureHeight = 4;
  const std::string key = source_.BindCoverSlot(kMediaPreviousThumbnail, "broken");
  const auto placeholder = source_.Parse(kMediaPreviousThumbnail);
  EXPECT_EQ(source_.Parse(key), placeholder);
  EXPECT_EQ(source_.Parse(key), placeholder);
  EXPECT_THAT(files_->read, ElementsAre("broken"));

  files_->headers["clip"] = files_->headers["broken"];
  files_->headers["clip"].isClip = true;
  for (const char* unusable : {"clip", "gone", ""})
    EXPECT_EQ(source_.BindCoverSlot(kMediaThumbnail, unusable), kMediaThumbnail);
  EXPECT_EQ(source_.BindCoverSlot("other", "broken"), "other");
}

TEST_F(RuntimeImageSourceTest, IsReadWhileOthersPublish) {
  constexpr std::uint32_t kTexels = 256;
  std::jthread publisher([&] {
    for (int i = 0; i < 2000; ++i) Publish("atlas", std::string(kTexels * 4, static_cast<char>(i)), kTexels);
  });
  files_->Add("cover", MakePicture(2));
  std::uint64_t last = 0;
  for (int i = 0; i < 2000; ++i) {
    const std::uint64_t revision = source_.PublishedRevision("atlas").value_or(0);
    ASSERT_GE(revision, last);
    last = revision;
    source_.Parse(source_.BindCoverSlot(kMediaThumbnail, "cover"));
    const auto image = source_.Parse("atlas");
    if (!image) continue;
    const std::uint8_t* pixels = image->slots[0].levels[0].pixels.get();
    ASSERT_EQ(pixels[0], pixels[kTexels * 4 - 1]);
  }
}

}  // namespace
}  // namespace zadaradud
