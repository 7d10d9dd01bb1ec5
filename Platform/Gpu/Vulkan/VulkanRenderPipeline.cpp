#include "Platform/Gpu/Vulkan/VulkanRenderPipeline.h"

#include <algorithm>

#include "Platform/Gpu/Vulkan/ContentHash.h"
#include "Platform/Gpu/Vulkan/Formats.h"
#include "Platform/Gpu/Vulkan/ShaderModule.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"

namespace gpu {
namespace {

// Our write masks count the channels from the top: 8 red, 4 green, 2 blue, 1 alpha.
VkColorComponentFlags channelsOf(uint32_t mask) {
  return (mask & 8 ? VK_COLOR_COMPONENT_R_BIT : 0) | (mask & 4 ? VK_COLOR_COMPONENT_G_BIT : 0) |
         (mask & 2 ? VK_COLOR_COMPONENT_B_BIT : 0) | (mask & 1 ? VK_COLOR_COMPONENT_A_BIT : 0);
}

// Vulkan's vertex input, whose bindings count up from 0 where our buffer indices count down from 30.
struct VertexInput {
  std::vector<VkVertexInputBindingDescription> bindings;
  std::vector<VkVertexInputAttributeDescription> attributes;

  VertexInput(const VertexDesc* desc, const std::vector<uint32_t>& buffers) {
    if (!desc) return;
    for (uint32_t binding = 0; binding < buffers.size(); ++binding)
      bindings.push_back({binding, desc->layouts[binding].stride, VK_VERTEX_INPUT_RATE_VERTEX});
    for (const VertexAttribute& each : desc->attributes) {
      const auto buffer = std::find(buffers.begin(), buffers.end(), each.buffer);
      if (buffer == buffers.end()) continue;
      attributes.push_back({each.location, uint32_t(buffer - buffers.begin()), toVulkan(each.format), each.offset});
    }
  }
};

const VulkanFunction* functionOf(const Ref<Function>& function) {
  return static_cast<const VulkanFunction*>(function.get());
}

}  // namespace

Ref<VulkanRenderPipeline> VulkanRenderPipeline::make(VulkanDevice& device, const RenderPipelineDesc& desc,
                                                     VkPipelineCache cache, std::string& error) {
  const VulkanFunction *vertex = functionOf(desc.vertex), *fragment = functionOf(desc.fragment);
  if (!vertex || vertex->stage != Stage::Vertex || (fragment && fragment->stage != Stage::Fragment)) {
    error = "it lacks a function for the vertex or the fragment stage";
    return nullptr;
  }
  if (!device.supportsSamples(desc.samples)) {
    error = "this machine cannot draw with " + std::to_string(desc.samples) + " samples";
    return nullptr;
  }
  auto pipeline = std::make_shared<VulkanRenderPipeline>(device, desc);
  pipeline->desc_.archives.clear();
  pipeline->setLabel(desc.label);
  if (desc.input)
    for (const VertexLayout& layout : desc.input->layouts) {
      if (layout.buffer > 30) {
        error = "it reads vertices from buffer " + std::to_string(layout.buffer) + ", past the last one";
        return nullptr;
      }
      pipeline->vertexBuffers_.push_back(layout.buffer);
      pipeline->vertexBufferBits_ |= 1u << layout.buffer;
    }

  ArgumentLayouts& layouts = device.layouts;
  pipeline->layout_ = layouts.forStages(
      {layouts.forStage(Stage::Vertex, vertex->interface.bindings),
       layouts.forStage(Stage::Fragment, fragment ? fragment->interface.bindings : std::vector<ShaderBinding>()),
       layouts.forStage(Stage::Compute, {})});
  if (!pipeline->layout_) {
    error = "the driver has no memory for its arguments";
    return nullptr;
  }
  pipeline->kind_ = {targetFormat(device.driver, desc.color), factsOf(desc.depth).vulkan,
                     VkSampleCountFlagBits(desc.samples)};
  pipeline->handle_ = pipeline->build(pipeline->kind_, cache, error);
  return pipeline->handle_ ? pipeline : nullptr;
}

VulkanRenderPipeline::~VulkanRenderPipeline() {
  for (const auto& [kind, twin] : twins_) vkDestroyPipeline(device_.driver.device, twin, nullptr);
  if (handle_) vkDestroyPipeline(device_.driver.device, handle_, nullptr);
}

VkPipeline VulkanRenderPipeline::twinFor(const PassKind& pass) {
  std::lock_guard lock(twinsMutex_);
  for (const auto& [kind, twin] : twins_)
    if (kind == pass) return twin;
  std::string error;
  return twins_.emplace_back(pass, build(pass, {}, error)).second;
}

VkPipeline VulkanRenderPipeline::build(const PassKind& kind, VkPipelineCache cache, std::string& error) const {
  const VkDevice device = device_.driver.device;
  std::vector<ShaderModule> modules;
  std::vector<VkPipelineShaderStageCreateInfo> stages;
  for (const VulkanFunction* function : {functionOf(desc_.vertex), functionOf(desc_.fragment)}) {
    if (!function) continue;
    stages.push_back(modules.emplace_back(device, *function).stage());
    if (stages.back().module) continue;
    error = "the driver refused the function " + std::string(function->label());
    return {};
  }

  const VertexInput input(desc_.input.get(), vertexBuffers_);
  const VkPipelineVertexInputStateCreateInfo vertices{
      .sType = VK_STRUCTURE_TYPE_PIPELINE_VERTEX_INPUT_STATE_CREATE_INFO,
      .vertexBindingDescriptionCount = uint32_t(input.bindings.size()),
      .pVertexBindingDescriptions = input.bindings.data(),
      .vertexAttributeDescriptionCount = uint32_t(input.attributes.size()),
      .pVertexAttributeDescriptions = input.attributes.data()};
  const VkPipelineInputAssemblyStateCreateInfo assembly{
      .sType = VK_STRUCTURE_TYPE_PIPELINE_INPUT_ASSEMBLY_STATE_CREATE_INFO,
      .topology = VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST};
  const VkPipelineViewportStateCreateInfo viewport{
      .sType = VK_STRUCTURE_TYPE_PIPELINE_VIEWPORT_STATE_CREATE_INFO, .viewportCount = 1, .scissorCount = 1};
  const VkPipelineRasterizationStateCreateInfo raster{
      .sType = VK_STRUCTURE_TYPE_PIPELINE_RASTERIZATION_STATE_CREATE_INFO, .lineWidth = 1};
  const VkPipelineMultisampleStateCreateInfo samples{.sType = VK_STRUCTURE_TYPE_PIPELINE_MULTISAMPLE_STATE_CREATE_INFO,
                                                     .rasterizationSamples = kind.samples,
                                                     .alphaToCoverageEnable = desc_.alphaToCoverage};
  const VkPipelineDepthStencilStateCreateInfo depth{.sType =
                                                        VK_STRUCTURE_TYPE_PIPELINE_DEPTH_STENCIL_STATE_CREATE_INFO};
  const BlendDesc& mix = desc_.blend;
  const VkPipelineColorBlendAttachmentState attachment{.blendEnable = mix.on,
                                                       .srcColorBlendFactor = toVulkan(mix.srcRgb),
                                                       .dstColorBlendFactor = toVulkan(mix.dstRgb),
                                                       .colorBlendOp = toVulkan(mix.rgbOp),
                                                       .srcAlphaBlendFactor = toVulkan(mix.srcAlpha),
                                                       .dstAlphaBlendFactor = toVulkan(mix.dstAlpha),
                                                       .alphaBlendOp = toVulkan(mix.alphaOp),
                                                       .colorWriteMask = channelsOf(desc_.writeMask)};
  const uint32_t colors = kind.color ? 1 : 0;
  const VkPipelineColorBlendStateCreateInfo blend{.sType = VK_STRUCTURE_TYPE_PIPELINE_COLOR_BLEND_STATE_CREATE_INFO,
                                                  .attachmentCount = colors,
                                                  .pAttachments = &attachment};
  constexpr VkDynamicState changing[] = {VK_DYNAMIC_STATE_VIEWPORT,           VK_DYNAMIC_STATE_SCISSOR,
                                         VK_DYNAMIC_STATE_CULL_MODE,          VK_DYNAMIC_STATE_FRONT_FACE,
                                         VK_DYNAMIC_STATE_PRIMITIVE_TOPOLOGY, VK_DYNAMIC_STATE_DEPTH_TEST_ENABLE,
                                         VK_DYNAMIC_STATE_DEPTH_WRITE_ENABLE, VK_DYNAMIC_STATE_DEPTH_COMPARE_OP,
                                         VK_DYNAMIC_STATE_DEPTH_BIAS_ENABLE,  VK_DYNAMIC_STATE_DEPTH_BIAS};
  const VkPipelineDynamicStateCreateInfo dynamic{.sType = VK_STRUCTURE_TYPE_PIPELINE_DYNAMIC_STATE_CREATE_INFO,
                                                 .dynamicStateCount = std::size(changing),
                                                 .pDynamicStates = changing};
  const VkPipelineRenderingCreateInfo pass{.sType = VK_STRUCTURE_TYPE_PIPELINE_RENDERING_CREATE_INFO,
                                           .colorAttachmentCount = colors,
                                           .pColorAttachmentFormats = &kind.color,
                                           .depthAttachmentFormat = kind.depth};
  const VkGraphicsPipelineCreateInfo info{.sType = VK_STRUCTURE_TYPE_GRAPHICS_PIPELINE_CREATE_INFO,
                                          .pNext = &pass,
                                          .stageCount = uint32_t(stages.size()),
                                          .pStages = stages.data(),
                                          .pVertexInputState = &vertices,
                                          .pInputAssemblyState = &assembly,
                                          .pViewportState = &viewport,
                                          .pRasterizationState = &raster,
                                          .pMultisampleState = &samples,
                                          .pDepthStencilState = &depth,
                                          .pColorBlendState = &blend,
                                          .pDynamicState = &dynamic,
                                          .layout = layout_->handle};
  VkPipeline pipeline{};
  if (vkCreateGraphicsPipelines(device, cache, 1, &info, nullptr, &pipeline) != VK_SUCCESS) {
    error = "the driver could not compile it";
    return {};
  }
  device_.driver.name(VK_OBJECT_TYPE_PIPELINE, reinterpret_cast<uint64_t>(pipeline), label());
  return pipeline;
}

uint64_t contentOf(const RenderPipelineDesc& desc) {
  ContentHash hash;
  for (const VulkanFunction* function : {functionOf(desc.vertex), functionOf(desc.fragment)})
    hash.add(function ? function->content : 0);
  if (desc.input) {
    for (const VertexAttribute& each : desc.input->attributes)
      for (const uint32_t number : {each.location, uint32_t(each.format), each.offset, each.buffer}) hash.add(number);
    for (const VertexLayout& each : desc.input->layouts)
      for (const uint32_t number : {each.buffer, each.stride}) hash.add(number);
  }
  hash.add(desc.blend.on);
  for (const BlendOp op : {desc.blend.rgbOp, desc.blend.alphaOp}) hash.add(op);
  for (const Factor factor : {desc.blend.srcRgb, desc.blend.dstRgb, desc.blend.srcAlpha, desc.blend.dstAlpha})
    hash.add(factor);
  for (const Format format : {desc.color, desc.depth}) hash.add(format);
  for (const uint32_t number : {desc.samples, desc.writeMask}) hash.add(number);
  hash.add(desc.alphaToCoverage);
  return hash.value();
}

}  // namespace gpu
