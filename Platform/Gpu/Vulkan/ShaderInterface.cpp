#include "Platform/Gpu/Vulkan/ShaderInterface.h"

#include <algorithm>
#include <spirv_cross/spirv_cross.hpp>

#include "Platform/Gpu/Pipeline.h"

namespace gpu {
namespace {

constexpr uint32_t kBuffers = 31, kTextures = kSamplerBinding - kTextureBinding, kSamplers = 32;

spv::ExecutionModel modelOf(Stage stage) {
  switch (stage) {
    case Stage::Vertex:
      return spv::ExecutionModelVertex;
    case Stage::Fragment:
      return spv::ExecutionModelFragment;
    case Stage::Compute:
      return spv::ExecutionModelGLCompute;
  }
  return spv::ExecutionModelMax;
}

class Reader {
 public:
  Reader(spirv_cross::Compiler& module, Stage stage) : module_(module), stage_(stage) {}

  std::vector<ShaderBinding> read() {
    const auto resources = module_.get_shader_resources(module_.get_active_interface_variables());
    for (const auto* unknown : {&resources.storage_buffers, &resources.sampled_images, &resources.subpass_inputs,
                                &resources.push_constant_buffers, &resources.atomic_counters})
      if (!unknown->empty())
        throw spirv_cross::CompilerError("it binds " + unknown->front().name + " in a way of its own");
    for (const auto& each : resources.uniform_buffers)
      add(each, Resource::Uniforms, 0, kBuffers).bytes =
          uint32_t(module_.get_declared_struct_size(module_.get_type(each.base_type_id)));
    for (const auto& each : resources.separate_images) add(each, Resource::Texture, kTextureBinding, kTextures);
    for (const auto& each : resources.storage_images) add(each, Resource::StorageTexture, kTextureBinding, kTextures);
    for (const auto& each : resources.separate_samplers) add(each, Resource::Sampler, kSamplerBinding, kSamplers);
    pairSamplers();
    return std::move(bindings_);
  }

 private:
  ShaderBinding& add(const spirv_cross::Resource& resource, Resource kind, uint32_t first, uint32_t count) {
    const uint32_t set = module_.get_decoration(resource.id, spv::DecorationDescriptorSet);
    const uint32_t binding = module_.get_decoration(resource.id, spv::DecorationBinding);
    if (set != uint32_t(stage_) || binding < first || binding - first >= count ||
        !module_.get_type(resource.type_id).array.empty())
      throw spirv_cross::CompilerError("it binds " + resource.name + " at set " + std::to_string(set) + ", binding " +
                                       std::to_string(binding) + ", where no encoder reaches");
    return bindings_.emplace_back(ShaderBinding{.kind = kind, .index = binding - first});
  }

  void pairSamplers() {
    if (std::none_of(bindings_.begin(), bindings_.end(), [](auto& each) { return each.kind == Resource::Sampler; }))
      return;
    module_.build_dummy_sampler_for_combined_images();  // else reads without a sampler stop the next call
    module_.build_combined_image_samplers();
    const auto bindingOf = [&](auto id) { return module_.get_decoration(id, spv::DecorationBinding); };
    for (const auto& pair : module_.get_combined_image_samplers())
      for (ShaderBinding& each : bindings_)
        if (each.kind == Resource::Sampler && each.index + kSamplerBinding == bindingOf(pair.sampler_id))
          each.samples.push_back(bindingOf(pair.image_id) - kTextureBinding);
  }

  spirv_cross::Compiler& module_;
  const Stage stage_;
  std::vector<ShaderBinding> bindings_;
};

}  // namespace

bool readShaderInterface(std::span<const uint32_t> spirv, Stage stage, ShaderInterface& interface, std::string& error) {
  try {
    spirv_cross::Compiler module(spirv.data(), spirv.size());
    const auto entries = module.get_entry_points_and_stages();
    const auto entry = std::find_if(entries.begin(), entries.end(),
                                    [&](const auto& each) { return each.execution_model == modelOf(stage); });
    if (entry == entries.end()) throw spirv_cross::CompilerError("it has no function for this stage");
    module.set_entry_point(entry->name, entry->execution_model);
    interface.entry = entry->name;
    if (stage == Stage::Compute) {
      interface.groupWidth = module.get_execution_mode_argument(spv::ExecutionModeLocalSize, 0);
      interface.groupHeight = module.get_execution_mode_argument(spv::ExecutionModeLocalSize, 1);
    }
    interface.bindings = Reader(module, stage).read();
    return true;
  } catch (const std::exception& failure) {
    error = failure.what();
    return false;
  }
}

}  // namespace gpu
