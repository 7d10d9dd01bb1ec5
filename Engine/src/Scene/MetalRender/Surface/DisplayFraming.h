#pragma once

namespace zadaradud::metal {

// Whether renderers draw only the part of a scene that shows on its display. Off until the host program turns it on,
// from any thread; renderers look at it in each frame.
void SetMetalSceneDisplayFramingEnabled(bool enabled);
bool MetalSceneDisplayFramingEnabled();

// The same for scenes of standard colours, where the environment variable ZORVANE_SDR_FRAMING has the last word: "1"
// on, "0" off.
bool SdrDisplayFramingEnabled();

}  // namespace zadaradud::metal
