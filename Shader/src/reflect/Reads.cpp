#include "reflect/Reads.h"

#include <unordered_map>
#include <utility>
#include <vector>

#include "backend/Resources.h"

namespace xlat::reflect::reads {
namespace {

using moduleir::Id;
using moduleir::Instruction;
using moduleir::is_access;
using moduleir::Module;
using spv::Op;

bool between(Op op, Op first, Op last) { return op >= first && op <= last; }

// Instructions whose operands are all values that the result is computed from.
bool is_plain(Op op) {
  return op == Op::OpCopyObject || op == Op::OpCopyLogical || op == Op::OpCompositeConstruct || op == Op::OpTranspose ||
         op == Op::OpVectorExtractDynamic || op == Op::OpVectorInsertDynamic || op == Op::OpSampledImage ||
         op == Op::OpImage || between(op, Op::OpImageQuerySizeLod, Op::OpImageQuerySamples) ||
         between(op, Op::OpConvertFToU, Op::OpBitcast) || between(op, Op::OpSNegate, Op::OpSMulExtended) ||
         between(op, Op::OpAny, Op::OpFUnordGreaterThanEqual) || between(op, Op::OpShiftRightLogical, Op::OpBitCount) ||
         between(op, Op::OpDPdx, Op::OpFwidthCoarse);
}

// For an image access, the operand that is a mask and no value.
std::optional<std::size_t> image_mask(Op op) {
  switch (op) {
    case Op::OpImageSampleImplicitLod:
    case Op::OpImageSampleExplicitLod:
    case Op::OpImageSampleProjImplicitLod:
    case Op::OpImageSampleProjExplicitLod:
    case Op::OpImageFetch:
    case Op::OpImageRead:
      return 2;
    case Op::OpImageSampleDrefImplicitLod:
    case Op::OpImageSampleDrefExplicitLod:
    case Op::OpImageSampleProjDrefImplicitLod:
    case Op::OpImageSampleProjDrefExplicitLod:
    case Op::OpImageGather:
    case Op::OpImageDrefGather:
      return 3;
    default:
      return std::nullopt;
  }
}

// Follows every value that matters back to where it comes from. It starts with what leaves the stage and with what
// steers it, and visits each value and each variable once.
class Analysis {
 public:
  explicit Analysis(const Module& module)
      : module_(module), live_values_(module.bound()), live_variables_(module.bound()), wholly_read_(module.bound()) {}

  bool run(Id entry_function) {
    for (const moduleir::Global& global : module_.globals())
      if (global.storage == spv::StorageClass::Output) need_variable(global.id);
    std::vector<Id> functions{entry_function};
    std::set<Id> seen;
    while (!functions.empty()) {
      const Id next = functions.back();
      functions.pop_back();
      if (seen.insert(next).second && !gather(next, functions)) return false;
    }
    while (!values_.empty() || !variables_.empty()) {
      if (!variables_.empty()) {
        const Id variable = variables_.back();
        variables_.pop_back();
        follow_variable(variable);
      } else {
        const Id value = values_.back();
        values_.pop_back();
        if (!follow_value(module_.definition(value))) return false;
      }
    }
    return true;
  }

  std::optional<std::set<std::string>> names() const {
    std::set<std::string> names;
    for (const moduleir::Global& global : module_.globals()) {
      if (global.storage != spv::StorageClass::Uniform) continue;
      const auto members = read_members_.find(global.id);
      const bool wholly = wholly_read_[global.id];
      if (!wholly && members == read_members_.end()) continue;
      const Instruction& type = module_.definition(global.type);
      if (type.op != Op::OpTypeStruct) return std::nullopt;
      for (std::uint32_t member = 0; member < type.operands.size(); ++member) {
        if (!wholly && !members->second.contains(member)) continue;
        const std::string_view name = module_.member_name(global.type, member);
        if (name.empty()) return std::nullopt;
        names.emplace(name);
      }
    }
    return names;
  }

 private:
  void need_value(Id value) {
    if (live_values_[value]) return;
    live_values_[value] = true;
    values_.push_back(value);
  }
  void need_variable(Id variable) {
    if (live_variables_[variable]) return;
    live_variables_[variable] = true;
    variables_.push_back(variable);
  }
  void need_values(std::span<const std::uint32_t> values) {
    for (const Id value : values) need_value(value);
  }

