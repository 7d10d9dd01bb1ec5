#include "Scene/Text/Fonts/FaceCache.h"

#include <gtest/gtest.h>

#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/TestFonts.h"

namespace zadaradud {
namespace {

TEST(FaceCache, FindsAFaceOfACollectionByItsName) {
  const std::string collection = ResolveInstalledFamily("WenQuanYi Micro Hei").path;
  FaceCache cache;
  const NamedFace second = cache.Acquire(collection, "WenQuanYiMicroHeiMono"), first = cache.Acquire(collection, "");
  EXPECT_EQ(second.face->PostScriptName(), "WenQuanYiMicroHeiMono");
  EXPECT_NE(first.name, second.name);
  EXPECT_EQ(cache.Acquire(collection, "Unknown").face, first.face);
  EXPECT_FALSE(cache.Acquire("/no/such/font", "").face);
}

TEST(FaceCache, ClosesWhatWasUsedLongestAgo) {
  const testing::TemporaryFolder folder;
  const std::string font = testing::FontBytes("Comic Neue");
  FaceCache cache;
  const auto open = [&](std::size_t number) {
    return std::weak_ptr(cache.Acquire(folder.path() / std::to_string(number), "").face);
  };
  for (std::size_t i = 0; i <= FaceCache::kMostFaces; ++i) folder.Write(std::to_string(i), font);
  const auto first = open(0), second = open(1);
  open(0);
  for (std::size_t i = 2; i <= FaceCache::kMostFaces; ++i) open(i);
  EXPECT_FALSE(first.expired());
  EXPECT_TRUE(second.expired());
}

TEST(FaceCache, OtherGlyphsNeverGetAKnownName) {
  const testing::TemporaryFolder folder;
  FaceCache cache;
  const std::string path = folder.Write("a.ttf", testing::FontBytes("Comic Neue"));
  const std::string before = cache.Acquire(path, "").name;
  std::filesystem::remove(path);
  folder.Write("a.ttf", testing::FontBytes("Liberation Sans"));
  cache.Purge();
  EXPECT_NE(cache.Acquire(path, "").name, before);
  EXPECT_EQ(cache.Acquire(path, "").face->PostScriptName(), "LiberationSans");

  NamedFace gone = cache.Acquire(SharedFontData(testing::FontBytes("Comic Neue")));
  const std::weak_ptr<FontFace> face = std::exchange(gone.face, nullptr);
  cache.Purge();
  EXPECT_TRUE(face.expired());
  EXPECT_NE(cache.Acquire(SharedFontData(testing::FontBytes("Comic Neue"))).name, gone.name);
}

TEST(FaceChain, OpensFallbacksAsCharactersNeedThem) {
  FaceChain chain(testing::TextIn(testing::FontBytes("Comic Neue"), ""));
  const auto fontOf = [&chain](char32_t c) { return chain[chain.FaceFor({&c, 1}).value()].face->PostScriptName(); };
  EXPECT_EQ(fontOf(U'a'), "ComicNeue-Regular");
  EXPECT_EQ(chain.size(), 1u);
  EXPECT_EQ(fontOf(U'😀'), "NotoColorEmoji");
  EXPECT_FLOAT_EQ(chain[chain.size() - 1].bitmapScale, 50.0f / 109);
  EXPECT_EQ(fontOf(U'⌘'), "Symbola");
  for (const char32_t c : {U'。', U'中'}) EXPECT_EQ(fontOf(c), fontOf(U'文'));
  EXPECT_FALSE(chain.FaceFor(U"\U0010FFF0"));
}

TEST(FaceChain, EmojiHaveColoursUnlessTheWallpaperBringsOthers) {
  const TextLayerState brought = testing::TextIn(testing::FontBytes("DejaVu Sans"), "");
  TextLayerState installed;
  installed.fontPath = ResolveInstalledFamily("DejaVu Sans").path;
  const auto fontOf = [](const TextLayerState& state, std::u32string_view cluster) {
    FaceChain chain(state);
    return chain[chain.FaceFor(cluster).value()].face->PostScriptName();
  };
  for (const std::u32string_view emoji : {U"😀", U"⚡"}) {
    EXPECT_EQ(fontOf(installed, emoji), "NotoColorEmoji");
    EXPECT_EQ(fontOf(brought, emoji), "DejaVuSans");
  }
  for (const std::u32string_view plain : {U"a", U"♪", U"😀\uFE0E"}) EXPECT_EQ(fontOf(installed, plain), "DejaVuSans");
}

}  // namespace
}  // namespace zadaradud
