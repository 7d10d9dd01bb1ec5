// A thousand small quads, each with its own place and one of eight pictures: through the GPU layer, and as somebody
// would write it who knows the whole frame in advance, with Vulkan alone and descriptor sets that never change.
#include "Platform/Gpu/TestShaders.h"
#include "Platform/Gpu/Vulkan/Driver.h"
#include "SideBySide/SideBySide.h"
#include "Tile.vert.h"

namespace gpu {
namespace {

constexpr uint32_t kFrames = 4, kDraws = 1000, kPictures = 8, kSide = 256;
constexpr size_t kStep = 256;

// A grid of boxes, each eight pixels wide.
std::vector<std::byte> placements() {
  std::vector<std::byte> bytes(kDraws * kStep);
  for (uint32_t i = 0; i < kDraws; ++i) {
    const std::array<float, 4> box{float(i % 32) / 16 - 1, 1 - float(i / 32) / 16, 1.0f / 16, -1.0f / 16};
    std::memcpy(&bytes[i * kStep], &box, sizeof box);
  }
  return bytes;
}

constexpr std::array<float, 8> kCorners{0, 0, 0, 1, 1, 0, 1, 1};

class ThroughTheLayer {
 public:
  ThroughTheLayer() {
    const auto bytes = placements();
    uniforms_ = device_->makeBuffer(bytes.size(), bytes.data());
    corners_ = device_->makeBuffer(sizeof kCorners, kCorners.data());
    sampler_ = device_->makeSampler({});
    target_ = device_->makeTexture({.format = Format::RGBA8,
                                    .width = kSide,
                                    .height = kSide,
                                    .usage = Read | Target,
                                    .storage = Storage::Private});
    const std::vector<uint8_t> white(8 * 8 * 4, 255);
    for (auto& picture : pictures_) {
      picture = device_->makeTexture({.format = Format::RGBA8, .width = 8, .height = 8});
      picture->write({.width = 8, .height = 8}, 0, white.data(), 32, 0);
    }
    std::string error;
    const auto library = device_->makeLibrary(
        {.text = "tile",
         .entries = {{"tile", Stage::Vertex, code(Tile_vert)}, {"sample", Stage::Fragment, code(Sample_frag)}}},
        error);
    mustHave(library, error.c_str());
    pipeline_ = device_->makePipeline(
        RenderPipelineDesc{.vertex = library->function("tile"),
                           .fragment = library->function("sample"),
                           .input = std::make_shared<VertexDesc>(
                               VertexDesc{.attributes = {{0, VertexFormat::Float2, 0, 30}}, .layouts = {{30, 8}}}),
                           .color = Format::RGBA8},
        error);
    mustHave(pipeline_, error.c_str());
  }

  void record() {
    buffer_ = queue_->commandBuffer();
    const auto encoder = buffer_->render({.color = {.texture = target_, .load = Load::Clear}});
    for (uint32_t i = 0; i < kDraws; ++i) {
      encoder->setPipeline(pipeline_);
      encoder->setBuffer(Stage::Vertex, corners_, 0, 30);
      encoder->setBuffer(Stage::Vertex, uniforms_, i * kStep, 0);
      encoder->setTexture(Stage::Fragment, pictures_[i % kPictures], 0);
      encoder->setSampler(Stage::Fragment, sampler_, 0);
      encoder->draw(Prim::TriangleStrip, 0, 4);
    }
    encoder->end();
  }
  void submit() { buffer_->commit(); }
  void wait() { buffer_->wait(); }

 private:
  const Ref<Device> device_ = systemDevice();
  const Ref<Queue> queue_ = device_->makeQueue();
  Ref<Buffer> uniforms_, corners_;
  Ref<Sampler> sampler_;
  Ref<Texture> target_;
  std::array<Ref<Texture>, kPictures> pictures_;
  Ref<RenderPipeline> pipeline_;
  Ref<CommandBuffer> buffer_;
};

void check(VkResult result) {
  if (result != VK_SUCCESS) throw std::runtime_error("Vulkan answered " + std::to_string(result));
}

class StraightInVulkan {
 public:
  StraightInVulkan() {
    makeCommands();
    makeImages();
    makeBuffers();
    makeSets();
    makePipeline();
  }

