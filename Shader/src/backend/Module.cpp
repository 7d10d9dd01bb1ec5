#define SPV_ENABLE_UTILITY_CODE
#include "backend/Module.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <tuple>
#include <unordered_map>

namespace xlat::moduleir {
namespace {

constexpr std::size_t kHeaderWords = 5;
constexpr std::uint32_t kWhole = std::numeric_limits<std::uint32_t>::max();  // in place of a member

std::string_view literal_text(std::span<const std::uint32_t> words) {
  const char* text = reinterpret_cast<const char*>(words.data());
  return {text, strnlen(text, words.size_bytes())};
}

std::size_t literal_words(std::string_view text) { return text.size() / sizeof(std::uint32_t) + 1; }

const auto name_order = [](const auto& name) { return std::tuple(name.id, name.member); };
const auto decoration_order = [](const auto& entry) { return std::tuple(entry.id, entry.member, entry.decoration); };

}  // namespace

Module::Module(std::vector<std::uint32_t> words, std::span<const language::Declared> declared)
    : words_(std::move(words)) {
  read_instructions();
  read_globals(declared);
  read_functions();
}

void Module::read_instructions() {
  definitions_.resize(words_.size() > kHeaderWords ? words_[3] : 0);
  instructions_.reserve(words_.size() / 4);
  const std::span<const std::uint32_t> words(words_);
  for (std::size_t at = kHeaderWords; at < words.size(); at += words[at] >> 16) {
    Instruction instruction{.op = static_cast<spv::Op>(words[at] & 0xFFFF)};
    instruction.operands = words.subspan(at + 1, (words[at] >> 16) - 1);
    bool has_result = false;
    bool has_type = false;
    spv::HasResultAndType(instruction.op, &has_result, &has_type);
    if (has_type) {
      instruction.type = instruction[0];
      instruction.operands = instruction.operands.subspan(1);
    }
    if (has_result) {
      instruction.result = instruction[0];
      instruction.operands = instruction.operands.subspan(1);
    }
    const auto& operands = instruction.operands;

    if (instruction.op == spv::Op::OpName) {
      names_.push_back({operands[0], kWhole, literal_text(operands.subspan(1))});
    } else if (instruction.op == spv::Op::OpMemberName) {
      names_.push_back({operands[0], operands[1], literal_text(operands.subspan(2))});
    } else if (instruction.op == spv::Op::OpDecorate) {
      decorations_.push_back(
          {operands[0], kWhole, static_cast<spv::Decoration>(operands[1]), operands.size() > 2 ? operands[2] : 0});
    } else if (instruction.op == spv::Op::OpMemberDecorate) {
      decorations_.push_back(
          {operands[0], operands[1], static_cast<spv::Decoration>(operands[2]), operands.size() > 3 ? operands[3] : 0});
    } else if (instruction.op == spv::Op::OpEntryPoint) {
      const auto model = static_cast<spv::ExecutionModel>(operands[0]);
      const std::string_view name = literal_text(operands.subspan(2));
      entry_points_.push_back(
          {model == spv::ExecutionModel::Vertex ? request::StageKind::Vertex : request::StageKind::Fragment,
           operands[1], name, operands.subspan(2 + literal_words(name))});
    } else {
      instructions_.push_back(instruction);
      if (instruction.result != 0) definitions_[instruction.result] = static_cast<std::uint32_t>(instructions_.size());
    }
  }
  std::ranges::stable_sort(names_, {}, name_order);
  std::ranges::stable_sort(decorations_, {}, decoration_order);
}

void Module::read_globals(std::span<const language::Declared> declared) {
  for (const Instruction& instruction : instructions_) {
    if (instruction.op == spv::Op::OpFunction) break;
    if (instruction.op != spv::Op::OpVariable) continue;
    Global global{.id = instruction.result, .storage = static_cast<spv::StorageClass>(instruction[0])};
    global.type = definition(instruction.type)[1];
    global.name = name(global.id);
    if (const auto binding = decoration(global.id, spv::Decoration::Binding))
      global.binding = {decoration(global.id, spv::Decoration::DescriptorSet).value_or(0), *binding};
    globals_.push_back(global);
  }

  // The compiler lists globals as it meets them in the code, and gives binding 0 to one that was declared without.
  std::unordered_map<std::string_view, std::size_t> places;
  for (std::size_t i = 0; i < declared.size(); ++i) places.emplace(declared[i].name, i);
  const auto place_of = [&](const Global& global) {
    const auto found = places.find(global.name.empty() ? name(global.type) : global.name);
    return found == places.end() ? declared.size() : found->second;
  };
  std::ranges::stable_sort(globals_, {}, place_of);
  for (Global& global : globals_) {
    places_.emplace(global.id, places_.size());
    const std::size_t place = place_of(global);
    if (place < declared.size() && !declared[place].has_binding) global.binding.reset();
  }
}

void Module::read_functions() {
  const std::span<const Instruction> all(instructions_);
  std::size_t block_start = 0;
  for (std::size_t i = 0; i < all.size(); ++i) {
    switch (all[i].op) {
      case spv::Op::OpFunction:
        places_.emplace(all[i].result, functions_.size());
        functions_.push_back({.id = all[i].result});
        break;
      case spv::Op::OpFunctionParameter:
        functions_.back().parameters.push_back(all[i].result);
        break;
      case spv::Op::OpLabel:
        functions_.back().blocks.push_back({.label = all[i].result});
        block_start = i + 1;
        break;
      case spv::Op::OpBranch:
      case spv::Op::OpBranchConditional:
      case spv::Op::OpSwitch:
      case spv::Op::OpReturn:
      case spv::Op::OpReturnValue:
      case spv::Op::OpKill:
      case spv::Op::OpTerminateInvocation:
      case spv::Op::OpUnreachable:
        functions_.back().blocks.back().instructions = all.subspan(block_start, i + 1 - block_start);
        break;
      default:
        break;
    }
  }
}

const Instruction& Module::definition(Id id) const {
  static constexpr Instruction nothing{};
  return id < definitions_.size() && definitions_[id] != 0 ? instructions_[definitions_[id] - 1] : nothing;
}

const Function* Module::function(Id id) const {
  return definition(id).op == spv::Op::OpFunction ? &functions_[places_.at(id)] : nullptr;
}

const Global* Module::global(Id id) const {
  const auto place = places_.find(id);
  return place != places_.end() && definition(id).op == spv::Op::OpVariable ? &globals_[place->second] : nullptr;
}

std::string_view Module::name(Id id) const { return find_name(id, kWhole); }

std::string_view Module::member_name(Id structure, std::uint32_t member) const { return find_name(structure, member); }

std::string_view Module::find_name(Id id, std::uint32_t member) const {
  const auto found = std::ranges::lower_bound(names_, std::tuple(id, member), {}, name_order);
  return found != names_.end() && found->id == id && found->member == member ? found->text : std::string_view();
}

std::optional<std::uint32_t> Module::decoration(Id id, spv::Decoration decoration) const {
  return find_decoration(id, kWhole, decoration);
}

std::optional<std::uint32_t> Module::member_decoration(Id structure, std::uint32_t member,
                                                       spv::Decoration decoration) const {
  return find_decoration(structure, member, decoration);
}

std::optional<std::uint32_t> Module::find_decoration(Id id, std::uint32_t member, spv::Decoration decoration) const {
  const std::tuple wanted(id, member, decoration);
  const auto found = std::ranges::lower_bound(decorations_, wanted, {}, decoration_order);
  return found != decorations_.end() && decoration_order(*found) == wanted ? std::optional(found->value) : std::nullopt;
}

std::optional<std::uint32_t> Module::constant(Id id) const {
  const Instruction& value = definition(id);
  if (value.op != spv::Op::OpConstant || definition(value.type).op != spv::Op::OpTypeInt) return std::nullopt;
  return value[0];
}

}  // namespace xlat::moduleir
