// Not built yet: what others call already does nothing.
#include "Runtime/Texts/TextLayers.h"

namespace zadaradud {

void TextLayers::ApplyTextValueBindings() {}
TextLayer* TextLayers::FindTextLayer(std::string_view) { return nullptr; }
std::optional<Vector2f> TextLayers::TextLayerCentre(std::string_view) const { return std::nullopt; }
bool TextLayers::HasScriptedText() const { return false; }
bool TextLayers::TextLayoutInFlight() const { return false; }
void TextLayers::PumpTextLayerCache() {}
void TextLayers::SetContentWakeHandler(std::function<void()>) {}
void TextLayers::ForgetLayer(std::string_view) {}
void TextLayers::SaveLayer(std::string_view, LayerRestorers&) {}

// Not built yet: for the natives of scripts.
std::string TextLayers::NodeText(std::string_view) const { return {}; }
bool TextLayers::SetNodeText(std::string_view, std::string) { return {}; }

}  // namespace zadaradud
