#pragma once

namespace zadaradud::metal {

// Whether renderers draw video layers straight from the decoded brightness and colour planes. Off until the host
// program turns it on, from any thread; renderers look at it in each frame.
void SetMetalVideoPlaneSamplingEnabled(bool enabled);
bool MetalVideoPlaneSamplingEnabled();

}  // namespace zadaradud::metal
