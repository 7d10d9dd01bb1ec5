#pragma once

namespace zadaradud {
class Scene;
}

namespace zadaradud::render {

// Sizes the targets that take their size from other targets, and those that have one of their own, once the scene's
// output and the targets that follow it directly have theirs. Then chooses how many mip levels each one has.
void ResolveTargetSizes(Scene& scene);

}  // namespace zadaradud::render
