// What is read once while a scene is built is read from its document: so the document first takes over what the user
// has chosen. What is followed live starts there, too.
#pragma once

#include <nlohmann/json_fwd.hpp>

#include "Project/RuntimeScalarValue.h"

namespace zadaradud {

// Gives each setting below the node that follows one of these properties what that holds as its plain value, in the
// kind that was written there.
void TakeUserChoices(nlohmann::json& node, const PropertyMap& choices);

}  // namespace zadaradud
