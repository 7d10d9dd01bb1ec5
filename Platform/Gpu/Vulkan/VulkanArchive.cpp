#include "Platform/Gpu/Vulkan/VulkanArchive.h"

#include <cerrno>
#include <cstring>
#include <fstream>
#include <sstream>

#include "Platform/Gpu/Vulkan/ContentHash.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"
#include "Platform/Gpu/Vulkan/VulkanRenderPipeline.h"

namespace gpu {
namespace {

// The file: the head, the hashes of its pipelines, the driver's memory, and a hash of all that.
struct Head {
  char magic[8] = {'Z', 'V', 'P', 'I', 'P', 'E', 'S', '1'};
  struct {
    uint8_t device[VK_UUID_SIZE], driver[VK_UUID_SIZE], cache[VK_UUID_SIZE];
  } writer{};
  uint64_t pipelines = 0, memoryBytes = 0;

  explicit Head(const Driver& from) {
    std::memcpy(writer.device, from.ids.deviceUUID, VK_UUID_SIZE);
    std::memcpy(writer.driver, from.ids.driverUUID, VK_UUID_SIZE);
    std::memcpy(writer.cache, from.properties.pipelineCacheUUID, VK_UUID_SIZE);
  }
};

uint64_t hashOf(std::string_view bytes) {
  ContentHash hash;
  hash.add(std::as_bytes(std::span(bytes)));
  return hash.value();
}

struct Contents {
  std::set<uint64_t> pipelines;
  std::string driverMemory;
};

bool parse(std::string_view file, const Driver& driver, Contents& contents, std::string& error) {
  const Head own(driver);
  Head head(driver);
  if (file.size() < sizeof(Head) + sizeof(uint64_t)) {
    error = "it is too short";
    return false;
  }
  const std::string_view hashed = file.substr(0, file.size() - sizeof(uint64_t));
  uint64_t hash;
  std::memcpy(&hash, file.data() + hashed.size(), sizeof hash);
  std::memcpy(&head, file.data(), sizeof head);
  const uint64_t rest = hashed.size() - sizeof(Head);
  if (std::memcmp(head.magic, own.magic, sizeof own.magic) || hash != hashOf(hashed) ||
      head.pipelines > rest / sizeof(uint64_t) || head.memoryBytes != rest - head.pipelines * sizeof(uint64_t)) {
    error = "it is damaged";
    return false;
  }
  if (std::memcmp(&head.writer, &own.writer, sizeof own.writer)) {
    error = "another card or driver wrote it";
    return false;
  }
  for (uint64_t i = 0; i < head.pipelines; ++i) {
    uint64_t content;
    std::memcpy(&content, file.data() + sizeof head + i * sizeof content, sizeof content);
    contents.pipelines.insert(content);
  }
  contents.driverMemory = hashed.substr(hashed.size() - head.memoryBytes);
  return true;
}

}  // namespace

Ref<VulkanArchive> VulkanArchive::make(VulkanDevice& device, const std::string& path, std::string& error) {
  Contents contents;
  if (!path.empty()) {
    std::ifstream file(path, std::ios::binary);
    if (!file) {
      error = std::strerror(errno);
      return nullptr;
    }
    std::ostringstream bytes;
    bytes << file.rdbuf();  // on a failing disk this comes out short, where iterators would throw
    if (!parse(bytes.view(), device.driver, contents, error)) return nullptr;
  }
  auto archive = std::make_shared<VulkanArchive>(device);
  archive->known_ = std::move(contents.pipelines);
  const VkPipelineCacheCreateInfo info{.sType = VK_STRUCTURE_TYPE_PIPELINE_CACHE_CREATE_INFO,
                                       .initialDataSize = contents.driverMemory.size(),
                                       .pInitialData = contents.driverMemory.data()};
  if (vkCreatePipelineCache(device.driver.device, &info, nullptr, &archive->cache_) == VK_SUCCESS) return archive;
  error = "the driver refused it";
  return nullptr;
}

VulkanArchive::~VulkanArchive() {
  if (cache_) vkDestroyPipelineCache(device_.driver.device, cache_, nullptr);
}

bool VulkanArchive::add(const RenderPipelineDesc& desc, std::string& error) {
  if (!desc.vertex) {
    error = "it lacks a function for the vertex stage";
    return false;
  }
  const uint64_t content = contentOf(desc);
  if (known_.contains(content)) return true;
  // Some drivers keep nothing but a head; compiling for them once more would be in vain.
  if (driverRemembers_) {
    if (!VulkanRenderPipeline::make(device_, desc, cache_, error)) return false;
    driverRemembers_ = driverMemory().size() > sizeof(VkPipelineCacheHeaderVersionOne);
  }
  known_.insert(content);
  return true;
}

bool VulkanArchive::save(const std::string& path, std::string& error) {
  const std::string memory = driverMemory();
  Head head(device_.driver);
  head.pipelines = known_.size();
  head.memoryBytes = memory.size();
  std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
  for (const uint64_t content : known_) bytes.append(reinterpret_cast<const char*>(&content), sizeof content);
  bytes += memory;
  const uint64_t hash = hashOf(bytes);
  bytes.append(reinterpret_cast<const char*>(&hash), sizeof hash);

  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  file.write(bytes.data(), std::streamsize(bytes.size()));
  file.close();
  if (file) return true;
  error = std::strerror(errno);
  return false;
}

std::string VulkanArchive::driverMemory() const {
  size_t size = 0;
  vkGetPipelineCacheData(device_.driver.device, cache_, &size, nullptr);
  std::string memory(size, '\0');
  if (vkGetPipelineCacheData(device_.driver.device, cache_, &size, memory.data()) != VK_SUCCESS) return {};
  memory.resize(size);
  return memory;
}

}  // namespace gpu
