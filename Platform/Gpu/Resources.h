// What shaders read and write: buffers, textures and samplers.
//
// All of them are made by a Device, may be used and let go on any thread, and stay alive while a command buffer that
// uses them is running.
#pragma once
#include <string_view>

#include "Platform/Gpu/Types.h"

namespace gpu {

struct Object {
  virtual ~Object() = default;
  virtual uint64_t id() const = 0;  // never used twice in one process
  virtual void setLabel(std::string_view) = 0;
  virtual std::string_view label() const = 0;
};

// Memory that the CPU and the GPU share. It starts as zeros, and its pointer is valid for its whole life.
// What a committed command buffer reads must not be written before that buffer has completed.
struct Buffer : Object {
  virtual std::byte* contents() = 0;
  virtual size_t length() const = 0;
};

// Its contents are undefined until something is written or drawn.
struct Texture : Object {
  virtual const TextureDesc& desc() const = 0;
  virtual uint64_t allocatedBytes() const = 0;

  // Copies a picture into one level. Command buffers committed afterwards see it, earlier ones do not. Strides are in
  // bytes; block-compressed rows are rows of blocks, and a region of them starts at a block.
  virtual void write(const Region&, uint32_t level, const void* bytes, size_t rowBytes, size_t sliceBytes) = 0;

  // Copies a picture out, after everything committed so far. Waits for the GPU; allowed inside completion handlers.
  virtual bool read(const Region&, uint32_t level, void* bytes, size_t rowBytes, size_t sliceBytes) const = 0;
};

struct Sampler : Object {};
struct DepthState : Object {};

}  // namespace gpu
