#include "Scene/SceneVertexArray.h"

#include <gmock/gmock.h>

#include <limits>

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using Attributes = std::vector<SceneVertexArray::SceneVertexAttribute>;

// A position of three floats and a texture coordinate of two that takes the room of four.
const Attributes quad{{"a_Position", VertexType::Float3}, {"a_TexCoord", VertexType::Float2, true}};

TEST(SceneVertexArray, AppendsVerticesUntilItIsFull) {
  SceneVertexArray array(quad, 2);
  const float vertex[] = {1, 2, 3, 4, 5};
  EXPECT_TRUE(array.AddVertex(vertex));
  EXPECT_TRUE(array.AddVertex(vertex));
  EXPECT_FALSE(array.AddVertex(vertex));
  EXPECT_THAT(array.Data(), ElementsAre(1, 2, 3, 4, 5, 0, 0, 1, 2, 3, 4, 5, 0, 0));
  EXPECT_FALSE(SceneVertexArray(quad, 0).AddVertex(vertex));
}

TEST(SceneVertexArray, WritesOneAttributeOfEveryVertex) {
  SceneVertexArray array(quad, 2);
  EXPECT_TRUE(array.SetVertex("a_Position", std::vector<float>{1, 2, 3, 4, 5, 6, 7}));  // the last one is left over
  EXPECT_TRUE(array.SetVertex("a_TexCoord", std::vector<float>{8, 9}));
  EXPECT_THAT(array.Data(), ElementsAre(1, 2, 3, 8, 9, 0, 0, 4, 5, 6, 0, 0, 0, 0));
  EXPECT_EQ(array.VertexCount(), 2u);
  EXPECT_FALSE(array.SetVertex("a_Color", std::vector<float>{1}));
  EXPECT_FALSE(array.SetVertex("a_TexCoord", std::vector<float>(6)));
}

TEST(SceneVertexArray, RefusesWhatWouldPassItsEnd) {
  SceneVertexArray array(quad, 2);
  EXPECT_TRUE(array.SetVertexs(1, std::vector<float>(7, 1)));
  EXPECT_FALSE(array.SetVertexs(1, std::vector<float>(8, 2)));
  EXPECT_FALSE(array.SetVertexs(std::numeric_limits<std::size_t>::max() / 2, std::vector<float>(1, 2)));
  EXPECT_THAT(array.Data(), ElementsAre(0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1));
  EXPECT_EQ(SceneVertexArray(quad, std::numeric_limits<std::size_t>::max()).Capacity(), 0u);
}

TEST(SceneVertexArray, FindsAttributesByNameAndAlias) {
  SceneVertexArray array(quad, 1);
  array.AddAlias("a_TexCoordVec4", "a_TexCoord");
  array.AddAlias("a_Second", "a_TexCoordVec4");
  array.AddAlias("a_Position", "a_TexCoord");  // hides nothing
  array.AddAlias("a_Color", "a_Missing");
  const SceneVertexArray::AttributeOffsets offsets = array.GetAttrOffsetMap();
  EXPECT_EQ(offsets.size(), 4u);
  EXPECT_EQ(offsets.at("a_Position").offset, 0u);
  EXPECT_EQ(offsets.at("a_Second").offset, 12u);
  EXPECT_EQ(offsets.at("a_Second").attribute.name, "a_Second");
}

TEST(SceneVertexArray, UploadsOnlyWhatIsInUseNow) {
  SceneVertexArray array(quad, 4);
  array.SetUsed(21);
  array.SetUsed(7);
  EXPECT_EQ(array.Size(), 21u);
  EXPECT_EQ(array.UploadSize(), 7u);
  array.SetVertexs(0, std::vector<float>(7));
  EXPECT_EQ(array.UploadSize(), 21u);
}

TEST(SceneVertexArray, LeavesNothingBehindWhenItMoves) {
  SceneVertexArray array(quad, 1);
  array.SetOption("PRENDER_ROPE", true);
  const SceneVertexArray moved = std::move(array);
  EXPECT_TRUE(moved.GetOption("PRENDER_ROPE"));
  EXPECT_EQ(moved.Capacity(), 7u);
  EXPECT_EQ(array.Capacity(), 0u);
  EXPECT_FALSE(array.GetOption("PRENDER_ROPE"));
  EXPECT_FALSE(array.AddVertex(nullptr));
}

}  // namespace
}  // namespace zadaradud
