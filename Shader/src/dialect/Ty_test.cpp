#include "dialect/Ty.h"

#include <gtest/gtest.h>

#include <string>

namespace xlat::dialect::ty {
namespace {

TEST(Ty, KnowsEveryTypeWordByTheTypeItNames) {
  // The type's GLSL word, or nothing where the word names no type.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"void", "void"},
      {"float1", "float"},
      {"float3", "vec3"},
      {"int2", "ivec2"},
      {"uint4", "uvec4"},
      {"bool3", "bvec3"},
      {"bvec2", "bvec2"},
      {"vec+3", "vec3"},
      {"vec03", "vec3"},
      {"vec1", ""},
      {"vec5", ""},
      {"vec-2", ""},
      {"vec", ""},
      {"int1", ""},
      {"float5", ""},
      {"mat3x3", "mat3"},
      {"mat2x4", "mat2x4"},
      {"mat5", ""},
      {"mat2x", ""},
      {"half", ""},
      {"double", ""},
      {"float4x4", ""},
      {"Float3", ""},
      {"", ""},
      {"sampler2DMS", "sampler2DMS"},
      {"sampler2DComparison", "sampler2DShadow"},
      {"sampler2DArray", "sampler2DArray"},
      {"sampler", ""},
  };
  for (auto [word, expected] : cases) {
    const auto type = builtin_type(word);
    EXPECT_EQ(type ? type->glsl_name().value_or("no name") : "", expected) << word;
  }
  EXPECT_EQ(builtin_type("mat2x4"), Ty::Matrix(2, 4));
}

TEST(Ty, ArraysAreEqualByElementAndLength) {
  const Ty row = Ty::Array(Ty::Scalar(ScalarKind::Float), 4);
  EXPECT_EQ(Ty::Array(row, std::nullopt), Ty::Array(Ty::Array(Ty::Scalar(ScalarKind::Float), 4), std::nullopt));
  EXPECT_NE(Ty::Array(row, std::nullopt), Ty::Array(row, 0));
  EXPECT_NE(Ty::Array(row, 2), Ty::Array(Ty::Array(Ty::Scalar(ScalarKind::Int), 4), 2));
  EXPECT_NE(Ty::Struct(1), Ty::Struct(2));
  EXPECT_EQ(Ty::Unknown(), Ty());
}

TEST(Ty, OnlyScalarsAndVectorsChangeTheirKind) {
  EXPECT_EQ(Ty::Vector(ScalarKind::Float, 3).with_kind(ScalarKind::Bool), Ty::Vector(ScalarKind::Bool, 3));
  EXPECT_EQ(Ty::Matrix(3, 3).with_kind(ScalarKind::Int), Ty::Matrix(3, 3));
}

TEST(Ty, CanonicalNamesReplaceOnlySpellings) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"float1", "float"}, {"float4", "vec4"}, {"mat2x2", "mat2"}, {"float4x4", "float4x4"}, {"int2", "int2"}};
  for (auto [word, expected] : cases) EXPECT_EQ(canonical_type_name(word), expected);
}

}  // namespace
}  // namespace xlat::dialect::ty