  void record() {
    const size_t frame = frame_++ % kFrames;
    commands_ = buffers_[frame];
    check(vkResetCommandPool(device_, pools_[frame], 0));
    const VkCommandBufferBeginInfo begin{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO,
                                         .flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT};
    check(vkBeginCommandBuffer(commands_, &begin));
    const VkRenderingAttachmentInfo colour{.sType = VK_STRUCTURE_TYPE_RENDERING_ATTACHMENT_INFO,
                                           .imageView = views_.back(),
                                           .imageLayout = VK_IMAGE_LAYOUT_GENERAL,
                                           .loadOp = VK_ATTACHMENT_LOAD_OP_CLEAR,
                                           .storeOp = VK_ATTACHMENT_STORE_OP_STORE};
    const VkRenderingInfo pass{.sType = VK_STRUCTURE_TYPE_RENDERING_INFO,
                               .renderArea = {{}, {kSide, kSide}},
                               .layerCount = 1,
                               .colorAttachmentCount = 1,
                               .pColorAttachments = &colour};
    vkCmdBeginRendering(commands_, &pass);
    vkCmdBindPipeline(commands_, VK_PIPELINE_BIND_POINT_GRAPHICS, pipeline_);
    const VkDeviceSize start = 0;
    vkCmdBindVertexBuffers(commands_, 0, 1, &corners_, &start);
    for (uint32_t i = 0; i < kDraws; ++i) {
      const uint32_t offset = uint32_t(i * kStep);
      const VkDescriptorSet sets[] = {place_, pictures_[i % kPictures]};
      vkCmdBindDescriptorSets(commands_, VK_PIPELINE_BIND_POINT_GRAPHICS, layout_, 0, 2, sets, 1, &offset);
      vkCmdDraw(commands_, 4, 1, 0, 0);
    }
    vkCmdEndRendering(commands_);
    check(vkEndCommandBuffer(commands_));
  }
  void submit() {
    const VkSubmitInfo info{
        .sType = VK_STRUCTURE_TYPE_SUBMIT_INFO, .commandBufferCount = 1, .pCommandBuffers = &commands_};
    check(vkQueueSubmit(driver_->queue, 1, &info, {}));
  }
  void wait() {
    check(vkQueueSubmit(driver_->queue, 0, nullptr, fence_));
    check(vkWaitForFences(device_, 1, &fence_, VK_TRUE, UINT64_MAX));
    check(vkResetFences(device_, 1, &fence_));
  }

 private:
  // The process ends with the measurement, and all of this with it.
  void makeCommands() {
    for (uint32_t frame = 0; frame < kFrames; ++frame) {
      const VkCommandPoolCreateInfo pool{.sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
                                         .queueFamilyIndex = driver_->family};
      check(vkCreateCommandPool(device_, &pool, nullptr, &pools_[frame]));
      const VkCommandBufferAllocateInfo buffer{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
                                               .commandPool = pools_[frame],
                                               .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
                                               .commandBufferCount = 1};
      check(vkAllocateCommandBuffers(device_, &buffer, &buffers_[frame]));
    }
    commands_ = buffers_[0];
    const VkFenceCreateInfo fence{.sType = VK_STRUCTURE_TYPE_FENCE_CREATE_INFO};
    check(vkCreateFence(device_, &fence, nullptr, &fence_));
  }

  VkDeviceMemory memory(const VkMemoryRequirements& needs) {
    const VkMemoryAllocateInfo info{.sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO, .allocationSize = needs.size};
    VkDeviceMemory memory{};
    check(vkAllocateMemory(device_, &info, nullptr, &memory));  // type 0 is good for all on software drivers
    return memory;
  }

