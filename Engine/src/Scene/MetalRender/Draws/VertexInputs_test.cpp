#include "Scene/MetalRender/Draws/VertexInputs.h"

#include <gtest/gtest.h>

namespace zadaradud::metal {
namespace {

TEST(VertexInputs, FindEachAttributeInItsArray) {
  std::vector<SceneVertexArray> arrays;
  arrays.emplace_back(std::vector<SceneVertexArray::SceneVertexAttribute>{{"a_Position", VertexType::Float3}}, 1);
  arrays.emplace_back(std::vector<SceneVertexArray::SceneVertexAttribute>{{"a_Color", VertexType::Float4},
                                                                          {"a_Size", VertexType::Float1}},
                      1);
  gpu::VertexDesc vertices;
  std::string error;
  EXPECT_TRUE(DescribeVertices(
      arrays, {{"a_Size", 4, "r32_sfloat"}, {"a_Position", 0, "r32g32b32_sfloat"}, {"a_Missing", 1, "r32g32_sfloat"}},
      vertices, error));
  EXPECT_EQ(vertices.layouts, (std::vector<gpu::VertexLayout>{{30, 12}, {29, 20}}));
  EXPECT_EQ(vertices.attributes, (std::vector<gpu::VertexAttribute>{{4, gpu::VertexFormat::Float, 16, 29},
                                                                    {0, gpu::VertexFormat::Float3, 0, 30},
                                                                    {1, gpu::VertexFormat::Float2, 0, 30}}));
  EXPECT_FALSE(DescribeVertices(arrays, {{"a_BlendWeights", 0, "r32g32_sfloat"}}, vertices, error));
  EXPECT_EQ(error, "a puppet shader is bound to a mesh without bone weights");
  EXPECT_FALSE(DescribeVertices(arrays, {{"a_Size", 0, "r64_sfloat"}}, vertices, error));
}

}  // namespace
}  // namespace zadaradud::metal
