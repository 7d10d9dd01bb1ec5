#pragma once

#include <memory>

namespace zadaradud {

class FontFiles;
class SceneRuntimeContext;
struct LazyBuildSource;

// Leaves with the runtime context what scripts need to give a text another font or style, and to make new texts. The
// fonts are those that loading read; null when it read none.
void InstallTextFactories(SceneRuntimeContext& runtime, const LazyBuildSource& source,
                          std::shared_ptr<FontFiles> fonts);

}  // namespace zadaradud
