#include "pipeline/HostNames.h"

#include <algorithm>
#include <string>
#include <utility>

namespace xlat::pipeline {
namespace {

using dialect::ty::Ty;

// Applies to the members of the block that holds every uniform of the program.
template <class Change>
void for_each_member(reflection::Reflection& stage, Change change) {
  for (reflection::UniformBlock& block : stage.uniform_blocks)
    if (block.name == "GlobalUniforms")
      for (reflection::BlockMember& member : block.members) change(member);
}

}  // namespace

void correct_element_counts(reflection::Reflection& stage, const legalize::ProgramLayout& layout) {
  if (!layout.block) return;
  for_each_member(stage, [&](reflection::BlockMember& member) {
    const auto plan = std::ranges::find(layout.block->members, member.name, &legalize::block::BlockMemberPlan::name);
    if (plan != layout.block->members.end() && plan->type.is(Ty::Tag::Matrix) && plan->type.rows == 2)
      member.element_count = plan->type.cols * 2u;
  });
}

void restore_uniform_names(reflection::Reflection& stage, const dialect::convert::Renames& names) {
  if (names.empty()) return;
  const auto restore = [&](std::string& name) {
    if (const auto found = names.find(name); found != names.end()) name = found->second;
  };
  for_each_member(stage, [&](reflection::BlockMember& member) { restore(member.name); });
  if (stage.vertex_position && stage.vertex_position->matrix) restore(*stage.vertex_position->matrix);
  if (stage.read_uniforms) {
    std::set<std::string> restored;
    for (std::string name : *stage.read_uniforms) {
      restore(name);
      restored.insert(std::move(name));
    }
    stage.read_uniforms = std::move(restored);
  }
  if (!stage.fragment_colour) return;
  for (auto& channel : *stage.fragment_colour) {
    if (!channel) continue;
    for (reflection::ColourFactor& factor : *channel)
      if (auto* component = std::get_if<reflection::UniformComponent>(&factor)) restore(component->uniform);
  }
}

}  // namespace xlat::pipeline
