#include "Platform/Gpu/Vulkan/VulkanLibrary.h"

#include "Platform/Gpu/Vulkan/ContentHash.h"

namespace gpu {

Ref<VulkanLibrary> VulkanLibrary::make(const LibrarySource& source, std::string& error) {
  if (source.entries.empty()) {
    error = "it has no code for this machine";
    return nullptr;
  }
  auto library = std::make_shared<VulkanLibrary>();
  for (const EntryPoint& entry : source.entries) {
    auto function = std::make_shared<VulkanFunction>();
    if (!readShaderInterface(entry.spirv, entry.stage, function->interface, error)) {
      error = "the function " + entry.name + " cannot be used: " + error;
      return nullptr;
    }
    function->setLabel(entry.name);
    function->stage = entry.stage;
    function->spirv = entry.spirv;
    ContentHash hash;
    hash.add(std::as_bytes(std::span(entry.spirv)));
    function->content = hash.value();
    library->functions_.push_back(std::move(function));
  }
  return library;
}

Ref<Function> VulkanLibrary::function(std::string_view name) {
  for (const auto& function : functions_)
    if (function->label() == name) return function;
  return nullptr;
}

}  // namespace gpu
