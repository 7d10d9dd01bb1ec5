#include "Scene/SceneIndexArray.h"

#include <gmock/gmock.h>

#include <limits>
#include <vector>

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

TEST(SceneIndexArray, DrawsWhatItWasMadeOf) {
  const std::vector<std::uint16_t> narrow{1, 2, 3, 4, 5};
  const SceneIndexArray fromNarrow(narrow);
  EXPECT_EQ(fromNarrow.Size(), 3u);
  EXPECT_EQ(fromNarrow.ByteSize(), 10u);
  EXPECT_EQ(fromNarrow.DrawIndexCount(), 5u);
  EXPECT_THAT(fromNarrow.Data(), ElementsAre(0x20001, 0x40003, 5));

  const std::vector<std::uint32_t> words{1, 2, 3, 4, 5, 6, 7};
  EXPECT_EQ(SceneIndexArray(words).DrawIndexCount(), 12u);  // 14 indices hold four whole triangles
  EXPECT_EQ(SceneIndexArray(std::vector<std::uint32_t>{0}).DrawIndexCount(), 0u);

  const SceneIndexArray wide = SceneIndexArray::FromUInt32(words);
  EXPECT_EQ(wide.Width(), SceneIndexWidth::Bits32);
  EXPECT_EQ(wide.DrawIndexCount(), 7u);
}

TEST(SceneIndexArray, HasRoomForQuads) {
  EXPECT_EQ(SceneIndexArray(std::size_t{10}).Capacity(), 30u);
  EXPECT_EQ(SceneIndexArray(10, SceneIndexWidth::Bits32).Capacity(), 60u);
  EXPECT_EQ(SceneIndexArray(10).DrawIndexCount(), 0u);
  EXPECT_EQ(SceneIndexArray(std::numeric_limits<std::size_t>::max()).Capacity(), 0u);
}

TEST(SceneIndexArray, RenewsItsRevisionOnlyWhenIndicesInUseChange) {
  SceneIndexArray array(std::size_t{2});
  const std::uint64_t first = array.Revision();
  array.SetUsed(6, true);
  EXPECT_EQ(array.Revision(), first);  // nothing was in use before
  array.SetUsed(12, false);
  EXPECT_EQ(array.Revision(), first);  // more of the same
  array.SetUsed(3, true);
  EXPECT_NE(array.Revision(), first);
  EXPECT_EQ(array.DrawIndexCount(), 3u);
  EXPECT_EQ(array.ByteSize(), 24u);
  array.indexCount = -1;
  EXPECT_EQ(array.DrawIndexCount(), 3u);  // two words
}

TEST(SceneIndexArray, CopiesAndMoves) {
  SceneIndexArray array = SceneIndexArray::FromUInt32(std::vector<std::uint32_t>{7, 8, 9});
  const std::uint64_t revision = array.Revision();
  const SceneIndexArray copy = array.Copy();
  EXPECT_NE(copy.Revision(), revision);
  EXPECT_EQ(copy.DrawIndexCount(), 3u);
  EXPECT_THAT(copy.Data(), ElementsAre(7, 8, 9));

  const SceneIndexArray moved = std::move(array);
  EXPECT_EQ(moved.Revision(), revision);
  EXPECT_NE(array.Revision(), revision);
  EXPECT_EQ(array.DrawIndexCount(), 0u);
  EXPECT_EQ(array.Capacity(), 0u);
}

}  // namespace
}  // namespace zadaradud
