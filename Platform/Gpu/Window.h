// A screen with glass: what its layer shows appears in a desktop window.
//
// The toolkit's part is small. With SDL, for a window made with SDL_WINDOW_VULKAN:
//   const gpu::MakeSurface makeSurface = [window](void* instance) {
//     VkSurfaceKHR surface{};
//     SDL_Vulkan_CreateSurface(window, static_cast<VkInstance>(instance), &surface);
//     return reinterpret_cast<uint64_t>(surface);
//   };
//   const auto device = gpu::systemDevice(makeSurface);
//   const auto screen = gpu::makeWindowScreen(info, device, makeSurface);
#pragma once
#include "Platform/Gpu/Layer.h"

namespace gpu {

using MakeSurface = std::function<uint64_t(void* instance)>;

// The first card that can draw into this window. While another one is open, it stays that. Each surface that it makes
// is gone before the next one is made.
Ref<Device> systemDevice(const MakeSurface&);

// One layer per window; its device must be this one. The window has to outlive the screen. None when the device cannot
// draw into that window.
Ref<Screen> makeWindowScreen(const DisplayInfo&, const Ref<Device>&, const MakeSurface&);

}  // namespace gpu
