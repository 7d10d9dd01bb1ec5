#include "dialect/Stage.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

namespace xlat::dialect {
namespace {

using request::StageKind;

std::string converted(std::string_view source, bool back_buffer_ms = false) {
  auto parsed = parse_stage(StageKind::Fragment, source);
  auto stage = convert_parsed(StageKind::Fragment, *std::move(parsed), back_buffer_ms, false);
  return stage ? stage->glsl : stage.error().front().message;
}

TEST(Stage, HasItsHeaderOnce) {
  const std::string header = "#version 450\nprecision highp float;\n";
  EXPECT_EQ(converted(""), header);
  EXPECT_EQ(converted("precision highp float;"), header);
  EXPECT_EQ(converted("precision mediump float;"), header + "precision mediump float;\n");
}

TEST(Stage, RetypesTheDialectsOwnSamplers) {
  const std::string_view source = "uniform sampler2DBackBuffer g_Screen;\nuniform sampler2DComparison g_Shadow;\n";
  EXPECT_EQ(converted(source),
            "#version 450\nprecision highp float;\nuniform sampler2D g_Screen;\nuniform sampler2DShadow g_Shadow;\n");
  EXPECT_EQ(converted(source, true),
            "#version 450\nprecision highp float;\nuniform sampler2DMS g_Screen;\nuniform sampler2DShadow g_Shadow;\n");
}

TEST(Stage, ParseFailuresSayWhere) {
  const auto parsed = parse_stage(StageKind::Vertex, "void main() {");
  ASSERT_FALSE(parsed);
  ASSERT_EQ(parsed.error().size(), 1u);
  EXPECT_EQ(parsed.error()[0].stage, StageKind::Vertex);
  EXPECT_EQ(parsed.error()[0].pass, diagnostic::Pass::Parse);
  EXPECT_EQ(parsed.error()[0].span, (diagnostic::Span{12, 13}));
}

}  // namespace
}  // namespace xlat::dialect
