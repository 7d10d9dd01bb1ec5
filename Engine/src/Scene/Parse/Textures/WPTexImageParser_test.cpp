#include "Scene/Parse/Textures/WPTexImageParser.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <lz4.h>

#include <bit>
#include <limits>

#include "Scene/Parse/Textures/TestTextures.h"
#include "Scene/Parse/Textures/TexPictures.h"
#include "Scene/Parse/wpscene/TestAssets.h"

namespace zadaradud {
namespace {

using testing::BytesOf;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using testing::OutputOf;
using testing::Stamp;
using testing::TexFile;
using testing::Words;

class TexTest : public ::testing::Test {
 protected:
  std::shared_ptr<Image> Read(const std::string& file) {
    assets_.Write("materials/t.tex", file);
    return parser_.Parse("t");
  }
  std::shared_ptr<Image> Read(const TexFile& file) { return Read(file.Bytes()); }
  // The first level's bytes; "(none)" for a texture that is refused.
  std::string FirstLevel(const TexFile& file) {
    const auto image = Read(file);
    return image ? BytesOf(image->slots[0].levels[0]) : "(none)";
  }

  testing::LogCapture log_;
  testing::TestAssets assets_;
  WPTexImageParser parser_{&assets_.vfs()};
};

std::string Compressed(const std::string& bytes) {
  std::string block(LZ4_compressBound(static_cast<int>(bytes.size())), 0);
  block.resize(
      LZ4_compress_default(bytes.data(), block.data(), static_cast<int>(bytes.size()), static_cast<int>(block.size())));
  return block;
}

TEST_F(TexTest, PicturesSurviveEveryWayOfPacking) {
  const std::string folder = assets_.folder().string(), source = folder + "/source.png";
  OutputOf(
      "convert -size 61x48 gradient:red-blue \\( -size 61x48 radial-gradient:white-gray40 \\) -alpha off "
      "-compose CopyOpacity -composite -depth 8 " +
      source);
  const auto pixels = [](const std::string& file, std::string_view channels) {
    return OutputOf("convert " + file + (channels == "rgb" ? " -alpha off" : "") + " -depth 8 " +
                    std::string(channels) + ":-");
  };
  std::filesystem::create_directories(folder + "/materials");

  struct Case {
    const char* kind;
    TextureFormat format;
    double loss = 0;                // that the codec may cost
    const char* channels = "rgba";  // that it keeps
  };
  for (const Case& each :
       {Case{"raw", TextureFormat::Rgba8}, Case{"lz4", TextureFormat::Rgba8}, Case{"png", TextureFormat::Rgba8},
        Case{"dxt1", TextureFormat::Dxt1, 5, "rgb"}, Case{"dxt5", TextureFormat::Dxt5, 5}}) {
    SCOPED_TRACE(each.kind);
    OutputOf("python3 '" ZORVANE_TESTS "/Fixtures/write_tex.py' " + std::string(each.kind) + " " + source + " " +
             folder + "/materials/" + each.kind + ".tex");
    const auto image = parser_.Parse(each.kind);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->header.format, each.format);
    ASSERT_EQ(image->slots.size(), 1);
    ASSERT_EQ(image->slots[0].levels.size(), 4);
    EXPECT_EQ(image->slots[0].levels[3].width, 7);

    std::string read = BytesOf(image->slots[0].levels[0]);
    if (each.loss > 0) {
      // ImageMagick decodes the blocks behind a header of its own making.
      const std::string dds = folder + "/" + each.kind + ".dds";
      OutputOf("convert " + source + " -define dds:compression=" + each.kind + " -define dds:mipmaps=0 " + dds);
      const std::string whole = testing::ReadFile(dds);
      ASSERT_EQ(whole.size(), 128 + read.size());
      assets_.Write("read.dds", whole.substr(0, 128) + read);
      read = pixels(folder + "/read.dds", each.channels);
    }
    EXPECT_LE(testing::MeanDifference(read, pixels(source, each.channels)), each.loss);

    const ImageHeader header = parser_.ParseHeader(each.kind);
    EXPECT_EQ(header.format, image->header.format);
    EXPECT_EQ(header.formatCode, image->header.formatCode);
    EXPECT_EQ(header.pictureType, image->header.pictureType);
    EXPECT_EQ(header.textureWidth, 61);
  }
  EXPECT_THAT(log_.Take(), IsEmpty());
}

// Two pictures of which the second has its levels compressed, a variant with patches, and two frames.
TexFile SpriteSheet() {
  const std::string four(16, 'a'), sixteen(64, 'b');
  const std::string patch = Words({1, 1, 0, 7, 0, 0, 1, 1, 0, 4}) + "wxyz";
  TexFile file;
  file.body = 4;
  file.flags = 4;
  file.variants = Words({1, 0, 7, 0}) + std::string(R"({"condition":"on"})") + '\0';
  file.pictures = {{{2, 2, four, 0, patch}, {1, 1, "aaaa", 0, patch}}, {{4, 4, Compressed(sixteen), 64, Words({0})}}};
  const auto real = [](float value) { return std::bit_cast<std::int32_t>(value); };
  file.frames = Stamp("TEXS0003") + Words({4, 0, 0});
  for (const auto& [picture, time] :
       {std::pair{0, 0.1f}, {7, 0.5f}, {1, -1.f}, {1, std::numeric_limits<float>::infinity()}})
    file.frames += Words({picture, real(time), real(1), real(0), real(2), real(0), real(0), real(4)});
  return file;
}

TEST_F(TexTest, SpriteSheetsHaveAllPicturesAndTheFramesThatNameOne) {
  const auto image = Read(SpriteSheet());
  ASSERT_TRUE(image);
  ASSERT_EQ(image->slots.size(), 2);
  EXPECT_EQ(BytesOf(image->slots[1].levels[0]), std::string(64, 'b'));
  for (const SpriteAnimation& sprite : {image->header.sprite, parser_.ParseHeader("t").sprite}) {
    ASSERT_EQ(sprite.frames.size(), 3);
    EXPECT_FLOAT_EQ(static_cast<float>(sprite.totalDuration), 0.1f);
    EXPECT_EQ(sprite.frames[0].x, 0.5f);
    EXPECT_EQ(sprite.frames[0].uAxisX, 1);
    EXPECT_EQ(sprite.frames[0].aspect, 2);
    EXPECT_EQ(sprite.frames[1].imageIndex, 1);
  }
}

TEST_F(TexTest, FilesCutShortAnywhereAreRefusedOrLackFrames) {
  parser_.SetVariantCondition([](auto, auto) { return true; });
  const TexFile file = SpriteSheet();
  const std::string whole = file.Bytes();
  const std::size_t pictures = whole.size() - file.frames.size();
  for (std::size_t size = 0; size < whole.size(); ++size) {
    const auto image = Read(whole.substr(0, size));
    EXPECT_EQ(image != nullptr, size >= pictures) << size;
    EXPECT_LT(image ? image->header.sprite.frames.size() : 0, 3) << size;
    parser_.ParseHeader("t");
  }
}

TEST_F(TexTest, DamagedFilesSayWhatIsWrong) {
  TexFile good;
  good.pictures = {{{2, 2, std::string(16, 'a')}}};
  const std::string bytes = good.Bytes();
  const auto with = [&](std::size_t at, const std::string& replacement) {
    return std::string(bytes).replace(at, replacement.size(), replacement);
  };
  constexpr std::size_t kBody = 18 + 28, kLevel = kBody + 9 + 12;
  const auto level = [](std::int32_t width, std::string stored, std::int32_t size) {
    TexFile file;
    file.pictures = {{{width, 1, std::move(stored), size}}};
    return file.Bytes();
  };
  const std::string tooBig = "1 texture: a compressed level claims an impossible size";
  const std::string unread = "1 texture \"t\": a level cannot be read",
                    head = "1 texture \"t\": a level header is not usable";
  struct Case {
    std::string file;
    std::vector<std::string> lines;
  };
  for (const Case& each : std::vector<Case>{
           {with(0, "TEXX"), {"1 texture: the stamps are not TEXV and TEXI"}},
           {bytes.substr(0, 30), {"1 texture: the header is cut short"}},
           {with(18, Words({3})), {"1 texture: unknown pixel format code 3"}},
           {with(kBody, "TEXB0000"), {"1 texture: no TEXB stamp where one belongs"}},
           {with(kBody + 9, Words({0})), {"1 texture \"t\": the picture count is not usable"}},
           {with(kBody + 17, Words({0})), {"1 texture \"t\": the first picture has no levels"}},
           {with(kBody + 17, Words({9999})), {"1 texture \"t\": the level count is not usable"}},
           {with(kLevel, Words({8193})), {head}},
           {with(kLevel + 16, Words({0})), {head}},
           {with(kLevel + 16, Words({17})), {head}},
           {with(kLevel, Words({3})),
            {"1 texture: a level is shorter than its size needs", "1 texture \"t\": a level cannot be used"}},
           {level(1, "aaaa", 4 * 255 + 256), {tooBig, unread}},
           {level(1, "aaaa", 4), {"1 texture: a compressed level does not expand to its stated size", unread}},
       }) {
    EXPECT_FALSE(Read(each.file));
    EXPECT_EQ(log_.Take(), each.lines);
  }
  EXPECT_TRUE(Read(with(kBody, "TEXB0003")));
}

TEST_F(TexTest, FilesWhoseLevelsWouldFillTheMemoryAreRefused) {
  TexFile file;
  file.pictures = {{{2, 2, std::string(16, 'a')}, {1, 1, "aaaa"}}};
  assets_.Write("materials/t.tex", file.Bytes());
  for (const std::uint64_t mostBytes : {20, 19}) {
    TexStream stream(assets_.vfs().Open("/assets/materials/t.tex"));
    const auto container = ReadContainer(stream, {});
    ASSERT_TRUE(container);
    Image image;
    std::vector<PictureSize> sizes;
    const char* const fault = ReadPictures(stream, *container, {0, mostBytes}, image, sizes);
    EXPECT_EQ(fault ? fault : "", std::string(mostBytes < 20 ? "a level cannot be used" : ""));
  }
}

TEST_F(TexTest, LevelsLargerThanTheSurfaceAreLeftOut) {
  TexFile file;
  file.body = 2;
  file.pictures.emplace_back();
  for (const int side : {64, 32, 16, 8}) file.pictures[0].push_back({side, side, std::string(side * side * 4, 'a')});
  const auto widths = [&] {
    std::vector<int> sizes;
    const auto image = Read(file);
    for (const ImageData& level : image->slots.at(0).levels) sizes.push_back(level.width);
    EXPECT_EQ(image->header.textureWidth, 64);
    EXPECT_TRUE(image->header.powerOfTwo);
    return sizes;
  };
  EXPECT_THAT(widths(), ElementsAre(64, 32, 16, 8));
  parser_.SetTextureSurfaceSize(20, 10);
  EXPECT_THAT(widths(), ElementsAre(32, 16, 8));
  // A picture that shows only in part needs as many of its pixels as any other.
  parser_.SetTextureSurfaceSize(20, 10, 0.6);
  EXPECT_THAT(widths(), ElementsAre(64, 32, 16, 8));
  parser_.SetTextureSurfaceSize(20, 10, 0.5);
  EXPECT_THAT(widths(), ElementsAre(32, 16, 8));
  file.body = 3;
  EXPECT_THAT(widths(), ElementsAre(64, 32, 16, 8));

  // With variants, a section of patches lies between the levels, also when none was chosen.
  file.body = 4;
  file.pictureType = 13;
  file.variants = Words({1, 0, 7, 0}) + "{}" + '\0';
  for (auto& level : file.pictures[0]) {
    const std::string side = std::to_string(level.width);
    level.bytes = OutputOf("convert -size " + side + "x" + side + " xc:red png:-");
    level.patches = Words({1, 1, 0, 7, 0, 0, 1, 1, 0, 4}) + "wxyz";
  }
  EXPECT_THAT(widths(), ElementsAre(32, 16, 8));
}

TEST_F(TexTest, UnlabelledPicturesAndClipsAreKnownByTheirBytes) {
  TexFile file;
  file.pictures = {{{8, 8, OutputOf("convert -size 5x3 xc:'rgb(1,2,3)' png:-")}}};
  const auto image = Read(file);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->header.pictureType, ImageType::Png);
  EXPECT_EQ(image->slots[0].width, 5);
  EXPECT_EQ(BytesOf(image->slots[0].levels[0]).substr(0, 4), "\1\2\3\xff");

