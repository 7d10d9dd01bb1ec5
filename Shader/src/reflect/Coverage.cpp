#include "reflect/Coverage.h"

#include <algorithm>
#include <bit>
#include <string>
#include <unordered_map>
#include <vector>

#include "backend/Resources.h"
#include "reflect/Timeline.h"

namespace xlat::reflect::coverage {
namespace {

using moduleir::Id;
using moduleir::Instruction;
using moduleir::is_access;
using moduleir::Module;
using reflection::ColourProduct;
using spv::Op;

constexpr unsigned kDeepest = 64;
// A colour multiplied by itself again and again doubles its factors each time.
constexpr std::size_t kMostFactors = 64;
constexpr float kOne = 1.0f;

// 1 for a float, n for a vector of n floats, nothing for any other type.
std::optional<std::uint32_t> float_vector_len(const Module& module, Id type) {
  const Instruction* definition = &module.definition(type);
  std::uint32_t length = 1;
  if (definition->op == Op::OpTypeVector) {
    length = (*definition)[1];
    definition = &module.definition((*definition)[0]);
  }
  return definition->op == Op::OpTypeFloat && (*definition)[0] == 32 ? std::optional(length) : std::nullopt;
}

// One number of a vector: a component of the vertex input at a location, or the constant one.
struct Component {
  std::optional<std::uint32_t> location;  // none for the constant
  std::uint32_t index = 0;
  bool operator==(const Component&) const = default;
};
using Components = std::vector<Component>;

// By component: the factors whose product it is, or nothing known.
using Terms = std::vector<std::optional<ColourProduct>>;

// A pointer to a member of a uniform block, and the indices after the member's.
struct UniformAccess {
  Id structure = 0;
  std::uint32_t member = 0;
  Id type = 0;
  std::span<const Id> rest;
};

class Prover {
 public:
  Prover(const Module& module, const Timeline& timeline) : module_(module), timeline_(timeline) {}

  // Follows loads back to the expression that the value really comes from.
  std::optional<Id> resolve(Id value) const {
    for (unsigned depth = 0; depth <= kDeepest; ++depth) {
      const Instruction& load = module_.definition(value);
      if (load.op != Op::OpLoad) return value;
      const auto variable = timeline_.variable(load[0]);
      if (!variable) return value;
      const auto stored = timeline_.at_load(value, *variable);
      if (!stored) return std::nullopt;
      value = *stored;
    }
    return std::nullopt;
  }

  // What each number of the vector is, when all of them are known.
  std::optional<Components> components(Id value, unsigned depth = 0) {
    if (depth > kDeepest) return std::nullopt;
    if (const auto known = components_.find(value); known != components_.end()) return known->second;
    const auto resolved = resolve(value);
    auto result = resolved ? components_of(module_.definition(*resolved), depth + 1) : std::nullopt;
    return components_.emplace(value, std::move(result)).first->second;
  }

  // The name of the uniform 4×4 matrix that the value is.
  std::optional<std::string> matrix(Id value) const {
    const auto resolved = resolve(value);
    const Instruction& load = module_.definition(resolved.value_or(0));
    const auto uniform = load.op == Op::OpLoad ? uniform_access(load[0]) : std::nullopt;
    if (!uniform || !uniform->rest.empty()) return std::nullopt;
    const Instruction& type = module_.definition(uniform->type);
    if (type.op != Op::OpTypeMatrix || type[1] != 4 || float_vector_len(module_, type[0]) != 4) return std::nullopt;
    if (module_.member_decoration(uniform->structure, uniform->member, spv::Decoration::RowMajor)) return std::nullopt;
    return member_name(*uniform);
  }

