#pragma once

namespace zadaradud::metal {

// Whether scenes that are drawn smaller than the surface are enlarged with their edges kept sharp. Off until set; any
// thread.
void SetMetalUpscalingEnabled(bool enabled);
bool MetalUpscalingEnabled();

}  // namespace zadaradud::metal