  // Texels that begin like a picture are still texels, as many as there should be.
  TexFile plain;
  plain.format = 9;
  plain.pictures = {{{2, 2, "BMBM"}}};
  EXPECT_EQ(FirstLevel(plain), "BMBM");
  EXPECT_EQ(parser_.ParseHeader("t").format, TextureFormat::R8);

  WPTexImageParser withMedia(&assets_.vfs(), [](const std::shared_ptr<media::ByteSource>& clip, std::string*) {
    char first[8];
    const bool whole = clip->size() == 20 && clip->readAt(0, first, 8) == 8;
    return whole && std::string_view(first + 4, 4) == "ftyp" ? std::optional(ClipFacts{640, 360, 2.5}) : std::nullopt;
  });
  file.pictures = {{{8, 8, std::string("\0\0\0\x14", 4) + "ftypisom" + "12345678"}}};
  Read(file);
  for (const ImageHeader& header : {withMedia.Parse("t")->header, withMedia.ParseHeader("t")}) {
    EXPECT_TRUE(header.isClip);
    EXPECT_EQ(header.clipDuration, 2.5);
  }
}

// One variant, chosen, with one patch.
struct Patched {
  std::int32_t format, side;
  char fill;
  std::int32_t mode;
  std::vector<std::int32_t> place;  // x, y, width, height
  std::string bytes;