  VkImageView image(uint32_t side, VkImageUsageFlags usage) {
    const VkImageCreateInfo info{.sType = VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO,
                                 .imageType = VK_IMAGE_TYPE_2D,
                                 .format = VK_FORMAT_R8G8B8A8_UNORM,
                                 .extent = {side, side, 1},
                                 .mipLevels = 1,
                                 .arrayLayers = 1,
                                 .samples = VK_SAMPLE_COUNT_1_BIT,
                                 .usage = usage | VK_IMAGE_USAGE_TRANSFER_DST_BIT};
    VkImage image{};
    check(vkCreateImage(device_, &info, nullptr, &image));
    VkMemoryRequirements needs;
    vkGetImageMemoryRequirements(device_, image, &needs);
    check(vkBindImageMemory(device_, image, memory(needs), 0));
    const VkImageSubresourceRange whole{VK_IMAGE_ASPECT_COLOR_BIT, 0, 1, 0, 1};
    const VkImageMemoryBarrier toGeneral{.sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER,
                                         .dstAccessMask = VK_ACCESS_MEMORY_WRITE_BIT,
                                         .newLayout = VK_IMAGE_LAYOUT_GENERAL,
                                         .image = image,
                                         .subresourceRange = whole};
    vkCmdPipelineBarrier(commands_, VK_PIPELINE_STAGE_ALL_COMMANDS_BIT, VK_PIPELINE_STAGE_ALL_COMMANDS_BIT, 0, 0,
                         nullptr, 0, nullptr, 1, &toGeneral);
    const VkClearColorValue white{{1, 1, 1, 1}};
    vkCmdClearColorImage(commands_, image, VK_IMAGE_LAYOUT_GENERAL, &white, 1, &whole);
    const VkImageViewCreateInfo view{.sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO,
                                     .image = image,
                                     .viewType = VK_IMAGE_VIEW_TYPE_2D,
                                     .format = info.format,
                                     .subresourceRange = whole};
    VkImageView made{};
    check(vkCreateImageView(device_, &view, nullptr, &made));
    return made;
  }

  void makeImages() {
    const VkCommandBufferBeginInfo begin{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO};
    check(vkBeginCommandBuffer(commands_, &begin));
    for (uint32_t i = 0; i < kPictures; ++i) views_.push_back(image(8, VK_IMAGE_USAGE_SAMPLED_BIT));
    views_.push_back(image(kSide, VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT));
    check(vkEndCommandBuffer(commands_));
    submit();
    wait();
  }

  VkBuffer buffer(const void* bytes, size_t size, VkBufferUsageFlags usage) {
    const VkBufferCreateInfo info{.sType = VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO, .size = size, .usage = usage};
    VkBuffer buffer{};
    check(vkCreateBuffer(device_, &info, nullptr, &buffer));
    VkMemoryRequirements needs;
    vkGetBufferMemoryRequirements(device_, buffer, &needs);
    const VkDeviceMemory place = memory(needs);
    void* mapped = nullptr;
    check(vkMapMemory(device_, place, 0, VK_WHOLE_SIZE, 0, &mapped));
    std::memcpy(mapped, bytes, size);
    check(vkBindBufferMemory(device_, buffer, place, 0));
    return buffer;
  }

  void makeBuffers() {
    const auto bytes = placements();
    uniforms_ = buffer(bytes.data(), bytes.size(), VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT);
    corners_ = buffer(kCorners.data(), sizeof kCorners, VK_BUFFER_USAGE_VERTEX_BUFFER_BIT);
  }

  VkDescriptorSetLayout setLayout(std::initializer_list<VkDescriptorSetLayoutBinding> bindings) {
    const VkDescriptorSetLayoutCreateInfo info{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO,
                                               .bindingCount = uint32_t(bindings.size()),
                                               .pBindings = bindings.begin()};
    VkDescriptorSetLayout layout{};
    check(vkCreateDescriptorSetLayout(device_, &info, nullptr, &layout));
    return layout;
  }

