// Not built yet: what others call already does nothing.
#include "Runtime/Layers/RuntimeLayers.h"

namespace zadaradud {

void RuntimeLayers::ForgetLayer(std::string_view) {}
void RuntimeLayers::SaveLayer(std::string_view, LayerRestorers&) {}

}  // namespace zadaradud
