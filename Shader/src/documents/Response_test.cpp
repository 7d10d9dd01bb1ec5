#include "documents/Response.h"

#include <gtest/gtest.h>

#include <limits>

namespace xlat::response {
namespace {

TEST(Response, MetadataKeepsItsOrderAndForms) {
  Metadata metadata;
  EXPECT_EQ(*metadata.to_json(),
            R"({"combos":[],"aliases":[],"default_uniforms":[],"default_textures":[],"active_texture_slots":[]})");

  metadata.combos = {{"BLUR", "1"}};
  metadata.aliases = {{"speed", "g_Speed", false}, {"angle", "g_Angle", true}};
  metadata.default_uniforms = {
      {"a", 1e-7f}, {"b", true}, {"c", std::array{1.0f, 0.5f, 0.0f}}, {"d", std::string("x\"y")}};
  metadata.default_textures = {{"util/white", 3}};
  metadata.active_texture_slots = {10, 2};
  EXPECT_EQ(*metadata.to_json(),
            R"({"combos":[{"name":"BLUR","value":"1"}],)"
            R"("aliases":[{"material":"speed","uniform":"g_Speed"},)"
            R"({"material":"angle","uniform":"g_Angle","rad2deg":true}],)"
            R"("default_uniforms":[{"name":"a","value":{"kind":"number","value":0.0000001}},)"
            R"({"name":"b","value":{"kind":"bool","value":true}},)"
            R"({"name":"c","value":{"kind":"vec3","value":[1,0.5,0]}},)"
            R"({"name":"d","value":{"kind":"string","value":"x\"y"}}],)"
            R"("default_textures":[{"slot":3,"path":"util/white"}],"active_texture_slots":[2,10]})");

  metadata.default_uniforms[2].value = std::array{0.0f, std::numeric_limits<float>::infinity()};
  ASSERT_FALSE(metadata.to_json().ok());
  EXPECT_EQ(metadata.to_json().error().text(), "the default value of uniform `c` is not a finite number");
}

TEST(Response, StageDocumentNamesItsBindingsAndNoSource) {
  const StagePayload payload{.kind = request::StageKind::Fragment,
                             .msl_source = "source",
                             .entry_point = "main0",
                             .bindings = {{"g_Texture0", 0, 4, 1, binding::SlotKind::Texture}},
                             .spirv = {1, 2}};
  EXPECT_EQ(payload.to_json(),
            R"({"entry_point":"main0","language_version":"2.0",)"
            R"("bindings":[{"name":"g_Texture0","set":0,"binding":4,"slot_kind":"texture","slot":1}],)"
            R"("conventions":{"clip_space_y_flipped":false,"clip_space_depth_remapped":false,)"
            R"("texture_origin_flipped":false}})");
}

}  // namespace
}  // namespace xlat::response