  // The sets and bindings are those of the same two shaders.
  void makeSets() {
    const VkDescriptorSetLayout layouts[] = {
        setLayout({{0, VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC, 1, VK_SHADER_STAGE_VERTEX_BIT}}),
        setLayout({{32, VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE, 1, VK_SHADER_STAGE_FRAGMENT_BIT},
                   {160, VK_DESCRIPTOR_TYPE_SAMPLER, 1, VK_SHADER_STAGE_FRAGMENT_BIT}})};
    const VkPipelineLayoutCreateInfo layout{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO, .setLayoutCount = 2, .pSetLayouts = layouts};
    check(vkCreatePipelineLayout(device_, &layout, nullptr, &layout_));
    const VkDescriptorPoolSize sizes[] = {{VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC, 1},
                                          {VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE, kPictures},
                                          {VK_DESCRIPTOR_TYPE_SAMPLER, kPictures}};
    const VkDescriptorPoolCreateInfo pool{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_POOL_CREATE_INFO,
                                          .maxSets = 1 + kPictures,
                                          .poolSizeCount = 3,
                                          .pPoolSizes = sizes};
    VkDescriptorPool descriptors{};
    check(vkCreateDescriptorPool(device_, &pool, nullptr, &descriptors));
    const auto allocate = [&](const VkDescriptorSetLayout& of) {
      const VkDescriptorSetAllocateInfo info{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_ALLOCATE_INFO,
                                             .descriptorPool = descriptors,
                                             .descriptorSetCount = 1,
                                             .pSetLayouts = &of};
      VkDescriptorSet set{};
      check(vkAllocateDescriptorSets(device_, &info, &set));
      return set;
    };

    const VkSamplerCreateInfo sampling{
        .sType = VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO, .magFilter = VK_FILTER_LINEAR, .minFilter = VK_FILTER_LINEAR};
    VkSampler sampler{};
    check(vkCreateSampler(device_, &sampling, nullptr, &sampler));
    const auto write = [&](VkDescriptorSet set, uint32_t binding, VkDescriptorType type,
                           const VkDescriptorImageInfo* image, const VkDescriptorBufferInfo* buffer) {
      const VkWriteDescriptorSet info{.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                                      .dstSet = set,
                                      .dstBinding = binding,
                                      .descriptorCount = 1,
                                      .descriptorType = type,
                                      .pImageInfo = image,
                                      .pBufferInfo = buffer};
      vkUpdateDescriptorSets(device_, 1, &info, 0, nullptr);
    };
    place_ = allocate(layouts[0]);
    const VkDescriptorBufferInfo box{uniforms_, 0, 16};
    write(place_, 0, VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC, nullptr, &box);
    for (uint32_t i = 0; i < kPictures; ++i) {
      pictures_[i] = allocate(layouts[1]);
      const VkDescriptorImageInfo picture{{}, views_[i], VK_IMAGE_LAYOUT_GENERAL}, how{sampler, {}, {}};
      write(pictures_[i], 32, VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE, &picture, nullptr);
      write(pictures_[i], 160, VK_DESCRIPTOR_TYPE_SAMPLER, &how, nullptr);
    }
  }

  VkPipelineShaderStageCreateInfo stage(VkShaderStageFlagBits stage, std::span<const uint32_t> words) {
    const VkShaderModuleCreateInfo info{
        .sType = VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO, .codeSize = words.size_bytes(), .pCode = words.data()};
    VkShaderModule module{};
    check(vkCreateShaderModule(device_, &info, nullptr, &module));
    return {.sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO,
            .stage = stage,
            .module = module,
            .pName = "main"};
  }

