#include "backend/Sizes.h"

#include <algorithm>
#include <cstdint>
#include <unordered_map>
#include <vector>

namespace xlat::backend {
namespace {

using moduleir::Id;
using moduleir::Instruction;
using moduleir::Module;
using spv::Op;

constexpr std::uint64_t kMostNumbers = 65536;
constexpr std::uint32_t kMostBlockBytes = 65536;  // what every GPU can bind
constexpr unsigned kMostBranches = 800;           // in one function
// With every call unfolded, as drivers do it. A call weighs what the libraries spend on walking it.
constexpr std::uint64_t kMostSteps = 500000, kStepsOfACall = 50;

class Numbers {
 public:
  explicit Numbers(const Module& module) : module_(module) {}

  // How many numbers a value of the type holds; beyond the limit any count will do.
  std::uint64_t in(Id type) {
    const Instruction& definition = module_.definition(type);
    const auto capped = [](std::uint64_t count) { return std::min(count, kMostNumbers + 1); };
    switch (definition.op) {
      case Op::OpTypeVector:
      case Op::OpTypeMatrix:
        return definition[1] * in(definition[0]);
      case Op::OpTypeArray:
        return capped(module_.constant(definition[1]).value_or(0) * in(definition[0]));
      case Op::OpTypeStruct: {
        if (const auto known = structures_.find(type); known != structures_.end()) return known->second;
        std::uint64_t count = 0;
        for (const Id member : definition.operands) count = capped(count + in(member));
        return structures_[type] = count;
      }
      default:
        return 1;
    }
  }

 private:
  const Module& module_;
  std::unordered_map<Id, std::uint64_t> structures_;
};

// Callees first, on a stack of its own. The language has no recursion.
bool unfolds_too_far(const Module& module) {
  std::unordered_map<Id, std::uint64_t> steps;
  std::vector<std::pair<Id, bool>> open;  // with whether its callees are known
  for (const moduleir::EntryPoint& entry : module.entry_points()) open.emplace_back(entry.function, false);
  while (!open.empty()) {
    const auto [id, ready] = open.back();
    open.pop_back();
    const moduleir::Function* function = module.function(id);
    if (!function || (!ready && !steps.try_emplace(id, 0).second)) continue;
    if (!ready) open.emplace_back(id, true);
    std::uint64_t count = 0;
    for (const moduleir::Block& block : function->blocks) {
      count += block.instructions.size();
      for (const Instruction& instruction : block.instructions) {
        if (instruction.op != Op::OpFunctionCall) continue;
        if (ready)
          count += kStepsOfACall + steps[instruction[0]];
        else
          open.emplace_back(instruction[0], false);
      }
    }
    if (ready && (steps[id] = count) > kMostSteps) return true;
  }
  return false;
}

// Where the last member of a uniform block ends, or of a structure in one.
std::uint64_t end_of(const Module& module, Id structure) {
  const Instruction& definition = module.definition(structure);
  if (definition.op != Op::OpTypeStruct || definition.operands.empty()) return 0;
  const auto last = static_cast<std::uint32_t>(definition.operands.size() - 1);
  const std::uint64_t offset = module.member_decoration(structure, last, spv::Decoration::Offset).value_or(0);
  const Instruction& type = module.definition(definition[last]);
  switch (type.op) {
    case Op::OpTypeStruct:
      return offset + end_of(module, definition[last]);
    case Op::OpTypeArray:
      return offset + std::uint64_t{module.decoration(definition[last], spv::Decoration::ArrayStride).value_or(0)} *
                          module.constant(type[1]).value_or(0);
    case Op::OpTypeMatrix:
      return offset + type[1] * module.member_decoration(structure, last, spv::Decoration::MatrixStride).value_or(0);
    default:
      return offset + sizeof(float) * (type.op == Op::OpTypeVector ? type[1] : 1);
  }
}

}  // namespace

std::optional<std::string> find_excess(const Module& module) {
  Numbers numbers(module);
  std::uint64_t total = 0;
  for (const moduleir::Global& global : module.globals()) {
    if (global.storage == spv::StorageClass::Uniform) {
      // The numbers too: offsets and strides of an enormous block may have wrapped around.
      if (numbers.in(global.type) > kMostBlockBytes / sizeof(float) || end_of(module, global.type) > kMostBlockBytes)
        return "a uniform block of more than " + std::to_string(kMostBlockBytes) + " bytes";
    } else {
      total += numbers.in(global.type);
    }
  }
  for (const moduleir::Function& function : module.functions()) {
    unsigned branches = 0;
    for (const moduleir::Block& block : function.blocks) {
      for (const Instruction& instruction : block.instructions) {
        if (instruction.op == Op::OpSelectionMerge) branches += 1;
        if (instruction.op == Op::OpLoopMerge) branches += 2;
        if (instruction.op == Op::OpVariable) total += numbers.in(module.definition(instruction.type)[1]);
      }
    }
    if (branches > kMostBranches) return "a function of more than " + std::to_string(kMostBranches) + " branches";
  }
  if (unfolds_too_far(module)) return "more than " + std::to_string(kMostSteps) + " steps once its calls are unfolded";
  if (total > kMostNumbers) return "variables of more than " + std::to_string(kMostNumbers) + " numbers";
  return std::nullopt;
}

}  // namespace xlat::backend
