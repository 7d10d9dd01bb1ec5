#include "documents/Reflection.h"

#include <gtest/gtest.h>

namespace xlat::reflection {
namespace {

Reflection stage(bool vertex, std::uint32_t member_offset = 0) {
  Reflection stage;
  stage.descriptor_bindings = {
      {.name = "g_Texture1", .binding = 1, .stages = {vertex, !vertex}},
      {.name = vertex ? "only_vertex" : "only_fragment", .binding = 1, .stages = {vertex, !vertex}},
  };
  stage.uniform_blocks = {{"GlobalUniforms", 0, 0, 16, {{"a", member_offset, 4, 1, 0, 0}}}};
  stage.active_texture_slots = {static_cast<std::uint8_t>(vertex ? 1 : 0)};
  stage.read_uniforms = {vertex ? "v" : "f"};
  return stage;
}

TEST(Reflection, MergeUnitesTheStages) {
  const auto merged = Reflection::merge({stage(true), stage(false)});
  ASSERT_TRUE(merged.ok());
  ASSERT_EQ(merged->descriptor_bindings.size(), 3u);
  EXPECT_EQ(merged->descriptor_bindings[0].name, "g_Texture1");
  EXPECT_EQ(merged->descriptor_bindings[0].stages, (StageMask{true, true}));
  EXPECT_EQ(merged->descriptor_bindings[1].name, "only_fragment");
  EXPECT_EQ(merged->uniform_blocks.size(), 1u);
  EXPECT_EQ(merged->active_texture_slots, (std::set<std::uint8_t>{0, 1}));
  EXPECT_EQ(merged->read_uniforms, (std::set<std::string>{"f", "v"}));

  Reflection unknown = stage(false);
  unknown.read_uniforms.reset();
  EXPECT_EQ(Reflection::merge({unknown, stage(true)})->read_uniforms, std::nullopt);
  EXPECT_EQ(Reflection::merge({stage(true), unknown})->read_uniforms, std::nullopt);
  EXPECT_EQ(Reflection::merge({})->to_json(),
            R"({"descriptor_bindings":[],"uniform_blocks":[],"vertex_inputs":[],"active_texture_slots":[]})");
}

TEST(Reflection, MergeRefusesStagesThatDisagreeAboutABlock) {
  const auto merged = Reflection::merge({stage(true), stage(false, 4)});
  ASSERT_FALSE(merged.ok());
  EXPECT_EQ(merged.error(), (ReflectionError{true,
                                             "conflicting reflected uniform block layout for `GlobalUniforms` (set 0, "
                                             "binding 0)"}));
}

TEST(Reflection, ProofsAreWrittenOnlyWhenThereAreAny) {
  Reflection reflection;
  reflection.vertex_position = {"a_Position", "g_Matrix"};
  reflection.fragment_always_writes = true;
  reflection.read_uniforms.emplace();
  reflection.fragment_colour = {std::nullopt, ColourProduct{UniformComponent{"tint", 1}, 0x40000000u}, std::nullopt,
                                ColourProduct{1065353216u}};
  EXPECT_EQ(
      reflection.to_json(),
      R"({"descriptor_bindings":[],"uniform_blocks":[],"vertex_inputs":[],"active_texture_slots":[],)"
      R"("vertex_position":{"input":"a_Position","matrix":"g_Matrix"},"fragment_always_writes":true,)"
      R"("read_uniforms":[],"fragment_colour":[null,[{"uniform":"tint","component":1},{"constant_bits":1073741824}],)"
      R"(null,[{"constant_bits":1065353216}]]})");
}

}  // namespace
}  // namespace xlat::reflection
