#pragma once

#include <cstddef>
#include <string>

#include "Scene/MetalRender/Draws/PreparedPass.h"
#include "Scene/MetalRender/Passes/ScenePassDescription.h"
#include "Scene/MetalRender/Textures/SceneTextures.h"

namespace zadaradud::metal {

// Fills the uniform block of a draw for this frame: the shader's defaults, the material's constants and what the
// engine supplies. Once per frame and draw; allocates nothing after the first frame. When a value cannot be what the
// shader expects, `error` gets a text for a person, unless it has one already.
void WriteUniforms(Scene& scene, const ScenePassDescription& description, PreparedPass& pass,
                   const SceneTextures& textures, const MetalVideoTextures& videos, std::byte* block,
                   std::string& error);

}  // namespace zadaradud::metal
