#include "backend/Resources.h"

namespace xlat::moduleir {
namespace {

using Kind = ResourceClass::Kind;

ResourceClass classify_handle(const Module& module, Id type) {
  const Instruction& handle = module.definition(element_type(module, type));
  switch (handle.op) {
    case spv::Op::OpTypeSampler:
      return {Kind::Sampler};
    case spv::Op::OpTypeAccelerationStructureKHR:
      return {Kind::Unsupported, "an acceleration structure"};
    case spv::Op::OpTypeRayQueryKHR:
      return {Kind::Unsupported, "a ray query"};
    case spv::Op::OpTypeImage: {
      const auto dimension = static_cast<spv::Dim>(handle[1]);
      if (dimension == spv::Dim::Buffer || dimension == spv::Dim::SubpassData) break;
      constexpr std::uint32_t kSampled = 1;
      return {handle[5] == kSampled ? Kind::Texture : Kind::StorageTexture};
    }
    default:
      break;
  }
  return {Kind::Unsupported, "a handle that is neither a texture nor a sampler"};
}

}  // namespace

ResourceClass classify(const Module& module, const Global& global) {
  switch (global.storage) {
    case spv::StorageClass::Input:
    case spv::StorageClass::Output:
    case spv::StorageClass::Private:
    case spv::StorageClass::Function:
    case spv::StorageClass::Workgroup:
      return {Kind::NotAResource};
    case spv::StorageClass::Uniform:
      if (module.decoration(element_type(module, global.type), spv::Decoration::BufferBlock))
        return {Kind::StorageBuffer};
      return {Kind::UniformBuffer};
    case spv::StorageClass::StorageBuffer:
      return {Kind::StorageBuffer};
    case spv::StorageClass::PushConstant:
      return {Kind::ImmediateData};
    case spv::StorageClass::UniformConstant:
      return classify_handle(module, global.type);
    case spv::StorageClass::TaskPayloadWorkgroupEXT:
      return {Kind::Unsupported, "task payload data"};
    default:
      return {Kind::Unsupported, "ray payload data"};
  }
}

std::uint32_t descriptor_count(const Module& module, const Global& global) {
  const Instruction& type = module.definition(global.type);
  if (type.op == spv::Op::OpTypeArray) return module.constant(type[1]).value_or(0);
  return type.op == spv::Op::OpTypeRuntimeArray ? 0 : 1;
}

std::string_view resource_name(const Module& module, const Global& global) {
  return global.name.empty() ? module.name(global.type) : global.name;
}

Id element_type(const Module& module, Id type) {
  while (true) {
    const Instruction& definition = module.definition(type);
    if (definition.op != spv::Op::OpTypeArray && definition.op != spv::Op::OpTypeRuntimeArray) return type;
    type = definition[0];
  }
}

Id base_of(const Module& module, Id pointer) {
  while (true) {
    const Instruction& definition = module.definition(pointer);
    if (!is_access(definition.op) && definition.op != spv::Op::OpCopyObject) return pointer;
    pointer = definition[0];
  }
}

bool is_access(spv::Op op) { return op == spv::Op::OpAccessChain || op == spv::Op::OpInBoundsAccessChain; }

bool is_atomic(spv::Op op) {
  return (op >= spv::Op::OpAtomicLoad && op <= spv::Op::OpAtomicXor) || op == spv::Op::OpAtomicFlagTestAndSet ||
         op == spv::Op::OpAtomicFlagClear || op == spv::Op::OpAtomicFAddEXT || op == spv::Op::OpAtomicFMinEXT ||
         op == spv::Op::OpAtomicFMaxEXT;
}

std::vector<bool> used_globals(const Module& module, Id function) {
  std::vector<bool> used(module.bound());
  std::vector<Id> waiting{function};
  const auto use = [&](Id pointer) { used[base_of(module, pointer)] = true; };
  while (!waiting.empty()) {
    const Function* next = module.function(waiting.back());
    waiting.pop_back();
    if (!next || used[next->id]) continue;
    used[next->id] = true;
    for (const Block& block : next->blocks) {
      for (const Instruction& instruction : block.instructions) {
        switch (instruction.op) {
          case spv::Op::OpFunctionCall:
            waiting.push_back(instruction[0]);
            for (const Id argument : instruction.operands.subspan(1)) use(argument);
            break;
          case spv::Op::OpCopyMemory:
            use(instruction[1]);
            [[fallthrough]];
          case spv::Op::OpLoad:
          case spv::Op::OpStore:
          case spv::Op::OpAccessChain:
          case spv::Op::OpInBoundsAccessChain:
          case spv::Op::OpArrayLength:
          case spv::Op::OpImageTexelPointer:
            use(instruction[0]);
            break;
          default:
            break;
        }
      }
    }
  }
  return used;
}

}  // namespace xlat::moduleir
