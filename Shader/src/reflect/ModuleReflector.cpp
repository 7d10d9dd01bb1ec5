#include "reflect/ModuleReflector.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "backend/Resources.h"
#include "backend/ShaderLanguage.h"
#include "base/Text.h"
#include "reflect/Coverage.h"
#include "reflect/Reads.h"

namespace xlat::reflect {
namespace {

using moduleir::Id;
using moduleir::Instruction;
using moduleir::Module;
using reflection::DescriptorKind;
using reflection::Dimension;
using reflection::Reflection;
using reflection::ReflectionError;
using reflection::VertexFormat;
using request::StageKind;
using spv::Op;

constexpr std::uint32_t kBlockAlignment = 16;

using MaybeError = std::optional<ReflectionError>;

ReflectionError error(std::string message) { return {false, text::sanitize(message)}; }

// The samplers that compare: those that some access combines with an image to test a depth.
std::vector<bool> comparison_samplers(const Module& module) {
  std::vector<bool> comparing(module.bound());
  for (const moduleir::Function& function : module.functions()) {
    for (const moduleir::Block& block : function.blocks) {
      for (const Instruction& access : block.instructions) {
        switch (access.op) {
          case Op::OpImageSampleDrefImplicitLod:
          case Op::OpImageSampleDrefExplicitLod:
          case Op::OpImageSampleProjDrefImplicitLod:
          case Op::OpImageSampleProjDrefExplicitLod:
          case Op::OpImageDrefGather:
            break;
          default:
            continue;
        }
        const Instruction& pair = module.definition(access[0]);
        const Instruction& sampler = module.definition(pair.op == Op::OpSampledImage ? pair[1] : 0);
        if (sampler.op == Op::OpLoad) comparing[moduleir::base_of(module, sampler[0])] = true;
      }
    }
  }
  return comparing;
}

Dimension dimension_of(const Module& module, Id type) {
  const Instruction& image = module.definition(moduleir::element_type(module, type));
  if (image.op != Op::OpTypeImage) return Dimension::Plain2D;
  const auto dimension = static_cast<spv::Dim>(image[1]);
  const bool is_depth = image[2] == 1;
  const bool is_arrayed = image[3] != 0;
  const bool is_multisampled = image[4] != 0;
  if (is_arrayed || (is_depth && is_multisampled)) return Dimension::Other;
  if (dimension == spv::Dim::Dim2D)
    return is_depth ? Dimension::Depth2D : is_multisampled ? Dimension::D2Multisampled : Dimension::Plain2D;
  return dimension == spv::Dim::Dim3D && !is_depth && !is_multisampled ? Dimension::D3 : Dimension::Other;
}

std::uint32_t block_size(const Module& module, Id structure);

std::uint32_t byte_size(const Module& module, Id type, std::uint32_t matrix_stride) {
  const Instruction& definition = module.definition(type);
  switch (definition.op) {
    case Op::OpTypeInt:
    case Op::OpTypeFloat:
      return definition[0] / 8;
    case Op::OpTypeVector:
      return definition[1] * byte_size(module, definition[0], 0);
    case Op::OpTypeMatrix:
      return definition[1] * matrix_stride;
    case Op::OpTypeArray:
      return module.constant(definition[1]).value_or(0) *
             module.decoration(type, spv::Decoration::ArrayStride).value_or(0);
    case Op::OpTypeStruct:
      return block_size(module, type);
    default:
      return 0;
  }
}

reflection::BlockMember member_of(const Module& module, Id structure, std::uint32_t index) {
  const Id type = module.definition(structure)[index];
  const Instruction& definition = module.definition(type);
  reflection::BlockMember member;
  member.name = module.member_name(structure, index);
  member.offset = module.member_decoration(structure, index, spv::Decoration::Offset).value_or(0);
  member.size =
      byte_size(module, type, module.member_decoration(structure, index, spv::Decoration::MatrixStride).value_or(0));
  member.element_count = element_count(module, type);
  if (definition.op == Op::OpTypeArray) member.array_count = module.constant(definition[1]).value_or(0);
  if (definition.op == Op::OpTypeArray || definition.op == Op::OpTypeRuntimeArray)
    member.array_stride = module.decoration(type, spv::Decoration::ArrayStride).value_or(0);
  return member;
}

// A block ends at a multiple of 16 bytes, and the Metal structure reads as far.
std::uint32_t block_size(const Module& module, Id structure) {
  std::uint32_t end = 0;
  for (std::uint32_t i = 0; i < module.definition(structure).operands.size(); ++i) {
    const reflection::BlockMember member = member_of(module, structure, i);
    end = std::max(end, member.offset + member.size);
  }
  return (end + kBlockAlignment - 1) / kBlockAlignment * kBlockAlignment;
}

MaybeError add_block(Reflection& result, const Module& module, const moduleir::Global& global, std::string name) {
  const char* reason = name.empty()                                            ? "it has neither a name nor a type name"
                       : !global.binding                                       ? "it has no set and binding"
                       : module.definition(global.type).op != Op::OpTypeStruct ? "it is not a structure"
                                                                               : nullptr;
  if (reason) return error("uniform global " + text::quote(name) + " cannot be reflected as a block: " + reason);
  reflection::UniformBlock block{
      std::move(name), global.binding->set, global.binding->binding, block_size(module, global.type), {}};
  for (std::uint32_t i = 0; i < module.definition(global.type).operands.size(); ++i)
    block.members.push_back(member_of(module, global.type, i));
  result.uniform_blocks.push_back(std::move(block));
  return std::nullopt;
}

MaybeError add_resource(Reflection& result, StageKind kind, const Module& module, const moduleir::Global& global,
                        bool compares) {
  using Class = moduleir::ResourceClass::Kind;
  const std::string name(moduleir::resource_name(module, global));
  const auto unsupported = [&](std::string_view what) {
    const moduleir::ResourceBinding place = global.binding.value_or(moduleir::ResourceBinding{});
    return error("used resource " + text::quote(name) + " (set " + std::to_string(place.set) + ", binding " +
                 std::to_string(place.binding) + ") has an unsupported descriptor kind: " + std::string(what));
  };
  reflection::DescriptorBinding binding{.name = name};
  const moduleir::ResourceClass resource = moduleir::classify(module, global);
  switch (resource.kind) {
    case Class::NotAResource:
      return std::nullopt;
    case Class::StorageBuffer:
      return unsupported("a storage buffer");
    case Class::StorageTexture:
      return unsupported("a storage texture");
    case Class::ImmediateData:
      return unsupported("immediate (push-constant) data");
    case Class::Unsupported:
      return unsupported(resource.what);
    case Class::Sampler:
      binding.descriptor = DescriptorKind::Sampler;
      binding.comparison = compares;
      break;
    case Class::Texture: {
      const auto slot = reflection::active_slot_for_texture(name);
      if (!slot) return slot.error();
      if (*slot) result.active_texture_slots.insert(**slot);
      binding.dimension = dimension_of(module, global.type);
      break;
    }
    case Class::UniformBuffer:
      binding.descriptor = DescriptorKind::UniformBuffer;
      if (auto wrong = add_block(result, module, global, name)) return wrong;
      break;
  }
  if (!global.binding) return std::nullopt;
  binding.set = global.binding->set;
  binding.binding = global.binding->binding;
  binding.count = moduleir::descriptor_count(module, global);
  binding.stages = {kind == StageKind::Vertex, kind == StageKind::Fragment};
  result.descriptor_bindings.push_back(std::move(binding));
  return std::nullopt;
}

std::optional<VertexFormat> format_of(const Module& module, Id type) {
  const Instruction* definition = &module.definition(type);
  std::uint32_t components = 1;
  if (definition->op == Op::OpTypeVector) {
    components = (*definition)[1];
    definition = &module.definition((*definition)[0]);
  }
  constexpr std::uint32_t kBits = 32;
  if (definition->op == Op::OpTypeFloat && (*definition)[0] == kBits)
    return VertexFormat::make(VertexFormat::Scalar::Float, components);
  if (definition->op == Op::OpTypeInt && (*definition)[0] == kBits)
    return VertexFormat::make((*definition)[1] != 0 ? VertexFormat::Scalar::Sint : VertexFormat::Scalar::Uint,
                              components);
  return std::nullopt;
}

MaybeError add_inputs(Reflection& result, const Module& module, const InputNames& names) {
  for (const moduleir::Global& global : module.globals()) {
    const auto location = module.decoration(global.id, spv::Decoration::Location);
    if (global.storage != spv::StorageClass::Input || !location) continue;
    const std::string name = names.author(global.name);
    const auto format = format_of(module, global.type);
    if (!format)
      return error("vertex input " + text::quote(name) + " has type " + text::quote(describe(module, global.type)) +
                   ", which no vertex format can carry (32-bit float, signed or unsigned integer scalars and 2 to 4 "
                   "component vectors are supported)");
    result.vertex_inputs.push_back({name, *location, *format});
  }
  return std::nullopt;
}

}  // namespace

Result<Reflection, error::ShaderError> ModuleReflector::reflect(StageKind kind, const backend::StageTranslation& stage,
                                                                const InputNames& names) const {
  auto reflected = reflect_module(kind, stage.module, names);
  if (!reflected) return error::ShaderError{error::Reflection{std::move(reflected).error().message}};
  return *std::move(reflected);
}

Result<Reflection, ReflectionError> reflect_module(StageKind kind, const Module& module, const InputNames& names) {
  const auto entry = std::ranges::find(module.entry_points(), kind, &moduleir::EntryPoint::stage);
  if (entry == module.entry_points().end())
    return error("the module has no " + std::string(request::stage_word(kind)) + " entry point to reflect");

  Reflection result;
  const std::vector<bool> used = moduleir::used_globals(module, entry->function);
  const std::vector<bool> comparing = comparison_samplers(module);
  for (const moduleir::Global& global : module.globals())
    if (used[global.id])
      if (auto wrong = add_resource(result, kind, module, global, comparing[global.id])) return *std::move(wrong);

  if (kind == StageKind::Vertex) {
    if (auto wrong = add_inputs(result, module, names)) return *std::move(wrong);
    result.vertex_position = coverage::vertex_position(module, *entry, names);
  } else {
    result.fragment_always_writes = coverage::fragment_always_writes(module);
    result.fragment_colour = coverage::fragment_colour(module, *entry);
  }
  result.read_uniforms = reads::read_members(module, entry->function);
  if (auto wrong = result.check_limits()) return *std::move(wrong);
  return result;
}

Result<Reflection, ReflectionError> reflect_untranslated(StageKind kind, const Module& module,
                                                         const InputNames& names) {
  const std::string complaint = language::validate(module.words());
  if (!complaint.empty()) return error("the module cannot be reflected: " + complaint);
  return reflect_module(kind, module, names);
}

std::string describe(const Module& module, Id type) {
  const Instruction& definition = module.definition(type);
  const auto scalar = [&](const char* word) {
    const std::uint32_t bits = definition[0];
    return word + (bits == 32 ? "" : std::to_string(bits));
  };
  switch (definition.op) {
    case Op::OpTypeBool:
      return "bool";
    case Op::OpTypeFloat:
      return scalar("float");
    case Op::OpTypeInt:
      return scalar(definition[1] != 0 ? "int" : "uint");
    case Op::OpTypeVector:
      return describe(module, definition[0]) + "vec" + std::to_string(definition[1]);
    case Op::OpTypeMatrix: {
      const Instruction& column = module.definition(definition[0]);
      return describe(module, column[0]) + "mat" + std::to_string(definition[1]) + "x" + std::to_string(column[1]);
    }
    case Op::OpTypeArray:
    case Op::OpTypeRuntimeArray:
      return "array of " + describe(module, definition[0]);
    case Op::OpTypeStruct: {
      const std::string_view name = module.name(type);
      return name.empty() ? "struct" : std::string(name);
    }
    default:
      return "type " + std::to_string(static_cast<unsigned>(definition.op));
  }
}

std::uint32_t element_count(const Module& module, Id type) {
  const Instruction& element = module.definition(moduleir::element_type(module, type));
  switch (element.op) {
    case Op::OpTypeBool:
    case Op::OpTypeInt:
    case Op::OpTypeFloat:
      return 1;
    case Op::OpTypeVector:
      return element[1];
    case Op::OpTypeMatrix:
      return element[1] * module.definition(element[0])[1];
    default:
      return 0;
  }
}

}  // namespace xlat::reflect