  // Nothing when the value is no float or vector of floats.
  std::optional<Terms> terms(Id value, unsigned depth = 0) {
    const auto length = float_vector_len(module_, module_.definition(value).type);
    if (!length) return std::nullopt;
    const Terms open(*length);
    if (depth > kDeepest) return open;
    if (const auto known = terms_.find(value); known != terms_.end()) return known->second;
    const auto resolved = resolve(value);
    auto result = resolved ? terms_of(module_.definition(*resolved), depth + 1) : std::nullopt;
    if (!result || result->size() != *length) result = open;
    return terms_.emplace(value, *std::move(result)).first->second;
  }

 private:
  std::optional<Components> components_of(const Instruction& value, unsigned depth) {
    const auto part = [](const std::optional<Components>& whole, std::uint32_t index) -> std::optional<Components> {
      if (!whole || index >= whole->size()) return std::nullopt;
      return Components{(*whole)[index]};
    };
    switch (value.op) {
      case Op::OpConstant:
        if (float_vector_len(module_, value.type) != 1 || value[0] != std::bit_cast<std::uint32_t>(kOne))
          return std::nullopt;
        return Components{{}};
      case Op::OpConstantComposite:
      case Op::OpCompositeConstruct:
        return concatenate(value.operands, depth);
      case Op::OpCompositeExtract:
        return value.operands.size() == 2 ? part(components(value[0], depth), value[1]) : std::nullopt;
      case Op::OpVectorShuffle: {
        const auto both = concatenate(value.operands.first(2), depth);
        if (!both) return std::nullopt;
        Components picked;
        for (const std::uint32_t index : value.operands.subspan(2)) {
          if (index >= both->size()) return std::nullopt;
          picked.push_back((*both)[index]);
        }
        return picked;
      }
      case Op::OpLoad:
        return loaded_components(value, depth);
      default:
        return std::nullopt;
    }
  }

  std::optional<Components> concatenate(std::span<const Id> values, unsigned depth) {
    Components all;
    for (const Id value : values) {
      const auto next = components(value, depth);
      if (!next) return std::nullopt;
      all.insert(all.end(), next->begin(), next->end());
    }
    return all;
  }

  std::optional<Components> loaded_components(const Instruction& load, unsigned depth) {
    const Instruction& access = module_.definition(load[0]);
    const auto index = is_access(access.op) && access.operands.size() == 2 ? module_.constant(access[1]) : std::nullopt;
    std::optional<Components> whole;
    if (const moduleir::Global* input = module_.global(index ? access[0] : load[0]);
        input && input->storage == spv::StorageClass::Input) {
      const auto location = module_.decoration(input->id, spv::Decoration::Location);
      const auto length = float_vector_len(module_, input->type);
      if (!location || !length) return std::nullopt;
      whole.emplace();
      for (std::uint32_t i = 0; i < *length; ++i) whole->push_back({*location, i});
    } else if (const auto variable = index ? timeline_.variable(access[0]) : std::nullopt) {
      if (const auto stored = timeline_.at_load(load.result, *variable)) whole = components(*stored, depth);
    }
    if (!whole || !index) return whole;
    return *index < whole->size() ? std::optional(Components{(*whole)[*index]}) : std::nullopt;
  }

  std::optional<UniformAccess> uniform_access(Id pointer) const {
    const Instruction& access = module_.definition(pointer);
    if (!is_access(access.op)) return std::nullopt;
    const moduleir::Global* block = module_.global(access[0]);
    if (!block || block->storage != spv::StorageClass::Uniform) return std::nullopt;
    const Instruction& structure = module_.definition(block->type);
    const auto member = module_.constant(access[1]);
    if (structure.op != Op::OpTypeStruct || !member || *member >= structure.operands.size()) return std::nullopt;
    return UniformAccess{block->type, *member, structure[*member], access.operands.subspan(2)};
  }

  std::optional<std::string> member_name(const UniformAccess& uniform) const {
    const std::string_view name = module_.member_name(uniform.structure, uniform.member);
    return name.empty() ? std::nullopt : std::optional(std::string(name));
  }