  TexFile File(std::size_t levelBytes) const {
    TexFile file;
    file.body = 4;
    file.format = format;
    file.variants = Words({1, 0, 7, mode}) + R"({"condition":"on"})" + '\0';
    const std::string section =
        Words({1, 1, 0, 7, place[0], place[1], place[2], place[3], 0, static_cast<std::int32_t>(bytes.size())});
    file.pictures = {{{side, side, std::string(levelBytes, fill), 0, section + bytes}}};
    return file;
  }
};

TEST_F(TexTest, PatchesChangeTheTexelsTheyName) {
  parser_.SetVariantCondition([](std::string_view name, std::string_view) { return name == "on"; });
  const std::string block8(8, 'P'), block16(16, 'P'), rest8(8, '.'), rest16(16, '.');
  struct Case {
    const char* what;
    Patched patch;
    std::string level;
  };
  for (const Case& each : std::vector<Case>{
           {"rgba", {0, 2, '.', 0, {1, 1, 1, 1}, "PPPP"}, "............PPPP"},
           {"r8", {9, 3, '.', 0, {1, 0, 2, 2}, "abcd"}, ".ab.cd..."},
           {"rg88", {8, 2, '.', 0, {0, 1, 1, 1}, "PP"}, "....PP.."},
           {"dxt1 at the edge of a small level", {7, 6, '.', 0, {4, 4, 2, 2}, block8}, rest8 + rest8 + rest8 + block8},
           {"dxt5 at the edge of a small level",
            {4, 6, '.', 0, {0, 4, 6, 2}, block16 + block16},
            rest16 + rest16 + block16 + block16},
           {"past the edge", {9, 3, '.', 0, {2, 0, 2, 1}, "ab"}, "........."},
           {"whole level", {9, 3, '.', 2, {0, 0, 0, 0}, "123456789"}, "123456789"},
           {"whole level, too short", {9, 3, '.', 2, {0, 0, 0, 0}, "12345678"}, "........."},
           {"blended blocks", {7, 4, '.', 1, {0, 0, 4, 4}, block8}, rest8},
           // (0 - 100) * 129 / 256 is -50.39: down to -51. The larger alpha stays.
           {"blended darker",
            {0, 1, 100, 1, {0, 0, 1, 1}, {0, 100, char(200), char(129)}},
            {49, 100, char(150), char(129)}},
           {"blended without alpha", {0, 1, 100, 1, {0, 0, 1, 1}, {0, 0, 0, 0}}, "dddd"},
       })
    EXPECT_EQ(FirstLevel(each.patch.File(each.level.size())), each.level) << each.what;

  Patched compressed{7, 6, '.', 0, {4, 4, 2, 2}, ""};
  TexFile file = compressed.File(32);
  auto& level = file.pictures[0][0];
  const std::string patch = Compressed(block8);
  level.decompressedSize = 32;
  level.bytes = Compressed(std::string(32, '.'));
  level.patches = Words({1, 1, 0, 7, 4, 4, 2, 2, 0, static_cast<std::int32_t>(patch.size())}) + patch;
  EXPECT_EQ(FirstLevel(file), rest8 + rest8 + rest8 + block8);

  // What can't fill the place that it claims is left out, at no cost.
  file.format = 9;
  file.pictures = {{{64, 64, Compressed(std::string(4096, '.')), 4096,
                     Words({1, 1, 0, 7, 0, 0, 64, 64, 0, static_cast<std::int32_t>(patch.size())}) + patch}}};
  EXPECT_EQ(FirstLevel(file), std::string(4096, '.'));
}

