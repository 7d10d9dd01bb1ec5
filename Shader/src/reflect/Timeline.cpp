#include "reflect/Timeline.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

#include "backend/Resources.h"

namespace xlat::reflect::coverage {
namespace {

using moduleir::Block;
using moduleir::Function;
using moduleir::Id;
using moduleir::Instruction;
using spv::Op;

// The block after the branch or loop that this one opens, or 0.
Id merge_of(const Block& block) {
  if (block.instructions.size() < 2) return 0;
  const Instruction& merge = block.instructions[block.instructions.size() - 2];
  return merge.op == Op::OpSelectionMerge || merge.op == Op::OpLoopMerge ? merge[0] : 0;
}

bool is_loop(const Block& block) {
  return block.instructions.size() >= 2 && block.instructions[block.instructions.size() - 2].op == Op::OpLoopMerge;
}

std::vector<Id> successors_of(const Block& block) {
  const Instruction& end = block.instructions.back();
  switch (end.op) {
    case Op::OpBranch:
      return {end[0]};
    case Op::OpBranchConditional:
      return {end[1], end[2]};
    case Op::OpSwitch: {
      std::vector<Id> targets{end[1]};
      for (std::size_t i = 3; i < end.operands.size(); i += 2) targets.push_back(end[i]);
      return targets;
    }
    default:
      return {};
  }
}

}  // namespace

std::optional<Timeline> Timeline::of(const moduleir::Module& module, Id entry_function) {
  Timeline timeline(module, entry_function);
  for (const Function& function : module.functions())
    if (!timeline.record(function)) return std::nullopt;
  return timeline;
}

bool Timeline::record(const Function& function) {
  std::unordered_map<Id, const Block*> blocks;
  for (const Block& block : function.blocks) blocks.emplace(block.label, &block);
  std::unordered_set<Id> seen;
  Place place{.function = function.id};

  const auto record_all = [&](const Block& block) {
    for (const Instruction& instruction : block.instructions) {
      if (!record(instruction, place)) return false;
      if (place.is_top_level) ++place.index;
    }
    return true;
  };
  const auto record_inside = [&](const Block& opening, Id merge) {
    place.is_top_level = false;
    if (is_loop(opening) && !record_all(opening)) return false;
    std::vector<Id> waiting = successors_of(opening);
    while (!waiting.empty()) {
      const Id label = waiting.back();
      waiting.pop_back();
      if (label == merge || !seen.insert(label).second) continue;
      if (!record_all(*blocks.at(label))) return false;
      for (const Id next : successors_of(*blocks.at(label))) waiting.push_back(next);
    }
    ++place.index;
    return true;
  };

  for (const Block* block = &function.blocks.front(); block && seen.insert(block->label).second;) {
    place.is_top_level = true;
    if (!is_loop(*block) && !record_all(*block)) return false;
    Id next = merge_of(*block);
    if (next != 0) {
      if (!record_inside(*block, next)) return false;
    } else if (block->instructions.back().op == Op::OpBranch) {
      next = block->instructions.back()[0];
    }
    block = next == 0 ? nullptr : blocks.at(next);
  }

  // Code that nothing leads to still counts as a second write.
  place.is_top_level = false;
  for (const Block& block : function.blocks)
    if (!seen.contains(block.label) && !record_all(block)) return false;
  return true;
}

bool Timeline::record(const Instruction& instruction, Place place) {
  switch (instruction.op) {
    case Op::OpLoad:
      loads_[instruction.result] = place;
      return true;
    case Op::OpStore:
      return record_write(instruction[0], instruction[1], place);
    case Op::OpFunctionCall:
      calls_[instruction[0]].push_back(place);
      return record_passed(instruction.operands.subspan(1), place);
    case Op::OpExtInst:
      return record_passed(instruction.operands.subspan(2), place);
    case Op::OpReturn:
    case Op::OpReturnValue:
    case Op::OpKill:
    case Op::OpTerminateInvocation:
    case Op::OpDemoteToHelperInvocation: {
      const auto exit = first_exits_.try_emplace(place.function, place.index).first;
      exit->second = std::min(exit->second, place.index);
      return true;
    }
    case Op::OpNop:
    case Op::OpBranch:
    case Op::OpBranchConditional:
    case Op::OpSwitch:
    case Op::OpSelectionMerge:
    case Op::OpLoopMerge:
    case Op::OpUnreachable:
    case Op::OpControlBarrier:
    case Op::OpMemoryBarrier:
    case Op::OpImageWrite:
      return true;
    default:
      return instruction.result != 0 && !moduleir::is_atomic(instruction.op);
  }
}

// Whoever gets a pointer may write through it.
bool Timeline::record_passed(std::span<const Id> arguments, Place place) {
  return std::ranges::all_of(arguments, [&](Id argument) {
    const bool is_pointer = module_->definition(module_->definition(argument).type).op == Op::OpTypePointer;
    return !is_pointer || record_write(argument, 0, place);
  });
}

bool Timeline::record_write(Id pointer, Id value, Place place) {
  if (module_->definition(moduleir::base_of(*module_, pointer)).op != Op::OpVariable) return true;
  const auto target = target_of(pointer);
  if (!target) return false;
  writes_[target->variable].push_back({place, target->is_whole ? value : 0});
  return true;
}

std::optional<Timeline::Target> Timeline::target_of(Id pointer) const {
  const Id base = moduleir::base_of(*module_, pointer);
  const moduleir::Global* global = module_->global(base);
  const bool has_built_in_members = global && global->storage == spv::StorageClass::Output &&
                                    module_->member_decoration(global->type, 0, spv::Decoration::BuiltIn);
  if (!has_built_in_members) return Target{{base}, pointer == base};
  const Instruction& access = module_->definition(pointer);
  if (pointer == base || access[0] != base) return std::nullopt;
  const auto member = module_->constant(access[1]);
  if (!member) return std::nullopt;
  return Target{{base, *member}, access.operands.size() == 2};
}

std::optional<Variable> Timeline::variable(Id pointer) const {
  const Instruction& base = module_->definition(moduleir::base_of(*module_, pointer));
  if (base.op != Op::OpVariable) return std::nullopt;
  const auto storage = static_cast<spv::StorageClass>(base[0]);
  if (storage != spv::StorageClass::Private && storage != spv::StorageClass::Function &&
      storage != spv::StorageClass::Output)
    return std::nullopt;
  const auto target = target_of(pointer);
  return target && target->is_whole ? std::optional(target->variable) : std::nullopt;
}

bool Timeline::reached(Place place) const {
  const auto exit = first_exits_.find(place.function);
  return exit == first_exits_.end() || exit->second >= place.index;
}

std::optional<Timeline::Place> Timeline::single_call(Id function) const {
  const auto calls = calls_.find(function);
  if (calls == calls_.end() || calls->second.size() != 1) return std::nullopt;
  const Place call = calls->second.front();
  return call.is_top_level && reached(call) ? std::optional(call) : std::nullopt;
}

std::optional<Id> Timeline::at_load(Id load, Variable variable) const {
  const Place point = loads_.at(load);
  return point.is_top_level ? stored(point, variable) : std::nullopt;
}

std::optional<Id> Timeline::at_end(Variable variable) const {
  return stored({entry_, std::numeric_limits<std::uint32_t>::max(), true}, variable);
}

std::optional<Id> Timeline::stored(Place point, Variable variable) const {
  const auto writes = writes_.find(variable);
  if (writes == writes_.end() || writes->second.size() != 1) return std::nullopt;
  const auto& [write, value] = writes->second.front();
  if (!write.is_top_level || value == 0 || !reached(write)) return std::nullopt;

  const auto value_if = [&, id = value](bool before) { return before ? std::optional(id) : std::nullopt; };
  if (write.function == point.function) return value_if(write.index < point.index);
  if (write.function != entry_) {
    const auto call = single_call(write.function);
    if (call && call->function == point.function) return value_if(call->index < point.index);
  }
  if (point.function != entry_) {
    const auto call = single_call(point.function);
    if (call && call->function == write.function) return value_if(write.index < call->index);
  }
  return std::nullopt;
}

}  // namespace xlat::reflect::coverage
