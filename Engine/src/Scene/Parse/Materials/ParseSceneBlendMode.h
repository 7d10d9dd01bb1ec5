#pragma once

#include <string_view>

#include "Scene/SceneMaterial.h"

namespace zadaradud {

// The "blending" of a material. An unknown word is logged and means "normal".
BlendMode ParseSceneBlendMode(std::string_view word);

}  // namespace zadaradud
