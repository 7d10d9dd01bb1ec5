#include "pipeline/HostNames.h"

#include <algorithm>
#include <string>
#include <utility>

namespace xlat::pipeline {
namespace {

using dialect::ty::Ty;

// The block that holds every uniform of the program; null when the stage uses none.
reflection::UniformBlock* uniforms_of(reflection::Reflection& stage) {
  const auto block = std::ranges::find(stage.uniform_blocks, "GlobalUniforms", &reflection::UniformBlock::name);
  return block == stage.uniform_blocks.end() ? nullptr : &*block;
}

}  // namespace

void correct_element_counts(reflection::Reflection& stage, const legalize::ProgramLayout& layout) {
  reflection::UniformBlock* block = uniforms_of(stage);
  if (!block || !layout.block) return;
  // By their order, which both stages share. Their names can differ from stage to stage.
  for (std::size_t i = 0; i < std::min(block->members.size(), layout.block->members.size()); ++i) {
    const Ty& declared = layout.block->members[i].type;
    if (declared.is(Ty::Tag::Matrix) && declared.rows == 2) block->members[i].element_count = declared.cols * 2u;
  }
}

void restore_uniform_names(reflection::Reflection& stage, const dialect::convert::Renames& names) {
  if (names.empty()) return;
  const auto restore = [&](std::string& name) {
    if (const auto found = names.find(name); found != names.end()) name = found->second;
  };
  if (reflection::UniformBlock* block = uniforms_of(stage))
    for (reflection::BlockMember& member : block->members) restore(member.name);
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
