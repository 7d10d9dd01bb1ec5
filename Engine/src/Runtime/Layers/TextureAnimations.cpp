// Not built yet: what others call already does nothing.
#include "Runtime/Layers/TextureAnimations.h"

namespace zadaradud {

void TextureAnimations::ForgetLayer(std::string_view) {}

}  // namespace zadaradud
