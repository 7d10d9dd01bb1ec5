#pragma once

#include <array>
#include <cstddef>

#include "Platform/Gpu/Gpu.h"

namespace zadaradud::metal {

// What a renderer draws with. It owns the context; its parts refer to it and must bear both being null, before the
// surface is known and after the renderer was destroyed.
struct GpuContext {
  gpu::Ref<gpu::Device> device;
  gpu::Ref<gpu::Queue> queue;
};

// While the GPU draws one frame the next one is prepared. What the CPU writes in every frame exists once per slot.
inline constexpr std::size_t kFrameSlots = 2;

template <class T>
using PerFrameSlot = std::array<gpu::Ref<T>, kFrameSlots>;

}  // namespace zadaradud::metal