  std::optional<Terms> terms_of(const Instruction& value, unsigned depth) {
    switch (value.op) {
      case Op::OpConstant:
        return Terms{ColourProduct{value[0]}};
      case Op::OpConstantNull:
        return Terms(float_vector_len(module_, value.type).value_or(0), ColourProduct{std::uint32_t{0}});
      case Op::OpConstantComposite:
      case Op::OpCompositeConstruct:
        return concatenate_terms(value.operands, depth);
      case Op::OpCompositeExtract: {
        const auto whole = value.operands.size() == 2 ? terms(value[0], depth) : std::nullopt;
        return whole && value[1] < whole->size() ? std::optional(Terms{(*whole)[value[1]]}) : std::nullopt;
      }
      case Op::OpVectorShuffle: {
        const auto both = concatenate_terms(value.operands.first(2), depth);
        Terms picked;
        for (const std::uint32_t index : value.operands.subspan(2)) {
          if (!both || index >= both->size()) return std::nullopt;
          picked.push_back((*both)[index]);
        }
        return picked;
      }
      case Op::OpLoad:
        return loaded_terms(value, depth);
      case Op::OpFMul:
      case Op::OpVectorTimesScalar:
        return multiply(terms(value[0], depth), terms(value[1], depth));
      default:
        return std::nullopt;
    }
  }

  std::optional<Terms> concatenate_terms(std::span<const Id> values, unsigned depth) {
    Terms all;
    for (const Id value : values) {
      const auto next = terms(value, depth);
      if (!next) return std::nullopt;
      all.insert(all.end(), next->begin(), next->end());
    }
    return all;
  }

  static std::optional<Terms> multiply(const std::optional<Terms>& left, const std::optional<Terms>& right) {
    if (!left || !right) return std::nullopt;
    Terms products(std::max(left->size(), right->size()));
    for (std::size_t i = 0; i < products.size(); ++i) {
      const auto& a = (*left)[left->size() == 1 ? 0 : i];
      const auto& b = (*right)[right->size() == 1 ? 0 : i];
      if (!a || !b || a->size() + b->size() > kMostFactors) continue;
      products[i] = a;
      products[i]->insert(products[i]->end(), b->begin(), b->end());
    }
    return products;
  }

  std::optional<Terms> loaded_terms(const Instruction& load, unsigned depth) {
    if (const auto uniform = uniform_access(load[0])) {
      const auto name = member_name(*uniform);
      const auto length = float_vector_len(module_, uniform->type);
      if (!name || !length) return std::nullopt;
      if (uniform->rest.empty()) {
        Terms all;
        for (std::uint32_t i = 0; i < *length; ++i)
          all.push_back(ColourProduct{reflection::UniformComponent{*name, i}});
        return all;
      }
      const auto component = uniform->rest.size() == 1 ? module_.constant(uniform->rest[0]) : std::nullopt;
      if (!component || *component >= *length) return std::nullopt;
      return Terms{ColourProduct{reflection::UniformComponent{*name, *component}}};
    }

    const Instruction& access = module_.definition(load[0]);
    if (!is_access(access.op) || access.operands.size() != 2) return std::nullopt;
    const auto index = module_.constant(access[1]);
    const auto variable = timeline_.variable(access[0]);
    const auto stored = index && variable ? timeline_.at_load(load.result, *variable) : std::nullopt;
    const auto whole = stored ? terms(*stored, depth) : std::nullopt;
    return whole && *index < whole->size() ? std::optional(Terms{(*whole)[*index]}) : std::nullopt;
  }