  void makePipeline() {
    const VkPipelineShaderStageCreateInfo stages[] = {stage(VK_SHADER_STAGE_VERTEX_BIT, Tile_vert),
                                                      stage(VK_SHADER_STAGE_FRAGMENT_BIT, Sample_frag)};
    const VkVertexInputBindingDescription array{0, 8, VK_VERTEX_INPUT_RATE_VERTEX};
    const VkVertexInputAttributeDescription corner{0, 0, VK_FORMAT_R32G32_SFLOAT, 0};
    const VkPipelineVertexInputStateCreateInfo vertices{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_VERTEX_INPUT_STATE_CREATE_INFO,
        .vertexBindingDescriptionCount = 1,
        .pVertexBindingDescriptions = &array,
        .vertexAttributeDescriptionCount = 1,
        .pVertexAttributeDescriptions = &corner};
    const VkPipelineInputAssemblyStateCreateInfo assembly{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_INPUT_ASSEMBLY_STATE_CREATE_INFO,
        .topology = VK_PRIMITIVE_TOPOLOGY_TRIANGLE_STRIP};
    const VkViewport view{0, kSide, kSide, -float(kSide), 0, 1};
    const VkRect2D scissor{{}, {kSide, kSide}};
    const VkPipelineViewportStateCreateInfo viewport{.sType = VK_STRUCTURE_TYPE_PIPELINE_VIEWPORT_STATE_CREATE_INFO,
                                                     .viewportCount = 1,
                                                     .pViewports = &view,
                                                     .scissorCount = 1,
                                                     .pScissors = &scissor};
    const VkPipelineRasterizationStateCreateInfo raster{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_RASTERIZATION_STATE_CREATE_INFO, .lineWidth = 1};
    const VkPipelineMultisampleStateCreateInfo samples{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_MULTISAMPLE_STATE_CREATE_INFO,
        .rasterizationSamples = VK_SAMPLE_COUNT_1_BIT};
    const VkPipelineColorBlendAttachmentState all{.colorWriteMask = 15};
    const VkPipelineColorBlendStateCreateInfo blend{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_COLOR_BLEND_STATE_CREATE_INFO, .attachmentCount = 1, .pAttachments = &all};
    const VkFormat format = VK_FORMAT_R8G8B8A8_UNORM;
    const VkPipelineRenderingCreateInfo pass{.sType = VK_STRUCTURE_TYPE_PIPELINE_RENDERING_CREATE_INFO,
                                             .colorAttachmentCount = 1,
                                             .pColorAttachmentFormats = &format};
    const VkGraphicsPipelineCreateInfo info{.sType = VK_STRUCTURE_TYPE_GRAPHICS_PIPELINE_CREATE_INFO,
                                            .pNext = &pass,
                                            .stageCount = 2,
                                            .pStages = stages,
                                            .pVertexInputState = &vertices,
                                            .pInputAssemblyState = &assembly,
                                            .pViewportState = &viewport,
                                            .pRasterizationState = &raster,
                                            .pMultisampleState = &samples,
                                            .pColorBlendState = &blend,
                                            .layout = layout_};
    check(vkCreateGraphicsPipelines(device_, {}, 1, &info, nullptr, &pipeline_));
  }

  const std::unique_ptr<Driver> driver_ = Driver::open();
  const VkDevice device_ = driver_->device;
  std::array<VkCommandPool, kFrames> pools_{};
  std::array<VkCommandBuffer, kFrames> buffers_{};
  VkCommandBuffer commands_{};  // the frame's
  uint32_t frame_ = 0;
  VkFence fence_{};
  std::vector<VkImageView> views_;
  VkBuffer uniforms_{}, corners_{};
  VkPipelineLayout layout_{};
  VkDescriptorSet place_{};
  std::array<VkDescriptorSet, kPictures> pictures_{};
  VkPipeline pipeline_{};
};

template <class Work>
double secondsOf(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// A few frames one after another, from the first call to the last finished picture.
template <class Way>
double draw(Way& way) {
  return secondsOf([&] {
           for (uint32_t frame = 0; frame < kFrames; ++frame) {
             way.record();
             way.submit();
           }
           way.wait();
         }) /
         kFrames;
}

// What the calling thread spends on a frame.
template <class Way>
double record(Way& way) {
  const double seconds = secondsOf([&] { way.record(); });
  way.submit();
  way.wait();
  return seconds;
}

SIDE_BY_SIDE("gpu-draws") {
  ThroughTheLayer ours;
  StraightInVulkan theirs;
  side_by_side::compare([&] { return draw(ours); }, [&] { return draw(theirs); }, 31);
}

SIDE_BY_SIDE("gpu-draws-recording") {
  ThroughTheLayer ours;
  StraightInVulkan theirs;
  side_by_side::compare([&] { return record(ours); }, [&] { return record(theirs); }, 51);
}

}  // namespace
}  // namespace gpu