  // Records where the function's stores, calls and returns go, and what steers it.
  bool gather(Id id, std::vector<Id>& called) {
    const moduleir::Function* function = module_.function(id);
    if (!function) return false;
    for (const moduleir::Block& block : function->blocks) {
      for (const Instruction& instruction : block.instructions) {
        switch (instruction.op) {
          case Op::OpStore:
            add_store(instruction[0], instruction[1]);
            break;
          case Op::OpExtInst:
            // The fraction of modf and the mantissa of frexp come back, their other half goes through a pointer.
            for (const Id operand : instruction.operands.subspan(2))
              if (is_pointer(operand)) add_store(operand, instruction.result);
            break;
          case Op::OpBranchConditional:
          case Op::OpSwitch:
            need_value(instruction[0]);
            break;
          case Op::OpReturnValue:
            returns_[id].push_back(instruction[0]);
            break;
          case Op::OpFunctionCall: {
            const moduleir::Function* callee = module_.function(instruction[0]);
            if (!callee) return false;
            called.push_back(callee->id);
            for (std::size_t i = 0; i < callee->parameters.size(); ++i) {
              const Id argument = instruction[i + 1];
              arguments_[callee->parameters[i]].push_back(argument);
              if (is_pointer(argument))
                passed_to_[moduleir::base_of(module_, argument)].push_back(callee->parameters[i]);
            }
            break;
          }
          case Op::OpNop:
          case Op::OpBranch:
          case Op::OpSelectionMerge:
          case Op::OpLoopMerge:
          case Op::OpReturn:
          case Op::OpKill:
          case Op::OpTerminateInvocation:
          case Op::OpUnreachable:
          case Op::OpControlBarrier:
          case Op::OpMemoryBarrier:
            break;
          default:
            if (instruction.result == 0 || moduleir::is_atomic(instruction.op)) return false;
        }
      }
    }
    return true;
  }

  void add_store(Id pointer, Id value) { stores_[moduleir::base_of(module_, pointer)].push_back({pointer, value}); }

  bool is_pointer(Id value) const { return module_.definition(module_.definition(value).type).op == Op::OpTypePointer; }

  // Whatever picks the place that a pointer leads to matters as much as the place.
  Id need_indices(Id pointer) {
    while (true) {
      const Instruction& access = module_.definition(pointer);
      if (access.op != Op::OpCopyObject && !is_access(access.op)) return pointer;
      need_values(access.operands.subspan(1));
      pointer = access[0];
    }
  }

  void read(Id pointer) {
    const Id base = need_indices(pointer);
    const moduleir::Global* global = module_.global(base);
    if (!global || global->storage != spv::StorageClass::Uniform) return need_variable(base);
    const Instruction* access = &module_.definition(pointer);
    while (access->result != base && (*access)[0] != base) access = &module_.definition((*access)[0]);
    const auto member = is_access(access->op) ? module_.constant((*access)[1]) : std::nullopt;
    if (member)
      read_members_[base].insert(*member);
    else
      wholly_read_[base] = true;
  }

  void follow_variable(Id variable) {
    for (const auto& [pointer, value] : stores_[variable]) {
      need_indices(pointer);
      need_value(value);
    }
    for (const Id parameter : passed_to_[variable]) need_variable(parameter);
    for (const Id argument : arguments_[variable]) need_variable(need_indices(argument));
  }

  bool follow_value(const Instruction& value) {
    const auto& operands = value.operands;
    if (is_plain(value.op)) {
      need_values(operands);
      return true;
    }
    if (const auto mask = image_mask(value.op)) {
      for (std::size_t i = 0; i < operands.size(); ++i)
        if (i != *mask) need_value(operands[i]);
      return true;
    }
    switch (value.op) {
      case Op::OpConstant:
      case Op::OpConstantTrue:
      case Op::OpConstantFalse:
      case Op::OpConstantNull:
      case Op::OpConstantComposite:
      case Op::OpSpecConstant:
      case Op::OpSpecConstantTrue:
      case Op::OpSpecConstantFalse:
      case Op::OpSpecConstantComposite:
      case Op::OpUndef:
        return true;
      case Op::OpLoad:
        read(operands[0]);
        return true;
      case Op::OpAccessChain:
      case Op::OpInBoundsAccessChain:
      case Op::OpVariable:
        read(value.result);
        return true;
      case Op::OpFunctionParameter:
        if (is_pointer(value.result)) need_variable(value.result);
        need_values(arguments_[value.result]);
        return true;
      case Op::OpFunctionCall:
        need_values(returns_[operands[0]]);
        return true;
      case Op::OpExtInst:
        need_values(operands.subspan(2));
        return true;
      case Op::OpCompositeExtract:
        need_value(operands[0]);
        return true;
      case Op::OpCompositeInsert:
      case Op::OpVectorShuffle:
        need_values(operands.first(2));
        return true;
      case Op::OpPhi:
        for (std::size_t i = 0; i < operands.size(); i += 2) need_value(operands[i]);
        return true;
      default:
        return false;
    }
  }

  const Module& module_;
  std::vector<bool> live_values_;
  std::vector<bool> live_variables_;
  std::vector<Id> values_;  // found to matter, not yet followed
  std::vector<Id> variables_;

  std::unordered_map<Id, std::vector<std::pair<Id, Id>>> stores_;  // by variable or parameter: pointer and value
  std::unordered_map<Id, std::vector<Id>> returns_;                // by function
  std::unordered_map<Id, std::vector<Id>> arguments_;              // by parameter
  std::unordered_map<Id, std::vector<Id>> passed_to_;              // by variable: the parameters it is passed for

  std::unordered_map<Id, std::set<std::uint32_t>> read_members_;  // by block
  std::vector<bool> wholly_read_;
};

}  // namespace

std::optional<std::set<std::string>> read_members(const Module& module, Id entry_function) {
  Analysis analysis(module);
  if (!analysis.run(entry_function)) return std::nullopt;
  return analysis.names();
}

}  // namespace xlat::reflect::reads
