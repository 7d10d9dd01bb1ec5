// Not built yet: what others call already does nothing.
#include "Runtime/Layers/SoundLayers.h"

namespace zadaradud {

bool SoundLayers::HasStream() const { return false; }
void SoundLayers::ForgetLayer(std::string_view) {}
void SoundLayers::SaveLayer(std::string_view, LayerRestorers&) {}

}  // namespace zadaradud
