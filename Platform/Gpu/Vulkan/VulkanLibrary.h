// Shader code as it waits for a pipeline: plain data, no part of it belongs to the device.
#pragma once
#include <vector>

#include "Platform/Gpu/Pipeline.h"
#include "Platform/Gpu/Vulkan/Object.h"
#include "Platform/Gpu/Vulkan/ShaderInterface.h"

namespace gpu {

class VulkanFunction final : public Labelled<Function> {
 public:
  Stage stage{};
  std::vector<uint32_t> spirv;
  ShaderInterface interface;
  uint64_t content = 0;  // a hash of the code
};

class VulkanLibrary final : public Labelled<Library> {
 public:
  static Ref<VulkanLibrary> make(const LibrarySource&, std::string& error);
  Ref<Function> function(std::string_view name) override;

 private:
  std::vector<Ref<VulkanFunction>> functions_;  // labelled with their names
};

}  // namespace gpu
