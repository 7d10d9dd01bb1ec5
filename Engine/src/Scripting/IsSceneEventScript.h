#pragma once

#include <string_view>

namespace zadaradud {

// Whether the script of an object listens to events of the scene, in place of computing a value with "update". Reads the
// text only, comments and strings included.
bool IsSceneEventScript(std::string_view script);

}  // namespace zadaradud
