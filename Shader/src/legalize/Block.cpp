#include "legalize/Block.h"

#include <array>

#include "base/TextMap.h"

namespace xlat::legalize::block {
namespace {

using collect::StageDecls;
using collect::UniformDecl;
using dialect::ty::ScalarKind;
using dialect::ty::Ty;
using error::LegalizeError;
using request::StageKind;
using Conversion = ReadAs::Conversion;
using Tag = Ty::Tag;

std::string name_of(const UniformType& type) { return std::string(type.glsl_name().value_or("")); }

std::uint8_t width_of(const UniformType& type) { return type.is(Tag::Scalar) ? 1 : type.width; }

bool is_float_vector(const UniformType& type) {
  return type.is_scalar(ScalarKind::Float) || type.is_vector(ScalarKind::Float);
}

Result<Member, LegalizeError> member(std::string name, const UniformType& type, std::optional<std::uint32_t> count,
                                     bool is_plane) {
  Member member{.name = name,
                .source_name = std::move(name),
                .block_type = name_of(type),
                .type = type,
                .count = count,
                .is_plane = is_plane,
                .read = {.type = name_of(type)},
                .vertex_type = {},
                .fragment_type = {}};
  if (type.is(Tag::Matrix)) {
    if (type.rows == 2) {
      member.block_type = "mat" + std::to_string(type.cols) + "x4";
      member.read.conversion = Conversion::Constructor;
    }
    return member;
  }

  const std::uint8_t width = width_of(type);
  if (type.kind == ScalarKind::Bool) {
    if (count)
      return LegalizeError::request("GlobalUniforms member `" + member.name + "` is an array of `" + name_of(type) +
                                    "`: boolean arrays cannot be laid out (declare integers)");
    member.block_type = name_of(type.with_kind(ScalarKind::Uint));
    member.read.conversion = Conversion::NotZero;
  } else if (type.is_integer()) {
    member.read.conversion = Conversion::FloatBits;
  }
  if (count && width < 4) {
    member.block_type = name_of(Ty::Vector(type.kind, 4));
    member.read.swizzle = std::string("xyz").substr(0, width);
  }
  return member;
}

class Planner {
 public:
  std::optional<LegalizeError> add_stage(const StageDecls& stage) {
    for (const UniformDecl& uniform : stage.uniforms) {
      const auto type = uniforms::parse_type(uniform.type);
      if (!type) return LegalizeError{error::Uniform{uniforms::UnsupportedType{uniform.type}}};
      if (const auto* text = std::get_if<std::string>(&uniform.bound))
        return LegalizeError{error::Uniform{uniforms::UnresolvedArray{'[' + *text + ']', uniform.name, stage.stage}}};
      if (auto failure = add(uniform.name, *type, collect::count_of(uniform.bound), stage.stage)) return failure;
    }
    return std::nullopt;
  }

  std::optional<LegalizeError> add_plane(const std::string& name, const UniformType& type) {
    if (places_.contains(name)) return std::nullopt;
    auto made = member(name, type, std::nullopt, true);
    if (!made) return std::move(made).error();
    made->vertex_type = made->fragment_type = type;
    append(*std::move(made));
    return std::nullopt;
  }

  std::vector<Member> take() && { return std::move(members_); }

 private:
  std::optional<LegalizeError> add(const std::string& name, const UniformType& type, std::optional<std::uint32_t> count,
                                   StageKind stage) {
    const auto declared = stage == StageKind::Vertex ? &Member::vertex_type : &Member::fragment_type;
    const auto place = places_.find(name);
    if (place == places_.end()) {
      auto made = member(name, type, count, false);
      if (!made) return std::move(made).error();
      (*made).*declared = type;
      append(*std::move(made));
      return std::nullopt;
    }

    Member& held = members_[place->second];
    const bool is_same = held.type == type && held.count == count;
    if (held.*declared) {  // twice in one stage
      return is_same || held.*declared == type ? std::nullopt : std::optional(conflict(held, type, count));
    }
    if (!is_same) {
      // The host fills what begins with "g_", and has to know one type for it.
      const bool can_widen =
          !held.count && !count && is_float_vector(held.type) && is_float_vector(type) && !name.starts_with("g_");
      if (!can_widen) return conflict(held, type, count);
      if (width_of(type) > width_of(held.type)) {
        auto wider = member(name, type, std::nullopt, false);
        if (!wider) return std::move(wider).error();
        wider->vertex_type = held.vertex_type;
        wider->fragment_type = held.fragment_type;
        held = *std::move(wider);
      }
    }
    held.*declared = type;
    return std::nullopt;
  }

  static LegalizeError conflict(const Member& held, const UniformType& type, std::optional<std::uint32_t> count) {
    return {error::Uniform{uniforms::Conflict{held.name, describe(held.type, held.count), describe(type, count)}}};
  }

  void append(Member member) {
    places_.emplace(member.name, members_.size());
    members_.push_back(std::move(member));
  }

  std::vector<Member> members_;
  TextMap<std::size_t> places_;  // in `members_`
};

}  // namespace

Result<std::vector<Member>, LegalizeError> plan_block(const StageDecls* vertex, const StageDecls* fragment,
                                                      const ExtraMembers& extra) {
  Planner planner;
  for (const StageDecls* stage : {vertex, fragment})
    if (stage)
      if (auto failure = planner.add_stage(*stage)) return *std::move(failure);
  for (const auto& [name, type] : extra)
    if (auto failure = planner.add_plane(name, type)) return *std::move(failure);
  return std::move(planner).take();
}

std::string describe(const UniformType& type, std::optional<std::uint32_t> count) {
  return name_of(type) + (count ? '[' + std::to_string(*count) + ']' : "");
}

std::string block_declaration(const std::vector<Member>& members, std::uint32_t binding) {
  std::string text = "layout(std140, set = 0, binding = " + std::to_string(binding) + ") uniform GlobalUniforms {\n";
  for (const Member& member : members) {
    text += "    " + member.block_type + ' ' + member.name;
    if (member.count) text += '[' + std::to_string(*member.count) + ']';
    text += ";\n";
  }
  return text + "};\n";
}

}  // namespace xlat::legalize::block
