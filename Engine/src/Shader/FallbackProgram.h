// What is drawn where a shader can't be: dark red.
#pragma once

#include <memory>
#include <thread>

#include "Shader/SceneMetalProgram.h"

namespace zadaradud::shader {

// Made by the first caller, while others wait. Null when that failed, which is logged once and not tried again.
std::shared_ptr<const SceneMetalProgram> FallbackMetalProgram();

// The translator's first program takes a tenth of a second longer than all others. This makes the fallback program on
// a thread of its own, so that no scene waits for it. The caller keeps the thread, which is joined when it lets go.
[[nodiscard]] std::jthread WarmUpTranslator();

}  // namespace zadaradud::shader
