// Recording work for the GPU: a queue hands out command buffers, a command buffer hands out one encoder at a time.
//
// A command buffer and its encoders belong to one thread at a time; different command buffers are independent, and run
// in the order in which they were committed. A buffer keeps everything it uses alive until it has completed.
#pragma once
#include <functional>
#include <string>

#include "Platform/Gpu/Pipeline.h"

namespace gpu {

struct Attachment {
  Ref<Texture> texture, resolve;
  Load load{};
  Store store = Store::Store;
  std::array<double, 4> clear{};  // a depth attachment is cleared to the first
};
struct RenderPassDesc {
  Attachment color, depth;
  bool resolveDepthMin = false;  // a resolved depth is the smallest of its samples, else the first
};

// Starts with the whole target as viewport and scissor, no culling, counter-clockwise fronts, and no depth test.
// The destructor ends an encoder that is still open.
struct RenderEncoder {
  virtual ~RenderEncoder() = default;
  virtual void setLabel(std::string_view) = 0;
  virtual void pushGroup(std::string_view) = 0;
  virtual void popGroup() = 0;

  virtual void setViewport(double x, double y, double w, double h) = 0;  // an empty one draws nothing
  virtual void setScissor(uint32_t x, uint32_t y, uint32_t w, uint32_t h) = 0;
  virtual void setWinding(Winding) = 0;
  virtual void setCull(Cull) = 0;
  virtual void setPipeline(const Ref<RenderPipeline>&) = 0;
  virtual void setDepthState(const Ref<DepthState>&) = 0;
  virtual void setDepthBias(float constant, float slope, float clamp) = 0;

  virtual void setBuffer(Stage, const Ref<Buffer>&, size_t offset, uint32_t index) = 0;
  virtual void setBytes(Stage, Bytes, uint32_t index) = 0;  // copied at once
  // None reads as zeros. A texture that this pass renders into reads as it was before the pass; it has to be set before
  // the first draw.
  virtual void setTexture(Stage, const Ref<Texture>&, uint32_t index) = 0;
  virtual void setSampler(Stage, const Ref<Sampler>&, uint32_t index) = 0;  // none: clamps, nearest

  virtual void draw(Prim, uint32_t first, uint32_t count) = 0;
  // Triangles; wide: 32-bit indices, else 16-bit.
  virtual void drawIndexed(uint32_t count, bool wide, const Ref<Buffer>&, uint64_t byteOffset) = 0;

  virtual void setColorStore(Store) = 0;  // before end(), when the pass left it Unknown
  virtual void setDepthStore(Store) = 0;
  virtual void end() = 0;
};

struct BlitEncoder {
  virtual ~BlitEncoder() = default;
  virtual void setLabel(std::string_view) = 0;
  virtual void copy(const Ref<Texture>& from, const Ref<Texture>& to) = 0;  // level 0 of equal textures
  virtual void generateMipmaps(const Ref<Texture>&) = 0;
  virtual void optimizeForGpu(const Ref<Texture>&) = 0;
  virtual void synchronize(const Ref<Texture>&) = 0;
  virtual void end() = 0;
};

struct ComputeEncoder {
  virtual ~ComputeEncoder() = default;
  virtual void setLabel(std::string_view) = 0;
  virtual void setPipeline(const Ref<ComputePipeline>&) = 0;
  virtual void setTexture(const Ref<Texture>&, uint32_t index) = 0;
  virtual void setSampler(const Ref<Sampler>&, uint32_t index) = 0;
  virtual void setBytes(Bytes, uint32_t index) = 0;
  // Covers the grid with groups of the size that the shader declares; threads past the edge are the shader's to skip.
  virtual void dispatchThreads(uint32_t gridW, uint32_t gridH, uint32_t groupW, uint32_t groupH) = 0;
  virtual void end() = 0;
};

// A picture on its way to a layer's screen.
struct Drawable : Object {
  virtual Ref<Texture> texture() = 0;
  // Called on a thread of the screen with the time at which it was shown, in seconds; 0: never shown.
  virtual void onPresented(std::function<void(double seconds)>) = 0;
};

enum class Status : uint8_t { Recording, Committed, Completed, Error };

struct PassRecord {
  std::string label;
  Load load{};
  Store colorStore{}, depthStore{};
  uint32_t draws = 0;
};

// Dropped without commit(), it does no work and calls no handler, but releases what the handlers hold.
struct CommandBuffer : Object {
  virtual std::unique_ptr<RenderEncoder> render(const RenderPassDesc&) = 0;  // each may answer none
  virtual std::unique_ptr<BlitEncoder> blit() = 0;
  virtual std::unique_ptr<ComputeEncoder> compute() = 0;
  virtual void pushGroup(std::string_view) = 0;
  virtual void popGroup() = 0;

  // Handlers run on the queue's completion thread, in commit order, after an error as well.
  virtual void onCompleted(std::function<void(Status)>) = 0;
  // Shown when the work is done, and when the picture before it has been on the screen for at least this long.
  virtual void present(const Ref<Drawable>&, double minimumSeconds = 0) = 0;
  virtual void commit() = 0;
  virtual void wait() = 0;  // returns after the completion handlers, too; not to be called from one
  virtual Status status() const = 0;

  virtual std::span<const PassRecord> trace() const = 0;  // the render passes recorded so far
};

struct Queue : Object {
  virtual Ref<CommandBuffer> commandBuffer() = 0;
};

}  // namespace gpu
