// Not built yet: what others call already does nothing.
#include "Runtime/Layers/ParticleLayers.h"

namespace zadaradud {

void ParticleLayers::ForgetLayer(std::string_view) {}

}  // namespace zadaradud
