// Not built yet: what others call already does nothing.
#include "Runtime/Texts/TextCards.h"

namespace zadaradud {

void TextCards::RefreshTextEffectGates(const SceneImageEffect&) {}
void TextCards::ForgetLayer(std::string_view) {}
void TextCards::SaveLayer(std::string_view, LayerRestorers&) {}

}  // namespace zadaradud
