#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/SceneMaterial.h"
#include "Shader/WPShaderInfo.h"

namespace zadaradud {

namespace fs {
class VFS;
}

// Compiles a shader's program and queues it on this thread for FlushPendingMetalTranslations, in place of the shader's
// program when that was queued last. `info` gives the combos and gains what the program says of itself.
//
// What can't be translated is drawn all the same: without its point geometry, or with the fallback shader in place of
// a stage, which `units` keeps then. False when nothing helps; `units` and `info` are as before then.
bool CompileAndQueueMetalProgram(const std::shared_ptr<SceneShader>& shader, std::string_view sceneId,
                                 std::span<WPShaderUnit> units, const fs::VFS& vfs, WPShaderInfo& info,
                                 std::span<const WPShaderTexInfo> textures, std::vector<std::string> textureNames);

}  // namespace zadaradud
