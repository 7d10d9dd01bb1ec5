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
using WindowSize = std::function<std::array<uint32_t, 2>()>;

// The first card that can draw into this window. While another one is open, it stays that. Each surface that it makes
// is gone before the next one is made.
Ref<Device> systemDevice(const MakeSurface&);

// One layer per window; its device must be this one. The window has to outlive the screen. None when the device cannot
// draw into that window.
//
// On Wayland a window is as large as what is painted into it, and some desktops end a program whose sizes don't go with
// the window's scale. So `size` tells how many pixels it has now, on a thread of the screen; without it they are those
// of each picture.
Ref<Screen> makeWindowScreen(const DisplayInfo&, const Ref<Device>&, const MakeSurface&, WindowSize size = {});

}  // namespace gpu