  const Module& module_;
  const Timeline& timeline_;
  std::unordered_map<Id, std::optional<Components>> components_;
  std::unordered_map<Id, Terms> terms_;
};

// The built-in output with this meaning, when the stage declares it as a member of its output block.
std::optional<Variable> built_in_output(const Module& module, spv::BuiltIn wanted) {
  for (const moduleir::Global& global : module.globals()) {
    if (global.storage != spv::StorageClass::Output) continue;
    const Instruction& type = module.definition(global.type);
    for (std::uint32_t member = 0; type.op == Op::OpTypeStruct && member < type.operands.size(); ++member)
      if (module.member_decoration(global.type, member, spv::Decoration::BuiltIn) == static_cast<std::uint32_t>(wanted))
        return Variable{global.id, member};
  }
  return std::nullopt;
}

const moduleir::Global* colour_output(const Module& module) {
  for (const moduleir::Global& global : module.globals())
    if (global.storage == spv::StorageClass::Output && module.decoration(global.id, spv::Decoration::Location) == 0 &&
        !module.decoration(global.id, spv::Decoration::Index))
      return &global;
  return nullptr;
}

}  // namespace

std::optional<reflection::PositionSource> vertex_position(const Module& module, const moduleir::EntryPoint& entry,
                                                          const InputNames& names) {
  const auto timeline = Timeline::of(module, entry.function);
  const auto position = built_in_output(module, spv::BuiltIn::Position);
  if (!timeline || !position) return std::nullopt;
  for (const spv::BuiltIn clipping : {spv::BuiltIn::ClipDistance, spv::BuiltIn::CullDistance})
    if (const auto output = built_in_output(module, clipping); output && timeline->is_written(*output))
      return std::nullopt;

  Prover prover(module, *timeline);
  const auto written = timeline->at_end(*position);
  auto value = written ? prover.resolve(*written) : std::nullopt;
  if (!value) return std::nullopt;
  reflection::PositionSource source;
  const Instruction& product = module.definition(*value);
  if (product.op == Op::OpMatrixTimesVector) {
    source.matrix = prover.matrix(product[0]);
    if (!source.matrix) return std::nullopt;
    value = product[1];
  }

  const auto components = prover.components(*value);
  if (!components || components->size() != 4 || !components->front().location) return std::nullopt;
  const std::uint32_t location = *components->front().location;
  if (*components != Components{{location, 0}, {location, 1}, {location, 2}, {}}) return std::nullopt;
  for (const moduleir::Global& global : module.globals()) {
    if (global.storage != spv::StorageClass::Input || global.name.empty() ||
        module.decoration(global.id, spv::Decoration::Location) != location)
      continue;
    source.input = names.author(global.name);
    return source;
  }
  return std::nullopt;
}

bool fragment_always_writes(const Module& module) {
  for (const moduleir::Function& function : module.functions())
    for (const moduleir::Block& block : function.blocks)
      for (const Instruction& instruction : block.instructions)
        if (instruction.op == Op::OpKill || instruction.op == Op::OpTerminateInvocation ||
            instruction.op == Op::OpDemoteToHelperInvocation)
          return false;
  for (const moduleir::Global& global : module.globals())
    if (global.storage == spv::StorageClass::Output &&
        module.decoration(global.id, spv::Decoration::BuiltIn) == static_cast<std::uint32_t>(spv::BuiltIn::SampleMask))
      return false;
  const moduleir::Global* colour = colour_output(module);
  return colour && float_vector_len(module, colour->type) == 4;
}

std::optional<reflection::FragmentColour> fragment_colour(const Module& module, const moduleir::EntryPoint& entry) {
  for (const moduleir::Global& global : module.globals())
    if (global.storage == spv::StorageClass::Output && module.decoration(global.id, spv::Decoration::Index))
      return std::nullopt;
  const moduleir::Global* colour = colour_output(module);
  const auto timeline = colour ? Timeline::of(module, entry.function) : std::nullopt;
  const auto written = timeline ? timeline->at_end({colour->id}) : std::nullopt;
  if (!written) return std::nullopt;
  const auto terms = Prover(module, *timeline).terms(*written);
  if (!terms || terms->size() != 4 || !terms->back()) return std::nullopt;
  reflection::FragmentColour result;
  std::ranges::copy(*terms, result.begin());
  return result;
}

}  // namespace xlat::reflect::coverage
