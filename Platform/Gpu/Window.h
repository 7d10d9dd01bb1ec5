// A screen with glass: what its layer shows appears in a desktop window.
//
// The toolkit's part is small. With SDL, for a window made with SDL_WINDOW_VULKAN:
//   gpu::makeWindowScreen(info, device, [window](void* instance) {
//     VkSurfaceKHR surface{};
//     SDL_Vulkan_CreateSurface(window, static_cast<VkInstance>(instance), &surface);
//     return reinterpret_cast<uint64_t>(surface);
//   });
#pragma once
#include "Platform/Gpu/Layer.h"

namespace gpu {

using MakeSurface = std::function<uint64_t(void* instance)>;

// One layer per window; its device must be this one. The window has to outlive the screen. None when the device cannot
// draw into that window.
Ref<Screen> makeWindowScreen(const DisplayInfo&, const Ref<Device>&, const MakeSurface&);

}  // namespace gpu
