#pragma once

#include <memory>
#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

class FontFiles;
class SceneNode;
struct EntryPlan;
struct LazyBuildSource;

// Builds a text or a picture that a script describes as a scene file would, outside the tree of the scene. Its members
// are plain values: a script or keyframes that stood on them have given theirs. The fonts are for texts. Null when it
// can't be built; then nothing of it is left behind.
std::shared_ptr<SceneNode> BuildCreatedLayer(const LazyBuildSource& source, nlohmann::json object,
                                             const EntryPlan& plan, std::shared_ptr<FontFiles> fonts);

}  // namespace zadaradud
