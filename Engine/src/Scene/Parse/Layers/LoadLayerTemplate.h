#pragma once

#include <string_view>

namespace zadaradud {

struct LazyBuildSource;

// Builds the image layer of a model outside the running scene, and registers it as the template of that path. False
// for a model that is missing, can't be built, or is more than a picture; nothing of it stays then, nor when it throws.
bool LoadLayerTemplate(const LazyBuildSource& source, std::string_view path);

}  // namespace zadaradud
