#include "legalize/Planes.h"

#include "base/Names.h"

namespace xlat::legalize::planes {

using dialect::ty::ScalarKind;
using dialect::ty::Ty;

block::ExtraMembers plane_members(std::uint8_t slot) {
  const Ty vec4 = Ty::Vector(ScalarKind::Float, 4);
  return {{names::video_range_member(slot), vec4},         // offset and scale of luma, offset and scale of chroma
          {names::video_matrix_member(slot), vec4},        // weights of chroma: V in red, U and V in green, U in blue
          {names::video_uv_transform_member(slot), vec4},  // two rows
          {names::video_uv_offset_member(slot), Ty::Vector(ScalarKind::Float, 2)}};
}

std::string chroma_declarations(std::uint8_t slot, bindings::TextureBinding binding) {
  const std::string chroma = names::video_chroma_name(slot);
  return "layout(set = 0, binding = " + std::to_string(binding.texture) + ") uniform texture2D " + chroma +
         ";\nlayout(set = 0, binding = " + std::to_string(binding.sampler) + ") uniform sampler " +
         names::sampler_name(chroma) + ";\n";
}

std::string helper_source(std::uint8_t slot, std::string_view texture, std::string_view plane,
                          std::string_view conversion) {
  const std::string convert(conversion);
  const std::string luma = "sampler2D(" + std::string(texture) + ", " + names::sampler_name(texture) + ')';
  const std::string chroma_name = names::video_chroma_name(slot);
  const std::string chroma = "sampler2D(" + chroma_name + ", " + names::sampler_name(chroma_name) + ')';

  // A turned picture does not fill its rectangle. Outside of it there is nothing, rather than its stretched border.
  return "vec4 " + convert +
         "(float y, vec2 c, vec2 p, vec4 t, vec4 r, vec4 m) {\n"
         "    float l = clamp((y - r.x) * r.y, 0.0, 1.0);\n"
         "    vec2 cc = (c - vec2(r.z)) * r.w;\n"
         "    vec4 rgba = vec4(clamp(l + m.x * cc.y, 0.0, 1.0), clamp(l + m.y * cc.x + m.z * cc.y, 0.0, 1.0), "
         "clamp(l + m.w * cc.x, 0.0, 1.0), 1.0);\n"
         "    float cover = 1.0;\n"
         "    if (abs(t.x * t.y) > 1e-6 || abs(t.z * t.w) > 1e-6) {\n"
         "        cover = (p.x >= 0.0 && p.x <= 1.0 && p.y >= 0.0 && p.y <= 1.0) ? 1.0 : 0.0;\n"
         "    }\n"
         "    return rgba * cover;\n"
         "}\n"
         "vec4 " +
         std::string(plane) +
         "(vec2 uv) {\n"
         "    vec4 t = " +
         names::video_uv_transform_member(slot) +
         ";\n"
         "    vec2 p = vec2(dot(uv, t.xy), dot(uv, t.zw)) + " +
         names::video_uv_offset_member(slot) +
         ";\n"
         "    float y = texture(" +
         luma +
         ", p).r;\n"
         "    vec2 c = texture(" +
         chroma +
         ", p).rg;\n"
         "    return " +
         convert + "(y, c, p, t, " + names::video_range_member(slot) + ", " + names::video_matrix_member(slot) +
         ");\n"
         "}\n";
}

}  // namespace xlat::legalize::planes
