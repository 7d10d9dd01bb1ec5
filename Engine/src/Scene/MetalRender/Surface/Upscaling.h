#pragma once

namespace zadaradud::metal {

// Whether scenes that are drawn smaller than the surface are enlarged with their edges kept sharp. Off until set; any
// thread. The composition does not look at it yet.
void SetMetalUpscalingEnabled(bool enabled);
bool MetalUpscalingEnabled();

}  // namespace zadaradud::metal
