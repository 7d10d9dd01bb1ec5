// How the arguments of a stage are laid out for the driver. Stages that expect the same things share one layout, so
// that what is bound stays bound when only the pipeline changes. Layouts live as long as the device.
#pragma once
#include <map>
#include <memory>
#include <mutex>

#include "Platform/Gpu/Vulkan/Driver.h"
#include "Platform/Gpu/Vulkan/ShaderInterface.h"

namespace gpu {

struct StageLayout {
  std::vector<ShaderBinding> bindings;  // uniform blocks first, in the order of their indices
  VkDescriptorSetLayout set{};
  VkDescriptorUpdateTemplate update{};  // reads one DescriptorFacts per binding
  uint32_t buffers = 0;                 // a bit for each uniform block
};

union DescriptorFacts {
  VkDescriptorBufferInfo buffer;
  VkDescriptorImageInfo image;
};

struct PipelineLayout {
  std::array<const StageLayout*, 3> stages{};
  VkPipelineLayout handle{};
};

// Any thread. Both answer none when the driver is out of memory.
class ArgumentLayouts {
 public:
  explicit ArgumentLayouts(const Driver& driver) : driver_(driver) {}
  ~ArgumentLayouts();

  const StageLayout* forStage(Stage, std::vector<ShaderBinding>);
  const PipelineLayout* forStages(std::array<const StageLayout*, 3>);

 private:
  bool complete(StageLayout&, Stage);

  const Driver& driver_;
  std::mutex mutex_;
  std::array<std::vector<std::unique_ptr<StageLayout>>, 3> stages_;
  std::map<std::array<const StageLayout*, 3>, PipelineLayout> pipelines_;
};

}  // namespace gpu