TEST_F(TexTest, TheFirstVariantOfAGroupThatAppliesIsChosen) {
  TexFile file;
  file.body = 4;
  file.format = 9;
  const auto variant = [](std::int32_t group, std::int32_t id, const char* json) {
    return Words({group, id, 0}) + json + '\0';
  };
  file.variants = Words({6}) + variant(1, 1, R"({"condition":{"name":"sky","condition":"night"}})") +
                  variant(1, 2, R"({"condition":{"name":"sky","condition":"day"}})") +
                  variant(1, 3, R"({"condition":"also"})") + variant(2, 4, R"({"condition":"never"})") +
                  variant(3, 5, "[not json") + variant(3, 6, R"({"condition":5})");
  std::string patches = Words({1, 4});
  for (const std::int32_t id : {1, 2, 3, 4}) patches += Words({0, id, id - 1, 0, 1, 1, 0, 1}) + std::to_string(id);
  file.pictures = {{{4, 1, "....", 0, patches}}};
  EXPECT_EQ(FirstLevel(file), "....");
  EXPECT_THAT(parser_.ParseHeader("t").variantChoices,
              ElementsAre(std::pair("also", "0"), std::pair("never", "0"), std::pair("sky", "$__default")));

  parser_.SetVariantCondition(
      [](std::string_view name, std::string_view value) { return name == "also" || value == "day"; });
  EXPECT_EQ(FirstLevel(file), ".2..");
  EXPECT_THAT(parser_.ParseHeader("t").variantChoices,
              ElementsAre(std::pair("also", "1"), std::pair("never", "0"), std::pair("sky", "day")));
}

}  // namespace
}  // namespace zadaradud
