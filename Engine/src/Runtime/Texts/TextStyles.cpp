#include "Runtime/Texts/TextStyles.h"

namespace zadaradud {

// Not built yet: for the natives of scripts.
std::string TextStyles::CreateTextLayer(std::string_view, std::string_view) { return {}; }
std::optional<std::string> TextStyles::NodeTextStyle(std::string_view, std::string_view) const { return {}; }
bool TextStyles::SetNodeTextStyle(std::string_view, std::string_view, std::string_view) { return {}; }

}  // namespace zadaradud
