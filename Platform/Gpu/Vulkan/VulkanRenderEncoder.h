// Draws. It remembers what is set and what the driver was last told, and speaks up only where the two differ.
//
// The pass itself begins with the first draw, or at the end where there is none: until then a texture that the pass
// renders into can still be copied for shaders to read.
#pragma once
#include "Platform/Gpu/Vulkan/StageArguments.h"
#include "Platform/Gpu/Vulkan/VulkanCommandBuffer.h"
#include "Platform/Gpu/Vulkan/VulkanRenderPipeline.h"

namespace gpu {

class VulkanTexture;

class VulkanDepthState final : public Labelled<DepthState> {
 public:
  VulkanDepthState(Compare compare, bool write) : compare(compare), write(write) {}
  const Compare compare;
  const bool write;
};

class VulkanRenderEncoder final : public RenderEncoder, private OpenEncoder {
 public:
  static bool canDraw(const RenderPassDesc&);
  VulkanRenderEncoder(Ref<VulkanCommandBuffer>, const RenderPassDesc&);
  ~VulkanRenderEncoder() override { end(); }

  void setLabel(std::string_view) override;
  void pushGroup(std::string_view) override;
  void popGroup() override;
  void setViewport(double x, double y, double w, double h) override;
  void setScissor(uint32_t x, uint32_t y, uint32_t w, uint32_t h) override;
  void setWinding(Winding) override;
  void setCull(Cull) override;
  void setPipeline(const Ref<RenderPipeline>&) override;
  void setDepthState(const Ref<DepthState>&) override;
  void setDepthBias(float constant, float slope, float clamp) override;
  void setBuffer(Stage, const Ref<Buffer>&, size_t offset, uint32_t index) override;
  void setBytes(Stage, Bytes, uint32_t index) override;
  void setTexture(Stage, const Ref<Texture>&, uint32_t index) override;
  void setSampler(Stage, const Ref<Sampler>&, uint32_t index) override;
  void draw(Prim, uint32_t first, uint32_t count) override;
  void drawIndexed(uint32_t count, bool wide, const Ref<Buffer>&, uint64_t byteOffset) override;
  void setColorStore(Store) override;
  void setDepthStore(Store) override;
  void end() override;

 private:
  enum Change : uint32_t {
    kViewport = 1,
    kScissor = 2,
    kCull = 4,
    kWinding = 8,
    kTopology = 16,
    kDepth = 32,
    kBias = 64,
    kPipeline = 128,
    kEverything = 255,
  };

  void finish() override { end(); }
  bool prepareDraw(Prim);
  void begin();
  void tellChanges();
  bool bindArguments();
  void bindVertexBuffers();
  void bindBuffer(Stage, StageArguments::BoundBuffer, uint32_t index);
  VulkanTexture* readable(VulkanTexture*);
  PassRecord& record() { return recorder_.passes()[record_]; }

  const Ref<VulkanDevice> device_;
  const Ref<VulkanCommandBuffer> buffer_;
  Recorder& recorder_;
  RenderPassDesc pass_;
  size_t record_;
  VkExtent2D size_{};
  PassKind kind_;
  bool begun_ = false, ended_ = false;
  uint32_t groups_ = 0;

  uint32_t changes_ = kEverything;
  VkViewport viewport_{};
  bool hidden_ = false;  // the viewport is empty
  VkRect2D scissor_{};
  Cull cull_ = Cull::None;
  Winding winding_ = Winding::CounterClockwise;
  Prim prim_ = Prim::Triangles;
  Compare compare_ = Compare::Always;
  bool writesDepth_ = false;
  std::array<float, 3> bias_{};  // constant, slope, clamp

  VulkanRenderPipeline* pipeline_ = nullptr;
  const PipelineLayout* boundLayout_ = nullptr;
  std::array<StageArguments, 2> arguments_;
  uint32_t changedVertexBuffers_ = 0;
  VulkanRenderPipeline* vertexBuffersFor_ = nullptr;

  struct Snapshot {
    VulkanTexture* target = nullptr;
    VulkanTexture* copy = nullptr;
  };
  std::array<Snapshot, 3> snapshots_;  // of the colour target, what it resolves into, and the depth
};

}  // namespace gpu
