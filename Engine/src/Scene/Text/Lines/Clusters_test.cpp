#include "Scene/Text/Lines/Clusters.h"

#include <gtest/gtest.h>

#include <string>

#include "Scene/Text/Lines/DecodeUtf8.h"

namespace zadaradud {
namespace {

TEST(Clusters, AreWhatReadersTakeForOneCharacter) {
  for (const char* marked : {"a|b| |c", "e\u0301|a", "q\u0303\u0331|!", "\u1112\u1161\u11AB|\u1100\u116E\u11A8",
                             "नि|र्|नि|मे|ष", "கொ|ள்|கை", "น้ำ|ที่", "بِ|سْ|مِ", "1️⃣|2️⃣", "🇩🇪|🇫🇷|🇮🇹",
                             "👨‍👩‍👧|👍🏽|🏴󠁧󠁢󠁥󠁮󠁧󠁿|🏳️‍🌈", "x| |कि|?"}) {
    const std::u32string all = DecodeUtf8(marked);
    std::u32string text = all, found;
    std::erase(text, U'|');
    for (const Cluster& cluster : ClustersOf(text))
      found.append(found.empty() ? U"" : U"|").append(text, cluster.begin, cluster.end - cluster.begin);
    EXPECT_TRUE(found == all) << marked;
  }
}

TEST(Clusters, SharedCharactersGoWithTheScriptOfTheirNeighbours) {
  std::string scripts;
  for (const Cluster& cluster : ClustersOf(U"(1) Om नम. Да")) scripts += static_cast<char>(cluster.script >> 24);
  EXPECT_EQ(scripts, "LLLLLLLDDDDCC");
  EXPECT_EQ(ClustersOf(U"12:34").front().script, HB_SCRIPT_COMMON);
}

}  // namespace
}  // namespace zadaradud
