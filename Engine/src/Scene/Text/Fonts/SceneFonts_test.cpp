#include "Scene/Text/Fonts/SceneFonts.h"

#include <gtest/gtest.h>

#include "Scene/Text/Fonts/TestFamilies.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using namespace std::chrono_literals;

TEST(SceneFonts, AKeyGivesItsFamilyWithItsFitOrElseTheNextBest) {
  const struct {
    std::set<std::string, std::less<>> installed;
    const char *value, *path;
    float scale;
  } cases[] = {
      {{"PT Sans", "Arial"}, "systemfont_calibri", "/no/PT Sans", 0.93f},
      {{"PT Sans", "Arial"}, "systemfont_Calibri", "/no/Arial", 1},
      {{"Arial"}, "systemfont_calibri", "/no/Arial", 1},
      {{"Times", "Helvetica"}, "systemfont_segoe", "/no/Helvetica", 1},
      {{"Times"}, "systemfont_arial", "/no/Times", 1},
      {{}, "systemfont_consolas", "", 1},
  };
  for (const auto& c : cases) {
    const testing::OnlyFamilies machine(c.installed);
    const SystemFontFace face = ResolveSceneFont(c.value);
    EXPECT_EQ(face.path, c.path);
    EXPECT_EQ(face.fit.sizeScale, c.scale) << c.value;
    EXPECT_EQ(face.fit.metrics.has_value(), c.scale != 1) << c.value;
  }
}

TEST(FamilyCache, AsksAgainAfterHalfAMinuteOrWhenTheFileIsGone) {
  const testing::TemporaryFolder folder;
  std::string path;
  int lookups = 0;
  FamilyCache cache([&](std::string_view) { return ++lookups, SystemFontFace{path}; });
  const FamilyCache::Clock::time_point start;

  cache.LookUpFamily("A", start);
  path = folder.Write("a.ttf", "a");
  EXPECT_EQ(cache.LookUpFamily("A", start + 29s).path, "");
  EXPECT_EQ(cache.LookUpFamily("A", start + 30s).path, path);
  cache.LookUpFamily("A", start + 1h);
  EXPECT_EQ(lookups, 2);
  std::filesystem::remove(std::exchange(path, ""));
  EXPECT_EQ(cache.LookUpFamily("A", start + 1h).path, "");
}

}  // namespace
}  // namespace zadaradud
